// What travels between the page's `request` and the main process.
//
// A large model costs more on the way than all the work on it, and the page sends it for a
// check, as a draft, for a save and before a close. So both sides remember the last model
// of each open file that has travelled, and only what is different from it travels.

import type { Change } from "./model-change";

/**
 * The name of a model that has travelled: the page counts those it sends from 1 upwards,
 * the main process those it gives from -1 downwards.
 */
export type ModelNumber = number;

export type ZezavavRequest = {
  command: string;
  payload: object;
  /** The last model of the payload's file that has travelled. */
  known?: ModelNumber | undefined;
  /** The number of the payload's `model`. Where that is left out, it is the known one with `change`. */
  model?: ModelNumber | undefined;
  change?: Change | undefined;
  /** The number of the list that the page has already, for commands that give a long one. */
  knownList?: number | undefined;
};

/** How a long list came out of the one that the page has. Then only its new items travel. */
export type ListChange = {
  /** Of the list as it is now: that of the known one when nothing has changed. */
  number: number;
  /**
   * The list piece by piece: so many items of the known one from a place on, or, where the place
   * is -1, so many new ones. All items are new without it.
   */
  runs?: [place: number, count: number][] | undefined;
};

export type ZezavavReply =
  | {
      ok: true;
      value: unknown;
      /** The value's `model` was left out: it is the request's, or else the known one, with `change`. */
      hasModel?: true | undefined;
      change?: Change | undefined;
      /** The number of the value's model, where it is new to the page. */
      model?: ModelNumber | undefined;
      list?: ListChange | undefined;
    }
  | { ok: false; error: string; code?: string | undefined }
  /** The main process does not have the known model. The page sends the whole one. */
  | { ok: false; missing: true };
