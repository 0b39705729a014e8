// One account, for as long as the connection stays as it is. Whoever works for an account holds
// this object: once another one is connected, it gives, takes and asks for nothing any more.

import type { OrganizerItem } from "../../core/model/organizer";
import type { AccountContext } from "../../core/services/organizer";
import type { LibraryRequest } from "../../core/services/workspace";
import { mediaJson } from "../transport/media-json";
import type { AccountFile } from "./account-file";
import {
  emptyCache,
  organizerKinds,
  rowsOf,
  type CacheEdit,
  type OrganizerCache,
  type RowKind,
} from "./organizer-cache";
import { besideAccount, currentItems } from "./shown-together";

/** What it needs of those who know the connection. */
type Owner = {
  /** Throws unless the context is the current one. */
  requireContext(context: AccountContext): void;
  libraryRequest(route: string, options: LibraryRequest): Promise<Response>;
  /** What it has is on the disk. */
  noteKept(account: Account): void;
};

export class Account {
  readonly context: AccountContext;
  /** The address of its server; nothing for what belongs to this computer alone. */
  readonly server: string | undefined;
  /** Its pairing has ended: nothing can be sent or asked for. */
  readonly hasEnded: boolean;
  /** This computer's own organizer, which is shown beside every account. It may be this one. */
  readonly local: Account;
  readonly #owner: Owner;
  readonly #file: AccountFile;

  constructor(
    owner: Owner,
    file: AccountFile,
    { context, server, hasEnded }: Pick<Account, "context" | "server" | "hasEnded">,
    local?: Account,
  ) {
    this.context = context;
    this.server = server;
    this.hasEnded = hasEnded;
    this.local = local ?? this;
    this.#owner = owner;
    this.#file = file;
  }

  get isLocal(): boolean {
    return this.local === this;
  }

  /** All that is shown together. What is being sent is in both, and counts as the account's. */
  get shown(): readonly Account[] {
    return this.isLocal ? [this] : [this, this.local];
  }

  /** What is shown as the account's. */
  get current(): OrganizerCache {
    return this.isLocal ? this.cache : currentItems(this.cache, this.local.cache);
  }

  /** What only this computer's own organizer has. */
  get beside(): OrganizerCache {
    return this.isLocal ? emptyCache : besideAccount(this.local.cache, this.cache);
  }

  /** The one of them that has a row. What is new belongs to this one. */
  holderOf(kind: RowKind, id: string | undefined): Account {
    const hasIt = ({ cache }: Account) => rowsOf(cache, kind).some((row) => row.id === id);
    return this.shown.find(hasIt) ?? this;
  }

  /** The server has these items now, or their user has decided against them. */
  async leaveLocal(items: readonly { id: string }[]): Promise<void> {
    const { local } = this;
    const own = new Set(organizerKinds.flatMap((kind) => local.cache[kind].map(({ id }) => id)));
    if (!items.some(({ id }) => own.has(id))) return;
    const ids = new Set(items.map(({ id }) => id));
    const isLeft = ({ id }: OrganizerItem) => !ids.has(id);
    await local.mutate((cache) => {
      for (const kind of organizerKinds) cache[kind] = cache[kind].filter(isLeft);
    });
  }

  /** Throws once another account is connected. All that follows here does so by itself. */
  readonly assertOpen = (): void => this.#owner.requireContext(this.context);

  get cache(): OrganizerCache {
    this.assertOpen();
    return this.#file.cache;
  }

  /** Shown with everything of the account. */
  get status(): string {
    return this.#file.status;
  }

  set status(status: string) {
    this.#file.status = status;
  }

  /** Replaces fields of the cache, and writes it. */
  async mutate<Result>(action: (cache: CacheEdit) => Result): Promise<Result> {
    const result = await this.#file.change(action, this.assertOpen);
    if (this.#file.isOnDisk && !this.isLocal) this.#owner.noteKept(this);
    return result;
  }

  /** Everything in it stays as it is until the work has ended. */
  unchanged<Result>(work: () => Promise<Result>): Promise<Result> {
    return this.#file.unchanged(work);
  }

  /** Asks the server, below its route for this application. */
  async json(
    route: string,
    options: LibraryRequest = {},
    { respectNetworkPolicy = true } = {},
  ): Promise<unknown> {
    this.assertOpen();
    const answer = await this.#owner.libraryRequest(`/api/native/zezavav${route}`, {
      ...options,
      respectNetworkPolicy,
    });
    const value = await mediaJson(answer);
    this.assertOpen();
    return value;
  }
}
