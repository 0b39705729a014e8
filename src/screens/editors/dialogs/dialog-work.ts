// What a dialog does for the user: one thing at a time. Meanwhile its controls are
// disabled, and afterwards the keyboard is back where it was. A refusal that comes when the
// dialog is closed already is told by the window.

import { useContext, useEffect, useRef, useState } from "react";
import { failureMessage } from "../../failure-message";
import { WindowReport } from "../../look/window-notice";

/** Why something was not done, as a sentence for the user. Nothing when it was. */
export type Refusal = string | undefined | void;

export type DialogWork = {
  isBusy: boolean;
  /** Why the last work was not done. */
  refusal: string | undefined;
  /** A refusal is given or thrown. True when it is done and the dialog is still open. */
  run: (work: () => Refusal | Promise<Refusal>) => Promise<boolean>;
  forgetRefusal: () => void;
};

export function useDialogWork(): DialogWork {
  const [refusal, setRefusal] = useState<string>();
  // Meanwhile it has the button or field that gets the keyboard back.
  const [busy, setBusy] = useState<Element | null>();
  const isOpen = useRef(false);
  const report = useContext(WindowReport);

  useEffect(() => {
    isOpen.current = true;
    return () => void (isOpen.current = false);
  }, []);

  // Who has gone on elsewhere meanwhile stays there.
  useEffect(
    () => () => {
      if (document.activeElement === document.body) (busy as HTMLElement | undefined)?.focus();
    },
    [busy],
  );

  async function run(work: () => Refusal | Promise<Refusal>): Promise<boolean> {
    let refused: Refusal;
    try {
      const result = work();
      if (result instanceof Promise) {
        setBusy(document.activeElement);
        setRefusal(undefined);
        refused = await result;
      } else refused = result;
    } catch (failure) {
      refused = failureMessage(failure);
    }
    if (refused && !isOpen.current) report(refused);
    setBusy(undefined);
    setRefusal(refused || undefined);
    return !refused && isOpen.current;
  }

  return {
    isBusy: busy !== undefined,
    refusal,
    run,
    forgetRefusal: () => setRefusal(undefined),
  };
}
