import type { RequestListener } from "node:http";
import { createServer, type Server } from "node:https";
import type { AddressInfo } from "node:net";
import { generate } from "selfsigned";

export type ServerOptions = {
  /** What its certificate is for. */
  name?: string;
  expired?: boolean;
  address?: string;
};

/** Gives the server's origin and the authority to trust. */
export async function httpsServer(
  answer: RequestListener,
  { name = "localhost", expired = false, address = "127.0.0.1" }: ServerOptions = {},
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
  await new Promise<void>((resolve) => server.listen(0, address, resolve));
  const { port } = server.address() as AddressInfo;
  return {
    origin: `https://${address === "127.0.0.1" ? "localhost" : name}:${port}`,
    ca: cert,
    server,
  };
}
