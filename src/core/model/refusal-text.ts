// How people read that a letter of theirs has come back.

import type { OutboxEntry } from "./mail";
import { strangersLine } from "./text/strangers-text";

export function refusalText({ subject, error }: OutboxEntry): string {
  return `“${strangersLine(subject) || "(No subject)"}” wasn’t sent: ${strangersLine(error)}`;
}
