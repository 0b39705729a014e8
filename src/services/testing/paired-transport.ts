// A server of the test's own, and the way to its libraries for a computer that is paired with it.

import { serverForTest } from "../../testing/server/server-for-test";
import { httpsClients } from "../../workspace/connection/https-client";
import type { TransportConfig } from "../../workspace/connection/library-transport";
import { ZezavavMediaTransport } from "../transport/media-transport";

export async function pairedTransport() {
  const server = await serverForTest();
  const { origin } = server;
  const { token } = server.pairing.pair();
  const config = { origin, localAddress: "", networkPolicy: "any", scope: "zezavav", token };
  const clients = httpsClients({ ca: server.certificate });
  return { server, transport: new ZezavavMediaTransport(config as TransportConfig, clients) };
}
