// What carries requests to the server's libraries. The connection makes one for each
// pairing and closes it with that pairing.

import type { ConnectionSettings } from "../../core/model/connection-view";
import type { LibraryRequest } from "../../core/services/workspace";
import type { PairingScope } from "./device-credential";
import type { HttpsClients } from "./https-client";
import type { NetworkInterfaces } from "./network-route";

export type TransportConfig = ConnectionSettings & { token: string; scope: PairingScope };

export interface LibraryTransport {
  readonly config: TransportConfig;
  request(path: string, options?: LibraryRequest): Promise<Response>;
  close(): void;
}

export type MakeTransport = (
  config: TransportConfig,
  options: HttpsClients & { interfaces: () => NetworkInterfaces },
) => LibraryTransport;
