// An HTTPS server on this computer that answers as one test wants, and ends with it.

import type { RequestListener } from "node:http";
import { onTestFinished } from "vitest";
import { httpsServer, type ServerOptions } from "./https-server";

export async function smallServer(answer: RequestListener, options?: ServerOptions) {
  const started = await httpsServer(answer, options);
  onTestFinished(() => {
    started.server.closeAllConnections();
    started.server.close();
  });
  return started;
}
