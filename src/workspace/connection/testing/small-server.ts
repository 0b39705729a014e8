// An HTTPS server on this computer that answers as one test wants, with a certificate
// of its own.

import type { RequestListener } from "node:http";
import { createServer, type Server } from "node:https";
import type { AddressInfo } from "node:net";
import { generate } from "selfsigned";
import { onTestFinished } from "vitest";

type Certificate = { name?: string; expired?: boolean };

/** Gives the server's origin and the authority to trust. */
export async function smallServer(
  answer: RequestListener,
  { name = "localhost", expired = false }: Certificate = {},
): Promise<{ origin: string; ca: string; server: Server }> {
  const day = 24 * 60 * 60 * 1000;
  const { private: key, cert } = await generate([{ name: "commonName", value: name }], {
    keyType: "ec",
    algorithm: "sha256",
    notBeforeDate: new Date(Date.now() - 3 * day),
    notAfterDate: new Date(Date.now() + (expired ? -day : day)),
    extensions: [{ name: "subjectAltName", altNames: [{ type: 2, value: name }] }],
  });
  const server = createServer({ key, cert }, answer);
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return {
    origin: `https://localhost:${(server.address() as AddressInfo).port}`,
    ca: cert,
    server,
  };
}
