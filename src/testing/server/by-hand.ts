// `npm run server`: the server for use by hand. It begins anew each time.

import { startServer } from "./test-server";

const server = await startServer({ port: 8443 });
const noted = new Set<string>();

console.log(`
Server address     ${server.origin}
Pairing codes      ${Array.from({ length: 3 }, () => server.pairing.code({ lasts: Infinity })).join("  ")}
For file sync only ${server.pairing.code({ scope: "sync", lasts: Infinity })}
Certificate        ${server.certificateFile}

The application trusts it when it is started with that certificate:
NODE_EXTRA_CA_CERTS=${server.certificateFile} npm start

In "Settings & connection" choose "Any network". Ctrl+C ends the server.
`);

setInterval(() => {
  for (const breach of server.breaches)
    if (!noted.has(breach)) console.error(`No client may send this: ${breach}`);
  server.breaches.forEach((breach) => noted.add(breach));
}, 1_000);

for (const signal of ["SIGINT", "SIGTERM"] as const)
  process.on(
    signal,
    () =>
      void server
        .close()
        .catch(() => undefined)
        .finally(() => process.exit()),
  );
