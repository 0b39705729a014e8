// Before the application closes, the page hands over what was typed last.

import type { Sender } from "../../shell/shell";
import { isApplicationPage } from "./application-page";
import type { Zezavav } from "./zezavav";

const longestWait = 8_000; // ms

/** Ends when every edit has become a draft. Fails with the page's sentence, or without an answer. */
export function flushPage({ flushes, window }: Zezavav): Promise<void> {
  const id = crypto.randomUUID();
  return new Promise<void>((resolve, reject) => {
    const settle = (failure: string | undefined) => {
      clearTimeout(timer);
      flushes.delete(id);
      if (failure === undefined) resolve();
      else reject(new Error(failure));
    };
    const timer = setTimeout(
      settle,
      longestWait,
      "The editor has not confirmed its latest changes. Wait for it to respond before closing.",
    );
    flushes.set(id, settle);
    // Without a page there are no edits.
    if (!window.send("zezavav:flush", id)) settle(undefined);
  });
}

/** Answers from anyone else, and those that nobody waits for, are dropped. */
export function receiveFlushed(zezavav: Zezavav, answer: unknown, sender: Sender): void {
  if (!isApplicationPage(zezavav, sender)) return;
  const { id, ok, error } = (answer ?? {}) as { id?: string; ok?: boolean; error?: string };
  zezavav.flushes.get(id ?? "")?.(ok ? undefined : String(error ?? ""));
}
