// Contacts, appointments and tasks that somebody is still writing, for the case that the
// application ends under him. They are nobody's items yet: they lie in the data directory of this
// computer, each account's for itself, and as well protected as its own.

import { renameSync, rmSync } from "node:fs";
import path from "node:path";
import { atomicFile } from "../../core/files/atomic-file";
import { entryAt } from "../../core/files/entry-at";
import { readRegularFile } from "../../core/files/read-regular-file";
import { isRecord } from "../../core/model/is-record";
import type { FormInWork, OrganizerKind } from "../../core/model/organizer";
import type { Vault } from "./account-file";
import { assertKey } from "./account-store";
import { organizerKinds } from "./organizer-cache";
import { isKind } from "./organizer-items";

export class KeptForms {
  readonly #vault: Vault;
  readonly #folder: string;

  constructor(vault: Vault, folder: string) {
    this.#vault = vault;
    this.#folder = folder;
  }

  /** With nothing, the form was saved or given up. */
  async keep(kind: OrganizerKind, account: string, form: FormInWork | null): Promise<void> {
    const file = this.#fileOf(kind, account);
    if (!form) return rmSync(file, { force: true });
    const text = JSON.stringify(form);
    atomicFile(file, account === "local" ? text : await this.#vault.seal(text));
  }

  /** One that was begun under an account that this one has taken over comes after its own. */
  async kept(
    kind: OrganizerKind,
    account: string,
    takenOver: readonly string[] = [],
  ): Promise<FormInWork | null> {
    const file = this.#fileOf(kind, account);
    const earlier = takenOver.map((key) => this.#fileOf(kind, key)).find((each) => entryAt(each));
    if (earlier && !entryAt(file)) renameSync(earlier, file);
    if (!entryAt(file)) return null;
    const bytes = readRegularFile(file);
    const text = account === "local" ? bytes.toString() : await this.#vault.unseal(bytes);
    const form: unknown = JSON.parse(text);
    return isFormOf(kind, form) ? { ...form, account } : null;
  }

  has(account: string): boolean {
    return organizerKinds.some((kind) => entryAt(this.#fileOf(kind, account)));
  }

  #fileOf(kind: OrganizerKind, account: string): string {
    if (!isKind(kind)) throw new Error("Choose an organizer.");
    assertKey(account);
    return path.join(this.#folder, `organizer-form-${kind}-${account}`);
  }
}

function isFormOf(kind: OrganizerKind, form: unknown): form is FormInWork {
  return (
    isRecord(form) && form.kind === kind && [form.shown, form.item, form.times].every(isRecord)
  );
}
