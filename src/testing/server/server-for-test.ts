// A server for one test. It ends with the test, which fails when a client broke the rules.

import { onTestFinished } from "vitest";
import type { ServerOptions } from "./server-core";
import { startServer, type TestServer } from "./test-server";

export async function serverForTest(options?: ServerOptions): Promise<TestServer> {
  const server = await startServer(options);
  onTestFinished(() => server.close());
  return server;
}
