// The connection to the user's own server: its settings, the pairing, and sync at regular
// times. Everything that changes the account or the way to it raises the generation, and ends
// by its signal what runs here: a cycle, or an attempt to pair. All other work that waited
// meanwhile, such as a file action, compares the generation, so that no answer of an earlier
// connection changes anything.
//
// Sync and file actions never change the workspace at the same time. A file action ends
// the running cycle and waits for that end. The next cycle goes on with what that one knew.

import { existsSync } from "node:fs";
import { networkInterfaces } from "node:os";
import path from "node:path";
import { atomicFile } from "../../core/files/atomic-file";
import { explained } from "../../core/files/explained";
import type {
  ConnectionSettings,
  ConnectionView,
  SyncRule,
  SyncStatus,
} from "../../core/model/connection-view";
import type { StatusError } from "../../core/model/fail";
import { steadyTime } from "../../core/services/steady-time";
import type {
  ConnectionManager as ConnectionService,
  LibraryRequest,
  LocalSyncChange,
  Remember,
  WorkspaceMutation,
} from "../../core/services/workspace";
import type { ConnectedSync, MakeSync, SyncOptions } from "../sync/workspace-sync";
import { rulesAfterMove, rulesDuringMove } from "../sync-rules";
import { connectionBytes } from "./connection-files";
import {
  connectionSettings,
  mostRules,
  syncRules,
  type GivenSettings,
} from "./connection-settings";
import {
  passingStatus,
  statusAfterCycle,
  statusAfterFailure,
  statuses,
  statusWithoutClient,
} from "./connection-status";
import {
  CredentialFile,
  isScope,
  isToken,
  syncStateName,
  type DeviceCredential,
  type PairingScope,
} from "./device-credential";
import { fetchHttps, fetchLocalHttps, type HttpsClients } from "./https-client";
import type { LibraryTransport, MakeTransport } from "./library-transport";
import { syncMoveRecoveryView } from "./move-recovery-view";
import { isSameRoute, syncRoute, type NetworkInterfaces } from "./network-route";
import { requestPairing } from "./pairing";

const timeBetweenCycles = 15_000; // ms, as all times here
const longestPairing = 15_000;
const firstUnlockPause = 60_000;
const longestUnlockPause = 30 * 60_000;
const longestCode = 100; // in UTF-16 units

type ConnectionOptions = Partial<HttpsClients> & {
  dataDirectory: string;
  workspace: string;
  /** Both ask the operating system's credential store. */
  seal(text: string | Uint8Array): Promise<Uint8Array>;
  unseal(bytes: Uint8Array): Promise<string>;
  /** Fails when that store can't be used. */
  vaultReady?: () => Promise<void>;
  interfaces?: () => NetworkInterfaces;
  makeSync: MakeSync;
  makeTransport?: MakeTransport;
  /** Handed on to each sync client. */
  clientOptions?: Partial<SyncOptions>;
  /** Called after every change that the window should show. */
  onChange?: (view: ConnectionView) => void;
};

type Credential = Pick<DeviceCredential, "token" | "scope" | "deviceId">;

export class ConnectionManager implements ConnectionService {
  settings: ConnectionSettings;
  /** There is one exactly while this computer is paired. */
  client: ConnectedSync | null = null;
  mediaClient: LibraryTransport | null = null;
  generation = 0;
  status: SyncStatus = statuses.local;

  readonly seal: ConnectionOptions["seal"];
  readonly unseal: ConnectionOptions["unseal"];
  readonly interfaces: () => NetworkInterfaces;

  readonly #options: ConnectionOptions;
  readonly #https: HttpsClients;
  readonly #settingsFile: string;
  readonly #credentialFile: CredentialFile;
  /** Of the latest pairing, also while the connection changes: a file action may still tell it. */
  #latestClient: ConnectedSync | null = null;
  #credential: Credential | null = null;
  #pairing: AbortController | null = null;
  #starting: Promise<ConnectionView> | null = null;
  #isStarted = false;
  #isClosed = false;
  #timer: NodeJS.Timeout | undefined;
  /** When the credential store is asked again, and how long after that. */
  #nextUnlock = 0; // by `steadyTime`
  #unlockPause = firstUnlockPause;

  #running: Promise<void> | null = null;
  /** Ends the running cycle. */
  #interruption = new AbortController();
  #mutations = 0;
  /** The end of the latest file action. Never fails. */
  #lastMutation: Promise<unknown> = Promise.resolve();

