// Takes every way into the network from this process. No PDF may call home.

import dgram from "node:dgram";
import dns from "node:dns";
import http from "node:http";
import https from "node:https";
import { syncBuiltinESMExports } from "node:module";
import net from "node:net";
import tls from "node:tls";
import { pdfError } from "./pdf-error";

const waysOut: [place: object, names: string[]][] = [
  [globalThis, ["fetch", "WebSocket", "EventSource"]],
  [http, ["request", "get"]],
  [https, ["request", "get"]],
  [net, ["connect", "createConnection"]],
  [net.Socket.prototype, ["connect"]],
  [tls, ["connect"]],
  [dgram, ["createSocket"]],
  [dns, ["lookup", "resolve"]],
  [dns.promises, ["lookup", "resolve"]],
];

export function refuseNetwork(): void {
  for (const [place, names] of waysOut)
    for (const name of names) Object.defineProperty(place, name, { value: refuse });
  syncBuiltinESMExports();
}

function refuse(): never {
  throw pdfError("PDF_INVALID");
}
