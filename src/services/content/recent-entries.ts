// Keeps the latest of what was fetched or drawn, in bounded memory. What was added or asked for
// the longest time ago goes first.

type Bounds = { most: number; mostBytes: number };

export class RecentEntries<Entry extends { bytes: Uint8Array }> {
  readonly #bounds: Bounds;
  /** The newest last. */
  readonly #entries = new Map<string, Entry>();

  constructor(bounds: Bounds) {
    this.#bounds = bounds;
  }

  /** Makes it the newest. */
  use(key: string): Entry | undefined {
    const entry = this.#entries.get(key);
    if (entry) this.#entries.delete(key);
    if (entry) this.#entries.set(key, entry);
    return entry;
  }

  /** Leaves it at its age. */
  find(key: string): Entry | undefined {
    return this.#entries.get(key);
  }

  findWhere(isWanted: (entry: Entry) => boolean): Entry | undefined {
    return [...this.#entries.values()].find(isWanted);
  }

  add(key: string, entry: Entry): void {
    const { most, mostBytes } = this.#bounds;
    for (const oldest of this.#entries.keys()) {
      if (this.#entries.size < most && this.#size() + sizeOf(entry) <= mostBytes) break;
      this.#entries.delete(oldest);
    }
    this.#entries.set(key, entry);
  }

  keepOnly(isWanted: (entry: Entry) => boolean): void {
    for (const [key, entry] of this.#entries) if (!isWanted(entry)) this.#entries.delete(key);
  }

  #size(): number {
    return [...this.#entries.values()].reduce((size, entry) => size + sizeOf(entry), 0);
  }
}

/** With the original, where an entry keeps one beside its picture. */
const sizeOf = ({ bytes, original }: { bytes: Uint8Array; original?: { bytes: Uint8Array } }) =>
  bytes.length + (original?.bytes.length ?? 0);
