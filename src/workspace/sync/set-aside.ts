// Files that can't be brought together now. They wait while the others go on, until one
// side changes or their time has come.

import type { SyncIssue } from "../../core/model/connection-view";
import { steadyTime } from "../../core/services/steady-time";
import { inWords } from "./one-entry";
import type { ServerFileRow } from "./server-rows";
import type { LocalEntry } from "./workspace-sync";

type Sides = { local: LocalEntry | undefined; remote: ServerFileRow | undefined };

type Waiting = {
  /** Both sides, as they were. */
  sides: string;
  message: string;
  /** By `steadyTime`. */
  until: number;
};

export class SetAside {
  readonly #waiting = new Map<string, Waiting>();
  /** What ended a cycle comes last in the next ones, the latest at the end, and holds up nothing else. */
  readonly #last = new Set<string>();

  /** Why a file must still wait. Nothing when it may be tried. */
  reason(path: string, sides: Sides): string | undefined {
    const waiting = this.#waiting.get(path);
    if (!waiting) return undefined;
    if (waiting.sides !== described(sides)) this.#waiting.delete(path);
    else if (steadyTime() < waiting.until) return waiting.message;
    return undefined;
  }

  /** `pause` is in milliseconds. Gives what its user is told of `failure`. */
  add(path: string, sides: Sides, failure: unknown, pause: number): SyncIssue {
    const { message } = inWords(failure);
    this.#waiting.set(path, { sides: described(sides), message, until: steadyTime() + pause });
    return { path, error: message };
  }

  /** The file is in order again. */
  done(path: string) {
    this.#waiting.delete(path);
    this.#last.delete(path);
  }

  putLast(paths: Iterable<string>) {
    for (const path of paths) {
      this.#last.delete(path);
      this.#last.add(path);
    }
  }

  inOrder(paths: Iterable<string>): string[] {
    const all = new Set(paths);
    const last = [...this.#last].filter((path) => all.delete(path));
    return [...all, ...last];
  }
}

function described({ local, remote }: Sides): string {
  return JSON.stringify([
    local && [local.hash, local.size],
    remote && [remote.id, remote.revision, remote.path, remote.size],
  ]);
}
