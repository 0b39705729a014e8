// What the server answers to sync requests: JSON, within a limit for each kind.

import { wholeBody } from "../../core/services/whole-body";

const kiB = 1024;
const strictUtf8 = new TextDecoder("utf-8", { fatal: true });

/** The answer to a request that changes something. */
export function syncReply(
  answer: Response,
  { signal }: { signal?: AbortSignal | undefined } = {},
): Promise<unknown> {
  return json(answer, {
    largest: 64 * kiB,
    tooLarge: "Sync acknowledgment exceeds 64 KiB",
    missing: "Missing sync acknowledgment",
    invalid: "Invalid sync acknowledgment",
    signal,
  });
}

/** A page of the list of files or folders. */
export function syncFilePage(answer: Response): Promise<unknown> {
  return json(answer, {
    largest: 32 * kiB * kiB,
    tooLarge: "Sync file list exceeds 32 MiB; local files are retained",
    missing: "Missing sync file list",
    invalid: "Invalid sync file list",
  });
}

async function json(
  answer: Response,
  {
    missing,
    invalid,
    ...limits
  }: Parameters<typeof wholeBody>[1] & { missing: string; invalid: string },
): Promise<unknown> {
  if (!answer.body) throw new Error(missing);
  const bytes = await wholeBody(answer, limits);
  try {
    return JSON.parse(strictUtf8.decode(bytes));
  } catch (error) {
    throw new Error(invalid, { cause: error });
  }
}
