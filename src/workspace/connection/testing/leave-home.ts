// Asks a server in the home network, then leaves that network. Writes down how each
// request went.

import { execFileSync } from "node:child_process";
import { fetchAlong, httpsClients } from "../https-client";
import { syncRoute } from "../network-route";
import { ServerCore } from "../../../testing/server/server-core";

const homeAddress = process.argv[2]!;
const server = new ServerCore({ name: "home.example.org", address: homeAddress });
server.serve({ "GET /": () => ({ text: "Hello" }) });
await server.goOnline();
const clients = httpsClients({ ca: server.certificate });

async function ask(server: string): Promise<string> {
  const route = syncRoute({ origin: server, localAddress: homeAddress, networkPolicy: "any" });
  if (!route.allowed) return route.reason;
  return fetchAlong(route, "/", clients).then(
    (answer) => answer.text(),
    (error: Error) => error.message,
  );
}

const { origin } = server;
const atHome = await ask(origin);
const stranger = await ask(origin.replace("home", "other"));
execFileSync("ip", ["addr", "flush", "dev", "home"]);
const away = await ask(origin);
process.stdout.write(JSON.stringify({ atHome, stranger, away }));
await server.close();
