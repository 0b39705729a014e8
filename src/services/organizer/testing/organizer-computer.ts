// A computer with the organizer, paired with the test server. Its credential store turns
// bits around, and can be locked.

import { mkdirSync } from "node:fs";
import path from "node:path";
import type { TestServer } from "../../../testing/server/test-server";
import { connectionSettings } from "../../../workspace/connection/connection-settings";
import { statuses } from "../../../workspace/connection/connection-status";
import { httpsClients } from "../../../workspace/connection/https-client";
import type { LibraryRequest } from "../../../core/services/workspace";
import { ZezavavMediaTransport } from "../../transport/media-transport";
import type { OrganizerConnection } from "../account-store";
import { OrganizerStore } from "../organizer-store";

/** A server in this process, or what is known of one elsewhere. */
type Reachable = Pick<TestServer, "origin" | "certificate"> & {
  pairing: Pick<TestServer["pairing"], "pair">;
};

type Connection = { -readonly [Name in keyof OrganizerConnection]: OrganizerConnection[Name] };

export class OrganizerComputer {
  readonly folders: { dataDirectory: string; workspace: string };
  readonly vault = { isLocked: false, asked: 0 };
  connection: Connection;
  store: OrganizerStore;

  readonly #server: Reachable;
  #paired: { token: string; deviceId: string } | undefined;

  /** `folder` is its disk. */
  constructor(server: Reachable, folder: string, { isPaired = true } = {}) {
    this.#server = server;
    this.folders = {
      dataDirectory: path.join(folder, "data"),
      workspace: path.join(folder, "Tamwick"),
    };
    for (const directory of Object.values(this.folders)) mkdirSync(directory, { recursive: true });
    this.#paired = isPaired ? server.pairing.pair() : undefined;
    this.connection = this.#connect();
    this.store = new OrganizerStore(this.connection, this.folders);
  }

  get deviceId(): string | undefined {
    return this.#paired?.deviceId;
  }

  /** With a new token, or without any. The organizer has no part in a pairing for files only. */
  pair(isPaired = true): void {
    this.#paired = isPaired ? this.#server.pairing.pair() : undefined;
    const { mediaClient } = this.#connect();
    Object.assign(this.connection, { mediaClient, generation: this.connection.generation + 1 });
  }

  /** As after a crash: whatever was under way is gone, and only what is on the disk counts. */
  restart(): void {
    this.connection.mediaClient?.close();
    this.connection.generation = NaN; // equals none: nothing of it is current any more
    this.connection = this.#connect();
    this.store = new OrganizerStore(this.connection, this.folders);
  }

  #connect(): Connection {
    const { origin, certificate } = this.#server;
    const settings = connectionSettings({ origin, networkPolicy: "any" }, this.folders.workspace);
    const mediaClient = this.#paired
      ? new ZezavavMediaTransport(
          { ...settings, token: this.#paired.token, scope: "zezavav" },
          httpsClients({ ca: certificate }),
        )
      : null;
    const turned = (bytes: Uint8Array) => Buffer.from(bytes.map((byte) => byte ^ 0x55));
    const ask = () => {
      this.vault.asked += 1;
      if (this.vault.isLocked) throw new Error("Unlock the credential store.");
    };
    const connection: Connection = {
      generation: 1,
      mediaClient,
      settings,
      status: statuses.local,
      isPairingAwaited: false,
      interfaces: () => ({}),
      start: () => Promise.reject(new Error("This computer has started.")),
      syncNow: () => ({ scheduled: false }),
      async seal(text) {
        ask();
        return turned(Buffer.from(text));
      },
      async unseal(bytes) {
        ask();
        return turned(bytes).toString();
      },
      libraryRequest: (route: string, options?: LibraryRequest) =>
        connection.mediaClient!.request(route, options),
    };
    return connection;
  }
}
