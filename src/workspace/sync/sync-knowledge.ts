import type { HashedFile } from "./hashed-file";
import { SelectionSpelling } from "./selection-spelling";
import type { ServerFileRow } from "./server-rows";
import { SetAside } from "./set-aside";
import type { BothSides } from "./workspace-sync";

export type Listed = { local: BothSides["local"]; rows: ServerFileRow[] };

/**
 * What one cycle leaves to the next. It makes that one faster, or more careful, and nothing is wrong
 * without it: after a restart, all is found out anew.
 */
export class SyncKnowledge {
  /** By workspace path. */
  readonly fingerprints = new Map<string, HashedFile>();
  readonly setAside = new SetAside();
  readonly spelling: SelectionSpelling;
  /** What comes from the disk is checked once, and only changed by sync from then on. */
  isStateChecked = false;
  /** What both sides had, where there was nothing to do. */
  inStep: Listed | undefined;
  /** Files that seem to be renamed, while the server has a newer text. */
  seemRenamed: ReadonlySet<string> = new Set();

  constructor(root: string) {
    this.spelling = new SelectionSpelling(root);
  }
}