  constructor(options: ConnectionOptions) {
    const { dataDirectory, workspace, seal, unseal } = options;
    this.#options = options;
    this.seal = seal;
    this.unseal = unseal;
    this.interfaces = options.interfaces ?? networkInterfaces;
    this.#https = {
      publicFetch: options.publicFetch ?? fetchHttps,
      localFetch: options.localFetch ?? fetchLocalHttps,
    };
    this.#settingsFile = path.join(dataDirectory, "connection.json");
    this.#credentialFile = new CredentialFile(dataDirectory, { seal, unseal });
    try {
      this.settings = connectionSettings(savedSettings(this.#settingsFile), workspace);
    } catch {
      this.settings = connectionSettings({}, workspace);
      this.status = statuses.unreadableSettings;
    }
  }

  get stateKey(): string | null {
    return this.client && path.basename(this.client.config.statePath);
  }

  /** A saved pairing is still to be taken up: at the start, or until its user unlocks it. */
  get isPairingAwaited(): boolean {
    const isTaken = this.#isStarted && !this.#starting && this.status.state !== "locked";
    return !isTaken && !this.client && this.#credentialFile.exists();
  }

  view(): ConnectionView {
    const { client, settings } = this;
    return {
      ...settings,
      selections: settings.selections.map((rule) => ({ ...rule })),
      generation: this.generation,
      paired: client !== null,
      libraryAccess: client?.config.scope === "zezavav",
      pendingMove: syncMoveRecoveryView(client, settings, (rules) =>
        syncRules(rules, settings.workspace),
      ),
      status: { ...this.status },
      homeAvailable: this.#isHome(),
    };
  }

  /** Takes up the saved pairing. While the credential store is locked, each call tries again. */
  async start(): Promise<ConnectionView> {
    this.#assertOpen();
    if (this.#isStarted && !this.#starting && this.status.state !== "locked") return this.view();
    this.#isStarted = true;
    this.#starting ??= this.#takeUpPairing().finally(() => (this.#starting = null));
    return this.#starting;
  }

  /** Keeps the pairing as long as the server and its workspace folder stay the same. */
  async configure(value: GivenSettings): Promise<ConnectionView> {
    this.#assertOpen();
    const { selections, workspace } = this.settings;
    const next = connectionSettings(
      { ...value, selections: value?.selections ?? selections },
      workspace,
    );
    try {
      atomicFile(this.#settingsFile, JSON.stringify(next));
    } catch (error) {
      throw explained(error, "Your earlier connection settings still apply.");
    }
    const { origin, remoteFolder } = this.settings;
    const isSameServer = next.origin === origin && next.remoteFolder === remoteFolder;
    const credential = isSameServer ? this.#credential : null;
    const isAwaited = isSameServer && this.isPairingAwaited;
    const generation = this.#changeConnection(
      "Connection changed. Pair again with the saved settings.",
    );
    this.#credential = credential;
    this.settings = next;
    this.status = passingStatus("applying", this.status);
    this.#changed();

    await this.#running;
    if (generation !== this.generation) return this.view(); // a newer change has taken over
    if (credential) this.#takeUp(credential);
    else {
      this.status = isAwaited ? statuses.locked : statuses.unpaired;
      this.#changed();
    }
    this.syncNow();
    return this.view();
  }

  /** `name` is how the server lists this computer. */
  async pair(code: string, name = "Tamwick Zezavav"): Promise<ConnectionView> {
    this.#assertOpen();
    if (typeof code !== "string" || !code.trim() || code.length > longestCode)
      throw new Error("Enter a current pairing code from Tamwick Settings.");
    if (!this.settings.origin) throw new Error("Enter your trusted HTTPS server address first.");

    this.generation += 1;
    this.#pairing?.abort(new Error("A newer pairing attempt replaced this one."));
    const attempt = (this.#pairing = new AbortController());
    const { signal } = attempt;
    try {
      await this.#options.vaultReady?.();
      signal.throwIfAborted();
      const route = syncRoute(this.settings, this.interfaces());
      if (!route.allowed) throw new Error(route.reason);
      const assertSameRoute = () => {
        signal.throwIfAborted();
        if (!isSameRoute(route, syncRoute(this.settings, this.interfaces())))
          throw new Error("Network or connection changed. Local files remain saved; pair again.");
      };
      const timer = setTimeout(
        () => attempt.abort(new Error("Your server did not answer in time. Try to pair again.")),
        longestPairing,
      );
      const credential = await requestPairing(this.#https, { route, code, name, signal }).finally(
        () => clearTimeout(timer),
      );
      assertSameRoute();
      await this.#credentialFile.write(credential, assertSameRoute);
      this.#pairing = null;
      this.#takeUp(credential);
      this.syncNow();
      return this.view();
    } finally {
      if (this.#pairing === attempt) this.#pairing = null;
    }
  }

  /** Connects with a credential for the server of the settings. */
  attach(token: string, scope: PairingScope = "sync", deviceId?: string): void {
    this.#assertOpen();
    const credential = { token, scope, deviceId };
    syncStateName(this.settings, credential); // refuses an odd one before anything changes
    if (!isScope(scope)) throw new Error("Invalid pairing scope.");
    this.#changeConnection("The active pairing changed.");
    this.#credential = credential;
    this.#connect(credential);
  }

  syncNow(): { scheduled: boolean } {
    const isBusy = this.#mutations > 0 || this.#running !== null;
    if (this.#isClosed || isBusy) return { scheduled: false };
    if (!this.client && this.#credential) this.#connectAgain();
    const { client } = this;
    if (!client) return { scheduled: false };
    if (this.settings.selections.every(({ mode }) => mode === "off")) {
      this.status = passingStatus("off", this.status);
      this.#changed();
      return { scheduled: false };
    }
    this.status = passingStatus("syncing", this.status);
    this.#changed();
    this.#interruption = new AbortController();
    this.#running = this.#runCycle(client, this.#interruption.signal).finally(() => {
      this.#running = null;
      this.#changed();
    });
    return { scheduled: true };
  }

  async withWorkspaceMutation<Result>(operation: WorkspaceMutation<Result>): Promise<Result> {
    this.#assertOpen();
    if (typeof operation !== "function") throw new Error("Choose a local file operation.");
    const { generation } = this;
    const check = () => {
      if (generation !== this.generation)
        throw new Error("The connection changed. Refresh local files before retrying.");
    };
    this.#mutations += 1;
    const result = this.#lastMutation.then(() => this.#mutate(operation, check));
    this.#lastMutation = result.catch(() => {});
    try {
      return await result;
    } finally {
      this.#mutations -= 1;
      this.#changed();
      this.syncNow();
    }
  }

  disconnect(): ConnectionView {
    this.#changeConnection("Connection changed. Local files remain saved; pair again.");
    this.status = this.#credentialFile.forget()
      ? statuses.disconnected
      : statuses.keptAfterDisconnect;
    this.#changed();
    return this.view();
  }

  async libraryRequest(path: string, options?: LibraryRequest): Promise<Response> {
    if (!this.mediaClient)
      throw new Error(
        "Pair this computer with Tamwick Zezavav in your server Settings to open server libraries.",
      );
    return this.mediaClient.request(path, options);
  }

  /** For good. Ends when nothing here works on the user's files any more. */
  async close(): Promise<void> {
    this.#isClosed = true;
    clearInterval(this.#timer);
    this.#changeConnection("Zezavav connection closed.");
    await this.#running;
    await this.#lastMutation;
  }

  #assertOpen() {
    if (this.#isClosed) throw new Error("Zezavav connection is closed.");
  }

  #takeUp({ token, scope, deviceId }: Credential) {
    try {
      this.attach(token, scope, deviceId);
    } finally {
      this.#changed();
    }
  }

  /** Where that fails, the next tick tries again. */
  #connect(credential: Credential) {
    const { makeTransport } = this.#options;
    const { settings } = this;
    try {
      this.client = this.#latestClient = this.#clientOf(credential);
    } catch (error) {
      this.status = statusWithoutClient(error);
      throw error;
    }
    const { token, scope } = credential;
    this.mediaClient =
      makeTransport?.(
        { ...settings, token, scope },
        { ...this.#https, interfaces: this.interfaces },
      ) ?? null;
    this.status = passingStatus("ready", { ...this.status, issues: undefined });
  }

  /** There was a pairing all the time, but no client: perhaps the disk was full. */
  #connectAgain() {
    const { status } = this;
    try {
      this.#connect(this.#credential!);
      this.generation += 1;
    } catch {
      // The status says why.
    }
    if (this.status.message !== status.message) this.#changed();
  }

  /** Ends all that belongs to the connection so far. `reason` goes to a pairing under way. */
  #changeConnection(reason: string): number {
    this.#pairing?.abort(new Error(reason));
    this.#pairing = null;
    this.#interruption.abort();
    this.mediaClient?.close();
    this.client = this.mediaClient = this.#credential = null;
    return ++this.generation;
  }

  async #takeUpPairing(): Promise<ConnectionView> {
    await this.#takeUpSaved();
    if (!this.#isClosed) this.#timer ??= setInterval(() => this.#tick(), timeBetweenCycles).unref();
    return this.view();
  }

  async #takeUpSaved(): Promise<void> {
    const { generation } = this;
    if (!this.settings.origin || !this.#credentialFile.exists()) return;
    const saved = await this.#credentialFile.read().catch(() => "locked" as const);
    if (generation !== this.generation) return;
    if (saved === "locked") this.status = statuses.locked;
    else this.#attachSaved(saved as Partial<DeviceCredential> | null);
  }

  /** A credential for another server is left alone: the user may go back to that server. */
  #attachSaved(saved: Partial<DeviceCredential> | null) {
    if (this.status.state === "locked") this.status = statuses.local;
    const { origin, token, scope, deviceId } = saved ?? {};
    if (origin !== this.settings.origin || !isScope(scope) || !isToken(token)) return;
    try {
      this.attach(token, scope, deviceId);
    } catch (error) {
      this.status = statusWithoutClient(error);
    }
  }

  #tick() {
    if (this.status.state === "locked") void this.#unlock();
    else this.syncNow();
  }

