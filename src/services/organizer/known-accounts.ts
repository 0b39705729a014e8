// Which server each account of this computer belongs to, and which one is shown while no pairing
// stands. Only the next pairing with the same server finds again what an earlier one left.

import { readdirSync, rmSync } from "node:fs";
import path from "node:path";
import { atomicFile } from "../../core/files/atomic-file";
import { entryAt } from "../../core/files/entry-at";
import { readRegularFile } from "../../core/files/read-regular-file";
import { isRecord } from "../../core/model/is-record";

type Accounts = {
  /** The address of each account's server. */
  servers: Record<string, string>;
  /** The account that was connected last, until its user removes the pairing. */
  last?: string | undefined;
};

export class KnownAccounts {
  readonly #folder: string;
  readonly #file: string;
  #accounts: Accounts;

  constructor(dataDirectory: string) {
    this.#folder = dataDirectory;
    this.#file = path.join(dataDirectory, "organizer-accounts.json");
    this.#accounts = accountsIn(this.#file);
  }

  get last(): string | undefined {
    return this.#accounts.last;
  }

  serverOf(account: string): string | undefined {
    return this.#accounts.servers[account];
  }

  /** Notes the account that is connected now. */
  connected(account: string, server: string): void {
    if (this.last === account) return;
    this.#note({ servers: { ...this.#accounts.servers, [account]: server }, last: account });
  }

  /** From now on this computer's own organizer is shown again. */
  leave(): void {
    if (!this.last) return;
    try {
      this.#note({ ...this.#accounts, last: undefined });
    } catch {
      rmSync(this.#file, { force: true }); // also on a full disk, it names no last one any more
    }
  }

  /** The newest first. Of those that are older than this list, nobody knows the server. */
  othersOf(server: string, account: string): string[] {
    return readdirSync(this.#folder)
      .flatMap((name) => /^organizer-([0-9a-f]{64})\.bin$/.exec(name)?.[1] ?? [])
      .filter((other) => other !== account && (this.serverOf(other) ?? server) === server)
      .map((other) => ({ other, written: entryAt(this.fileOf(other))?.mtimeMs ?? 0 }))
      .sort((one, next) => next.written - one.written)
      .map(({ other }) => other);
  }

  fileOf(account: string): string {
    return path.join(this.#folder, `organizer-${account}.bin`);
  }

  #note(accounts: Accounts) {
    this.#accounts = accounts;
    atomicFile(this.#file, JSON.stringify(accounts));
  }
}

/** None where the file can't be read: then each account counts as one of an unknown server. */
function accountsIn(file: string): Accounts {
  try {
    const { servers, last } = JSON.parse(readRegularFile(file).toString()) as Partial<Accounts>;
    if (isRecord(servers)) return { servers, last: typeof last === "string" ? last : undefined };
  } catch {
    // as at the first start
  }
  return { servers: {} };
}
