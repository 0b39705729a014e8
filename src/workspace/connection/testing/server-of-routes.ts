import { onTestFinished } from "vitest";
import { ServerCore, type Routes, type ServerOptions } from "../../../testing/server/server-core";

/** The test server with these routes alone, for answers that the real one never gives. */
export async function serverOfRoutes(
  routes: Routes,
  options: ServerOptions = {},
): Promise<ServerCore> {
  const server = new ServerCore(options);
  server.serve(routes);
  await server.goOnline();
  onTestFinished(() => server.close());
  return server;
}
