import type { AccountContext } from "../../core/services/organizer";
import type { LibraryRequest } from "../../core/services/workspace";
import type { MailCache, OrganizerCache } from "./organizer-cache";

/** What a change may replace: whole fields. What they hold never changes in place. */
export type CacheEdit = Omit<Writable<OrganizerCache>, "mail"> & { mail: Writable<MailCache> };

type Writable<Fields> = { -readonly [Name in keyof Fields]: Fields[Name] };

/**
 * What sync and mail use of the store. Each piece of work takes the context first and hands it
 * on: once another account is connected, everything that still runs for the old one fails.
 */
export interface AccountCache {
  context(): AccountContext;
  /** Throws unless the context is the current one and, where asked, its cache is loaded. */
  requireContext(context: AccountContext, loaded?: boolean): void;
  load(): Promise<OrganizerCache>;
  /** Runs one change after the other. One that fails leaves neither memory nor file changed. */
  mutate<Result>(action: (cache: CacheEdit) => Result, context?: AccountContext): Promise<Result>;
  /** Asks the server, below its route for this application. Refusals carry their `status`. */
  json(
    route: string,
    options?: LibraryRequest,
    context?: AccountContext,
    policy?: { respectNetworkPolicy?: boolean },
  ): Promise<unknown>;
}
