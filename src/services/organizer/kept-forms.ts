// Contacts, appointments and tasks that somebody is still writing, for the case that the
// application ends under him. They are nobody's items yet: they lie in the data directory of this
// computer, each account's for itself, and as well protected as its own.

import { rmSync } from "node:fs";
import path from "node:path";
import { atomicFile } from "../../core/files/atomic-file";
import { entryAt } from "../../core/files/entry-at";
import { readRegularFile } from "../../core/files/read-regular-file";
import { isRecord } from "../../core/model/is-record";
import type { FormInWork, OrganizerKind } from "../../core/model/organizer";
import type { AccountStore } from "./account-store";
import { isKind } from "./organizer-items";
import type { PatientVault } from "./patient-vault";

export class KeptForms {
  readonly #store: AccountStore;
  readonly #vault: PatientVault;
  readonly #folder: string;

  constructor(store: AccountStore, vault: PatientVault, folder: string) {
    this.#store = store;
    this.#vault = vault;
    this.#folder = folder;
  }

  /** With nothing, the form was saved or given up. */
  async keep(kind: OrganizerKind, form: FormInWork | null): Promise<void> {
    const account = this.#store.identity();
    const file = this.#fileOf(kind, account);
    if (!form) {
      // It may have been begun before its account was unlocked.
      for (const each of [file, this.#fileOf(kind, "local")]) rmSync(each, { force: true });
      return;
    }
    const text = JSON.stringify(form);
    if (account === "local") return atomicFile(file, text);
    if (this.#vault.refusal) throw this.#vault.refusal; // nobody wants to be asked at each pause
    atomicFile(file, await this.#vault.seal(text));
  }

  /** Nothing where no form waits, or the credential store is needed for it and locked. */
  async kept(kind: OrganizerKind): Promise<FormInWork | null> {
    const account = this.#store.identity();
    const file = this.#fileOf(kind, account);
    if (!entryAt(file) || this.#store.refusal) return null;
    const bytes = readRegularFile(file);
    const text = account === "local" ? bytes.toString() : await this.#vault.unseal(bytes);
    const form: unknown = JSON.parse(text);
    return isFormOf(kind, form) ? form : null;
  }

  #fileOf(kind: OrganizerKind, account: string): string {
    if (!isKind(kind)) throw new Error("Choose an organizer.");
    return path.join(this.#folder, `organizer-form-${kind}-${account}`);
  }
}

function isFormOf(kind: OrganizerKind, form: unknown): form is FormInWork {
  return (
    isRecord(form) && form.kind === kind && [form.shown, form.item, form.times].every(isRecord)
  );
}
