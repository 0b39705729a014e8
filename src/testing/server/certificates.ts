// The certificates a server can show: the right one, and three that no client may accept.

import { generate } from "selfsigned";

export type ShownCertificate = "valid" | "expired" | "unknown" | "other name";

export type Certificates = {
  /** The authority that clients are told to trust, as PEM text. */
  authority: string;
  shown: Record<ShownCertificate, { key: string; cert: string }>;
};

const day = 24 * 60 * 60 * 1000;

const made = new Map<string, Promise<Certificates>>();

/** For servers of this process that are reached under this name and at this address. */
export function certificatesFor(name: string, address: string): Promise<Certificates> {
  const place = `${name} ${address}`;
  const certificates = made.get(place) ?? makeCertificates(name, address);
  made.set(place, certificates);
  return certificates;
}

async function makeCertificates(name: string, address: string): Promise<Certificates> {
  const [ours, strangers] = await Promise.all([
    makeAuthority("Test authority"),
    makeAuthority("Unknown authority"),
  ]);
  const now = Date.now();
  const [valid, expired, unknown, otherName] = await Promise.all([
    certify(ours, name, address, now + 30 * day),
    certify(ours, name, address, now - day),
    certify(strangers, name, address, now + 30 * day),
    certify(ours, "somewhere-else.example", "192.0.2.1", now + 30 * day),
  ]);
  return { authority: ours.cert, shown: { valid, expired, unknown, "other name": otherName } };
}

type Pair = { key: string; cert: string };

async function makeAuthority(name: string): Promise<Pair> {
  const made = await generate([{ name: "commonName", value: name }], {
    keyType: "ec",
    algorithm: "sha256",
    extensions: [
      { name: "basicConstraints", cA: true, critical: true },
      { name: "keyUsage", keyCertSign: true, digitalSignature: true, critical: true },
    ],
  });
  return { key: made.private, cert: made.cert };
}

async function certify(ca: Pair, name: string, ip: string, until: number): Promise<Pair> {
  const made = await generate([{ name: "commonName", value: name }], {
    keyType: "ec",
    algorithm: "sha256",
    notBeforeDate: new Date(until - 60 * day),
    notAfterDate: new Date(until),
    ca,
    extensions: [
      { name: "basicConstraints", cA: false },
      { name: "extKeyUsage", serverAuth: true },
      {
        name: "subjectAltName",
        altNames: [
          { type: 2, value: name },
          { type: 7, ip },
        ],
      },
    ],
  });
  return { key: made.private, cert: made.cert };
}
