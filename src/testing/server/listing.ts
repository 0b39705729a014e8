// Long lists that are read page by page. All pages of a reading show the list as it was at
// its first one, whatever happens meanwhile.

import { Breach, expectHeader, expectQuery, type ServerRequest } from "./requests";

type ListPage<Row> = {
  rows: Row[];
  total: number;
  snapshot: string;
  /** The id of the last row, when more follow. */
  next: string | null;
};

const keptSnapshots = 8;

export class Listing<Row extends { id: string }> {
  readonly #name: string;
  readonly #rows: () => Row[];
  readonly #snapshots = new Map<string, { version: number; rows: Row[] }>();
  #made = 0;

  constructor(name: string, rows: () => Row[]) {
    this.#name = name;
    this.#rows = rows;
  }

  /** The version tells whether the rows may have changed since an earlier reading. */
  page(request: ServerRequest, version: number, size: number): ListPage<Row> {
    const after = expectQuery(request, "after?").get("after");
    const header = "x-tamwick-sync-snapshot";
    const asked = request.headers[header] as string | undefined;
    if (after === null) expectHeader(request, header, undefined);
    else if (!asked) throw new Breach("A further page needs the snapshot of the first one.");

    if (request.listChanged) this.#snapshots.clear();
    const snapshot = asked && this.#snapshots.has(asked) ? asked : this.#latest(version);
    const { rows } = this.#snapshots.get(snapshot)!;
    const first = after === null ? 0 : firstAfter(rows, after);
    const page = rows.slice(first, first + size);
    const next = first + size < rows.length ? page[page.length - 1].id : null;
    return { rows: page, total: rows.length, snapshot, next };
  }

  #latest(version: number): string {
    const [latest] = [...this.#snapshots].reverse();
    if (latest?.[1].version === version) return latest[0];
    const rows = this.#rows().sort((a, b) => (a.id < b.id ? -1 : 1));
    this.#made += 1;
    const snapshot = `${this.#name}:${this.#made}`;
    this.#snapshots.set(snapshot, { version, rows });
    if (this.#snapshots.size > keptSnapshots)
      this.#snapshots.delete(this.#snapshots.keys().next().value!);
    return snapshot;
  }
}

/** The rows are in the order of their ids. */
function firstAfter(rows: { id: string }[], id: string): number {
  let [first, end] = [0, rows.length];
  while (first < end) {
    const middle = (first + end) >> 1;
    if (rows[middle]!.id > id) end = middle;
    else first = middle + 1;
  }
  return first;
}
