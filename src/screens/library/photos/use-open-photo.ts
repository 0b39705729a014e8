// The photo of the row that the viewer shows. What comes for an earlier row is dropped, and rows
// that somebody only passes on the way, with an arrow key held down, are not opened at all.

import { useEffect, useRef, useState } from "react";
import type { PhotoView } from "../../../core/model/content";
import { failureMessage } from "../../failure-message";
import { zezavavRequest } from "../../zezavav-request";

const rest = 200; // ms, between the steps of somebody who looks at each photo

type Opened = { key: string; photo?: PhotoView; isShown?: boolean; problem?: string };

export function useOpenPhoto(key: string) {
  const [opened, setOpened] = useState<Opened>({ key });
  const lastStep = useRef(-Infinity);
  const { photo, isShown = false, problem = "" }: Opened = opened.key === key ? opened : { key };

  useEffect(() => {
    let isWanted = true;
    async function open() {
      try {
        const photo = await zezavavRequest("photoOpen", { key });
        if (!isWanted) return;
        setOpened({ key, photo });
      } catch (error) {
        if (isWanted) setOpened({ key, problem: failureMessage(error) });
      }
    }
    setOpened({ key });
    const now = performance.now();
    const isHurried = now - lastStep.current < rest;
    lastStep.current = now;
    const timer = setTimeout(() => void open(), isHurried ? rest : 0);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [key]);

  return {
    photo,
    isShown,
    problem,
    onShown: () => setOpened({ ...opened, isShown: true }),
    onLost: () =>
      setOpened({
        ...opened,
        isShown: false,
        problem: "This photo preview is no longer available. Reopen the photo.",
      }),
  };
}
