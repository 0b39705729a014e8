// Debug.Print: a message of the run.

import type { Argument } from "../../language/syntax-tree";
import type { SessionState, VbaFrame } from "../session-state";
import { vbaErrorText } from "../values/error-values";
import { vbaLimitError } from "../values/failures";
import { text } from "../values/text";
import { isVbaErrorValue, type VbaValue } from "../values/vba-value";
import { orderedArguments } from "./ordered-arguments";
import { plain } from "./scalar";

const mostMessages = 20;
const longestMessage = 2_000;

/** Fails when the run has shown all the messages it may. */
export function checkMessageCount({ messages }: SessionState): void {
  if (messages.length >= mostMessages) throw vbaLimitError("Too many macro messages.");
}

export function debugPrint(
  session: SessionState,
  args: readonly Argument[],
  frame: VbaFrame,
): undefined {
  checkMessageCount(session);
  const values = orderedArguments(args, undefined).map(
    (node) => node && plain(session, node, frame),
  );
  const line = values.map(shown).join(" ").slice(0, longestMessage);
  session.messages.push({ text: line, title: "Debug.Print" });
}

function shown(value: VbaValue): string {
  return isVbaErrorValue(value) ? vbaErrorText(value) : text(value);
}
