// What travels between the page's `request` and the main process.
//
// A large model costs more on the way than all the work on it, and the page sends
// the same one as a draft, for a save and before a close. So the main process
// remembers the last model of each open file, and the page names it by its number.

import type { DocumentModel } from "../model/document-model";

export type ZezavavRequest = {
  command: string;
  payload: object;
  /** The number of the payload's `model`. Where the payload has none, it is the one sent before. */
  model?: number;
};

export type ZezavavReply =
  | {
      ok: true;
      value: unknown;
      /** The value's `model` was left out: it is the one that the request came with. */
      sameModel?: true;
    }
  | { ok: false; error: string; code?: string | undefined }
  /** The main process does not have the numbered model. The page sends it. */
  | { ok: false; missing: true };

/** Payloads and answers about one open file. */
export type FileRecord = { id?: unknown; model?: DocumentModel | undefined };
