// Asks a server in the home network, then leaves that network. Writes down how each
// request went.

import { execFileSync } from "node:child_process";
import { fetchAlong, httpsClients } from "../https-client";
import { syncRoute } from "../network-route";
import { httpsServer } from "./https-server";

const homeAddress = process.argv[2]!;
const { ca, origin, server } = await httpsServer((_, response) => response.end("Hello"), {
  name: "home.example.org",
  address: homeAddress,
});
const clients = httpsClients({ ca });

async function ask(server: string): Promise<string> {
  const route = syncRoute({ origin: server, localAddress: homeAddress, networkPolicy: "any" });
  if (!route.allowed) return route.reason;
  return fetchAlong(route, "/", clients).then(
    (answer) => answer.text(),
    (error: Error) => error.message,
  );
}

const atHome = await ask(origin);
const stranger = await ask(origin.replace("home", "other"));
execFileSync("ip", ["addr", "flush", "dev", "home"]);
const away = await ask(origin);
process.stdout.write(JSON.stringify({ atHome, stranger, away }));
server.closeAllConnections();
server.close();
process.exit();
