// The user's own server, as tests need it. Start one, pair, put things on it, and look at
// what it was asked for: README.md beside this file shows how.

import { fileRoutes } from "./files";
import { folderRoutes } from "./folders";
import { Mail } from "./mail";
import { Organizer } from "./organizer";
import { Pairing } from "./pairing";
import { ServerCore, type ServerOptions } from "./server-core";
import { StoredFiles } from "./stored-files";

export class TestServer extends ServerCore {
  readonly pairing = new Pairing(this);
  readonly files = new StoredFiles(this.contents, () => this.now());
  readonly organizer = new Organizer(this);
  readonly mail = new Mail(this);

  constructor(options: ServerOptions = {}) {
    super(options);
    this.serve(this.pairing.routes);
    this.serve(this.organizer.routes, this.organizer.older);
    this.serve(this.mail.routes, this.mail.older);
    for (const { now, older } of [fileRoutes(this, this.files), folderRoutes(this, this.files)])
      this.serve(now, older);
  }
}

/** It listens when this resolves. Its `close` fails when a client broke the rules. */
export async function startServer(options?: ServerOptions): Promise<TestServer> {
  const server = new TestServer(options);
  await server.goOnline();
  return server;
}
