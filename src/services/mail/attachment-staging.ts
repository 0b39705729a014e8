// Files that were attached to a letter and are not yet saved with it. They wait here, in
// memory, and belong to the account under which they were chosen: no other gets them.

import type { AttachmentView } from "../../core/model/mail";
import type {
  AccountContext,
  AttachmentStaging as Staging,
  StagedAttachment,
} from "../../core/services/organizer";

const mostFiles = 5; // at once
const largestFiles = 10 * 1024 * 1024; // bytes, all at once together
const mostPendingBytes = 32 * 1024 * 1024; // of Base64
const mostPendingEntries = 20;
const mostReleased = 100;

/** Gives an account's context by itself, once it is one. */
function validContext(value: unknown): AccountContext {
  const { key, generation } = (value ?? {}) as Partial<AccountContext>;
  const isValid =
    typeof key === "string" &&
    /^[^\0]{1,200}$/.test(key) &&
    Number.isSafeInteger(generation) &&
    generation! >= 0;
  if (!isValid) throw new Error("The connected account changed. Select the attachment again.");
  return { key: key!, generation: generation! };
}

export class AttachmentStaging implements Staging {
  readonly #files = new Map<string, StagedAttachment>();
  #context: AccountContext | undefined;
  #encodedBytes = 0;

  get size(): number {
    return this.#files.size;
  }

  get encodedBytes(): number {
    return this.#encodedBytes;
  }

  /** Drops what belongs to another account. */
  bind(context: AccountContext): void {
    const next = validContext(context);
    if (this.#isBoundTo(next)) return;
    this.clear();
    this.#context = next;
  }

  stage(
    files: readonly { name: string; bytes: Uint8Array }[],
    context: AccountContext,
  ): AttachmentView[] {
    this.bind(context);
    if (!Array.isArray(files) || files.length > mostFiles)
      throw new Error("Choose up to five attachments.");
    if (!files.every((file) => isFileName(file?.name) && file.bytes instanceof Uint8Array))
      throw new Error("Choose a regular attachment with a valid filename.");
    if (sumOf(files.map(({ bytes }) => bytes.length)) > largestFiles)
      throw new Error("Choose attachments totaling up to 10 MiB.");
    const encoded = sumOf(files.map(({ bytes }) => 4 * Math.ceil(bytes.length / 3)));
    if (
      this.size + files.length > mostPendingEntries ||
      this.#encodedBytes + encoded > mostPendingBytes
    )
      throw new Error("Save or close the current draft before attaching more files.");

    this.#encodedBytes += encoded;
    return files.map(({ name, bytes }) => {
      const view = { id: crypto.randomUUID(), name, size: bytes.length };
      const data = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString("base64");
      this.#files.set(view.id, Object.freeze({ ...view, data }));
      return view;
    });
  }

  get(id: string, context: AccountContext): StagedAttachment | undefined {
    return this.#isBoundTo(context) ? this.#files.get(id) : undefined;
  }

  delete(id: string, context: AccountContext): boolean {
    const file = this.get(id, context);
    if (!file) return false;
    this.#encodedBytes -= file.data.length;
    return this.#files.delete(id);
  }

  release(ids: readonly string[], context: AccountContext): true {
    const isSelection =
      Array.isArray(ids) &&
      ids.length <= mostReleased &&
      ids.every((id) => typeof id === "string" && id.length <= 80);
    if (!isSelection) throw new Error("Invalid attachment selection.");
    for (const id of ids) this.delete(id, context);
    return true;
  }

  clear(): void {
    this.#files.clear();
    this.#encodedBytes = 0;
    this.#context = undefined;
  }

  #isBoundTo(context: AccountContext): boolean {
    const bound = this.#context;
    return bound?.key === context?.key && bound?.generation === context?.generation;
  }
}

function isFileName(name: unknown): boolean {
  return typeof name === "string" && /^[^\u0000-\u001f/\\]{1,200}$/.test(name);
}

function sumOf(numbers: number[]): number {
  return numbers.reduce((sum, number) => sum + number, 0);
}
