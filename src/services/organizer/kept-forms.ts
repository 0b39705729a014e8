// Contacts, appointments, tasks and settings that somebody is still writing, for the case that the
// application ends under him. They are nobody's items yet: they lie in the data directory of this
// computer, and as well protected as the account's own.

import { rmSync } from "node:fs";
import path from "node:path";
import { atomicFile } from "../../core/files/atomic-file";
import { entryAt } from "../../core/files/entry-at";
import { readRegularFile } from "../../core/files/read-regular-file";
import { isRecord } from "../../core/model/is-record";
import type { FormInWork, FormKind } from "../../core/model/organizer";
import type { AccountStore } from "./account-store";
import { isKind } from "./organizer-items";
import type { PatientVault } from "./patient-vault";

/** What a file holds. An account's form is sealed, in Base64. */
type KeptForm = { form: unknown } | { sealed: string };

const settings: FormKind[] = ["mail-settings", "work-settings"];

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
  async keep(kind: FormKind, form: FormInWork | null): Promise<void> {
    const file = this.#fileOf(kind);
    if (!form) return rmSync(file, { force: true });
    const isLocal = this.#store.identity() === "local";
    const kept: KeptForm = isLocal ? { form } : { sealed: await this.#sealed(form) };
    atomicFile(file, JSON.stringify(kept));
  }

  /** Nothing where no form waits, or the credential store is needed for it and locked. */
  async kept(kind: FormKind): Promise<FormInWork | null> {
    const file = this.#fileOf(kind);
    const kept = readKept(file);
    if (!kept) return null;
    if ("form" in kept) return isFormOf(kind, kept.form) ? kept.form : null;
    if (this.#store.isLocked || this.#vault.refusal) return null;
    const form: unknown = JSON.parse(await this.#vault.unseal(Buffer.from(kept.sealed, "base64")));
    return isFormOf(kind, form) ? form : null;
  }

  async #sealed(form: FormInWork): Promise<string> {
    if (this.#vault.refusal) throw this.#vault.refusal; // nobody wants to be asked at each pause
    return Buffer.from(await this.#vault.seal(JSON.stringify(form))).toString("base64");
  }

  /** A form that waits for the credential store stays there. One that is begun meanwhile stands beside it. */
  #fileOf(kind: FormKind): string {
    if (!isKind(kind) && !settings.includes(kind)) throw new Error("Choose an organizer.");
    const file = path.join(this.#folder, `organizer-form-${kind}.json`);
    const beside = path.join(this.#folder, `organizer-form-${kind}-next.json`);
    const isWaiting = () => this.#store.isLocked && "sealed" in (readKept(file) ?? {});
    return entryAt(beside) || isWaiting() ? beside : file;
  }
}

function readKept(file: string): KeptForm | undefined {
  return entryAt(file) && (JSON.parse(readRegularFile(file).toString()) as KeptForm);
}

function isFormOf(kind: FormKind, form: unknown): form is FormInWork {
  return (
    isRecord(form) && form.kind === kind && [form.shown, form.item, form.times].every(isRecord)
  );
}