  /** Each try may ask the user for a password, so the pauses grow. */
  async #unlock() {
    if (this.#starting || steadyTime() < this.#nextUnlock) return;
    await this.start();
    if (this.status.state === "locked") {
      this.#nextUnlock = steadyTime() + this.#unlockPause;
      this.#unlockPause = Math.min(2 * this.#unlockPause, longestUnlockPause);
      return;
    }
    this.#unlockPause = firstUnlockPause;
    this.#changed();
    this.syncNow();
  }

  /** One pairing has one client: two would know different things of the same files. */
  #clientOf(credential: Credential): ConnectedSync {
    const { dataDirectory, clientOptions, makeSync } = this.#options;
    const { origin, remoteFolder, workspace } = this.settings;
    const statePath = path.join(dataDirectory, syncStateName(this.settings, credential));
    const latest = this.#latestClient;
    if (latest?.config.statePath === statePath && latest.config.token === credential.token)
      return latest;
    return makeSync(
      { ...credential, origin, remoteFolder, root: workspace, statePath },
      {
        ...clientOptions,
        ...this.#https,
        route: () => syncRoute(this.settings, this.interfaces()),
      },
    );
  }

  async #runCycle(client: ConnectedSync, signal: AbortSignal): Promise<void> {
    try {
      const result = await client.cycle(this.settings.selections, signal);
      if (signal.aborted) return;
      this.status = statusAfterCycle(result, this.status);
    } catch (error) {
      if (signal.aborted) return; // the next one meets it again
      if ((error as StatusError).status === 401) this.#unpair();
      else this.status = statusAfterFailure(error, this.status);
    }
  }

  #unpair() {
    this.#changeConnection("The active pairing changed.");
    this.status = this.#credentialFile.forget()
      ? passingStatus("refused", this.status)
      : statuses.keptAfterRefusal;
  }

  async #mutate<Result>(operation: WorkspaceMutation<Result>, check: () => void): Promise<Result> {
    check();
    const { client, status, generation } = this;
    if (client) {
      this.#interruption.abort();
      this.status = passingStatus("fileAction", status);
    }
    await this.#running;
    try {
      check();
      return await operation(check, this.#rememberWith(client));
    } finally {
      if (client && generation === this.generation)
        this.status = status.state === "syncing" ? passingStatus("ready", status) : status;
    }
  }

  /** Changes belong to the pairing under which they were made, and never reach another one. */
  #rememberWith(client: ConnectedSync | null): Remember {
    const note = (change: LocalSyncChange) =>
      client?.recordLocalOperation(change, this.settings.selections);
    return Object.assign(note, {
      stateKey: client && path.basename(client.config.statePath),
      assertFollows: (change: LocalSyncChange) => {
        const { kind, source, destination } = change;
        const { selections } = this.settings;
        const rules =
          kind === "move" ? rulesAfterMove(selections, source, destination!) : selections;
        const settings = this.#settingsWith(rules); // they have to fit before anything moves
        client?.assertFollows(change, settings.selections);
      },
      copyRules: (source: string, destination: string) => {
        const { selections } = this.settings;
        const rules = rulesDuringMove(selections, source, destination);
        if (rules.length <= mostRules) this.#keepRules(rules); // or they only follow
        const copied = this.settings;
        return () => {
          if (this.settings === copied) this.#keepRules(selections);
        };
      },
      moveRules: (source: string, destination: string) =>
        this.#keepRules(rulesAfterMove(this.settings.selections, source, destination)),
    });
  }

  #keepRules(selections: readonly SyncRule[]) {
    const next = this.#settingsWith(selections);
    if (next === this.settings) return;
    atomicFile(this.#settingsFile, JSON.stringify(next));
    this.settings = next;
  }

  #settingsWith(selections: readonly SyncRule[]): ConnectionSettings {
    const { settings } = this;
    if (selections === settings.selections) return settings;
    return connectionSettings({ ...settings, selections }, settings.workspace);
  }

  #isHome(): boolean {
    try {
      const route = syncRoute(this.settings, this.interfaces());
      return route.allowed && route.address !== null;
    } catch {
      return false; // no server is set
    }
  }

  /** Whatever the window makes of it, sync goes on. */
  #changed() {
    try {
      this.#options.onChange?.(this.view());
    } catch (error) {
      console.error(error);
    }
  }
}

/** Nothing where there is no file. */
function savedSettings(filename: string): GivenSettings | undefined {
  if (!existsSync(filename)) return undefined;
  return JSON.parse(new TextDecoder("utf-8", { fatal: true }).decode(connectionBytes(filename)));
}
