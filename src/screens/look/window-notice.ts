// The window's one message line, as dialogs see it. A dialog covers the line, so
// it shows the messages that come while it is open.

import { createContext, useContext, useEffect, useEffectEvent } from "react";

/** Puts a message into the line. Good news looks calmer than what went wrong. */
export type Report = (message: string, kind?: "news") => void;

export const WindowNotice = createContext("");

export const NoticeIsNews = createContext(false);

/** For what a dialog has to tell when it is closed already. */
export const WindowReport = createContext<Report>(() => {});

/** Tells why something can't be shown, for as long as that is true. The user may dismiss it. */
export function useToldFailure(failure: string, report: Report): void {
  const notice = useContext(WindowNotice);
  const takeBack = useEffectEvent((told: string) => {
    if (notice === told) report("");
  });
  useEffect(() => {
    if (!failure) return undefined;
    report(failure);
    return () => takeBack(failure);
  }, [failure, report]);
}
