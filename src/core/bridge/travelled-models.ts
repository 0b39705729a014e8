// What each side of the bridge remembers: the last model of every open file that has
// travelled, in either direction.

import type { DocumentModel } from "../model/document-model";
import type { ModelNumber } from "./envelope";

type TravelledModel = { number: ModelNumber; model: DocumentModel };

/** Payloads and answers about one open file. */
export type FileRecord = { id?: unknown; model?: DocumentModel | undefined };

export class TravelledModels {
  readonly #last = new Map<string, TravelledModel>();
  #count = 0;

  /** `direction` tells on which side new numbers are given: 1 in the page, -1 in the main process. */
  constructor(private readonly direction: 1 | -1) {}

  last(file: FileRecord | null): TravelledModel | undefined {
    const id = file?.id;
    return typeof id === "string" ? this.#last.get(id) : undefined;
  }

  /** Gives the model its number, unless it comes with one from the other side. */
  keep({ id, model }: FileRecord, number?: ModelNumber): ModelNumber | undefined {
    if (typeof id !== "string" || !model) return undefined;
    const given = number ?? (this.#count += this.direction);
    this.#last.set(id, { number: given, model });
    return given;
  }

  forget({ id }: FileRecord): void {
    if (typeof id === "string") this.#last.delete(id);
  }
}

/** The same answer with another model, or its number, for the file that `fileIn` finds. */
export function withModel(value: unknown, model: DocumentModel | number): unknown {
  const file = fileIn(value);
  const changed = { ...file, model };
  return file === value ? changed : { ...(value as object), session: changed };
}

/** The open file that an answer tells about, which may be one that was handed over. */
export function fileIn(value: unknown): FileRecord {
  const record = (value ?? {}) as FileRecord & { session?: FileRecord | null };
  return record.session ?? record;
}
