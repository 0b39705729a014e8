// One account, for as long as the connection stays as it is. Whoever works for an account holds
// this object: once another one is connected, it gives, takes and asks for nothing any more.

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
  /** The address of its server; nothing for what belongs to this computer alone. */
  readonly server: string | undefined;
  readonly #owner: Owner;
  readonly #file: AccountFile;

  constructor(
    owner: Owner,
    file: AccountFile,
    { context, server }: Pick<Account, "context" | "server">,
  ) {
    this.context = context;
    this.server = server;
    this.#owner = owner;
    this.#file = file;
  }

  get isLocal(): boolean {
    return this.server === undefined;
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
  mutate<Result>(action: (cache: CacheEdit) => Result): Promise<Result> {
    return this.#file.change((cache) => {
      cache.server = this.server;
      return action(cache);
    }, this.assertOpen);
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
