// The user's own server, as tests need it. Start one, pair, put things on it, and look at
// what it was asked for: README.md beside this file shows how.

import { fileRoutes } from "./files";
import { folderRoutes } from "./folders";
import { libraryRoutes } from "./library-files";
import { Mail } from "./mail";
import { Media } from "./media";
import { Organizer } from "./organizer";
import { Pairing } from "./pairing";
import { ServerCore, type ServerOptions } from "./server-core";
import { StoredFiles } from "./stored-files";
import { Streams } from "./streams";
import { withinRoot } from "./workspace-root";

export class TestServer extends ServerCore {
  readonly pairing = new Pairing(this);
  readonly files = new StoredFiles(this.contents, () => this.now());
  readonly organizer = new Organizer(this);
  readonly mail = new Mail(this);
  readonly media = new Media(this);
  readonly streams = new Streams(this, this.media);

  constructor(options: ServerOptions = {}) {
    super(options);
    this.serve(this.pairing.routes);
    this.serve(this.organizer.routes, this.organizer.older);
    this.serve(this.mail.routes, this.mail.older);
    this.serve(this.media.routes);
    this.serve(this.streams.routes);
    this.serve(libraryRoutes(this.files));
    for (const { now, older } of [fileRoutes(this, this.files), folderRoutes(this, this.files)])
      this.serve(withinRoot(this.files, now), older);
  }
}

/** It listens when this resolves. Its `close` fails when a client broke the rules. */
export async function startServer(options?: ServerOptions): Promise<TestServer> {
  const server = new TestServer(options);
  await server.goOnline();
  return server;
}
