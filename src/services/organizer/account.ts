// One account: what is kept of it, and its server. Whatever was begun under it is kept with it, also
// once another one is connected. Only its server can't be asked then.

import type { AccountContext } from "../../core/services/organizer";
import type { LibraryRequest } from "../../core/services/workspace";
import { mediaJson } from "../transport/media-json";
import type { AccountFile } from "./account-file";
import type { CacheEdit, OrganizerCache } from "./organizer-cache";

/** What it needs of those who know the connection. */
type Owner = {
  /** Throws unless the context is the current one. */
  requireContext(context: AccountContext): void;
  libraryRequest(route: string, options: LibraryRequest): Promise<Response>;
};

export class Account {
  readonly context: AccountContext;
  readonly #owner: Owner;
  readonly #file: AccountFile;

  constructor(owner: Owner, file: AccountFile, context: AccountContext) {
    this.context = context;
    this.#owner = owner;
    this.#file = file;
  }

  get isLocal(): boolean {
    return this.context.key === "local";
  }

  /** Throws once another account is connected. */
  assertConnected(): void {
    this.#owner.requireContext(this.context);
  }

  /** The address of its server; nothing for what belongs to this computer alone. */
  get server(): string | undefined {
    return this.#file.server;
  }

  get cache(): OrganizerCache {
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
  mutate<Result>(action: (cache: CacheEdit) => Result): Promise<Result> {
    return this.#file.change(action);
  }

  /** Asks the server, below its route for this application. */
  async json(
    route: string,
    options: LibraryRequest = {},
    { respectNetworkPolicy = true } = {},
  ): Promise<unknown> {
    this.assertConnected();
    const answer = await this.#owner.libraryRequest(`/api/native/zezavav${route}`, {
      ...options,
      respectNetworkPolicy,
    });
    const value = await mediaJson(answer);
    this.assertConnected();
    return value;
  }
}
