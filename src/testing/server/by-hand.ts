// `npm run server`: the server for use by hand. It begins anew each time.

import { fillServer } from "./plausible-content";
import { startServer } from "./test-server";

const server = await startServer({
  port: 8443,
  onBreach: (breach) => console.error(`No client may send this: ${breach}`),
});
await fillServer(server);

console.log(`
Server address     ${server.origin}
Pairing codes      ${Array.from({ length: 3 }, () => server.pairing.code({ lasts: Infinity })).join("  ")}
For file sync only ${server.pairing.code({ scope: "sync", lasts: Infinity })}
Certificate        ${server.certificateFile}

The application trusts it when it is started with that certificate:
NODE_EXTRA_CA_CERTS=${server.certificateFile} npm start

In "Settings & connection" choose "Any network". Ctrl+C ends the server.
`);

process.on("SIGINT", end).on("SIGTERM", end);

function end() {
  void server
    .close()
    .catch((error: Error) => console.error(error.message))
    .finally(() => process.exit());
}
