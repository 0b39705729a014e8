// Runs in a network of its own: a host of the public internet with a picture, and beside it a
// computer at home that nobody outside may reach. Writes what came of each address, and which
// of the two were asked.

import { execFileSync, spawnSync } from "node:child_process";
import { writeFileSync } from "node:fs";
import { createServer } from "node:https";
import path from "node:path";
import { certificatesFor } from "../../../../testing/server/certificates";
import { calendarRequest, type Lookup } from "../calendar-network";

const host = "news.example";
const publicAddress = "5.6.7.8";
const [, program, homeAddress = ""] = process.argv;

if (process.env.STRANGERS_KEY) await tryAddresses(JSON.parse(process.env.STRANGERS_KEY));
else await startAgain();

/** Authorities are only trusted from the start of a process on. */
async function startAgain() {
  const { authority, shown } = await certificatesFor(host, publicAddress);
  const file = path.join(path.dirname(program!), "authority.pem");
  writeFileSync(file, authority);
  // Its packets stay here, but it is no address of this computer's own.
  execFileSync("ip", ["route", "add", "local", publicAddress, "dev", "lo"]);
  execFileSync("ip", ["addr", "add", "6.7.8.1/24", "dev", "home"]);
  const { stdout, stderr, status } = spawnSync(process.execPath, [program!, homeAddress], {
    env: {
      ...process.env,
      NODE_EXTRA_CA_CERTS: file,
      STRANGERS_KEY: JSON.stringify(shown.valid),
    },
  });
  process.stdout.write(stdout);
  process.stderr.write(stderr);
  process.exitCode = status ?? 1;
}

async function tryAddresses(certificate: { key: string; cert: string }) {
  const asked: string[] = [];
  for (const address of [publicAddress, homeAddress, "127.0.0.1"]) {
    const server = createServer(certificate, ({ url }, answer) => {
      asked.push(`${address}${url}`);
      if (url === "/large") answer.end(Buffer.alloc(2_000));
      else answer.end("a picture");
    });
    await new Promise<void>((resolve) => server.listen(443, address, resolve));
  }
  const found =
    (...addresses: string[]): Lookup =>
    async () =>
      addresses.map((address) => ({ address, family: 4 }));

  const outcome = (url: string, lookup?: Lookup) =>
    calendarRequest(url, { maxBytes: 1_000, ...(lookup && { lookup }) }).then(
      ({ status, body }) => `${status} ${body.toString()}`,
      (error: Error) => error.message,
    );
  const outcomes = {
    public: await outcome(`https://${host}/`, found(publicAddress)),
    large: await outcome(`https://${host}/large`, found(publicAddress)),
    oneOfBoth: await outcome(`https://${host}/both`, found(publicAddress, homeAddress)),
    home: await outcome(`https://${host}/home`, found(homeAddress)),
    neighbour: await outcome(`https://${host}/neighbour`, found("6.7.8.9")),
    homeByAddress: await outcome(`https://${homeAddress}/address`),
    thisComputer: await outcome("https://localhost/name"),
    inOneNumber: await outcome("https://2130706433/number"),
    mapped: await outcome("https://[::ffff:127.0.0.1]/mapped"),
    otherName: await outcome("https://other.example/name", found(publicAddress)),
  };
  process.stdout.write(JSON.stringify({ outcomes, asked }), () => process.exit());
}
