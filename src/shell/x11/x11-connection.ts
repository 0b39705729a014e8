// Speaks with the X server, as far as our windows need it: names, properties and
// messages to the window manager. Numbers travel in little-endian order.

import { readFileSync } from "node:fs";
import { connect, type Socket } from "node:net";
import { homedir, hostname } from "node:os";
import path from "node:path";

const opcodes = { changeProperty: 18, getProperty: 20, internAtom: 16, sendEvent: 25 };
const localHost = 256; // families of addresses in the file of cookies
const anyHost = 65535;
const longestProperty = 4096; // in units of 4 bytes

/** What was asked about is no longer there. */
class RequestRefused extends Error {}

export class X11Connection {
  root = 0;
  #socket: Socket;
  #received = Buffer.alloc(0);
  #sent = 0;
  #waiting = new Map<number, { resolve(reply: Buffer): void; reject(error: Error): void }>();
  #atoms = new Map<string, Promise<number>>();

  private constructor(socket: Socket) {
    this.#socket = socket;
  }

  /** Fails where there is no X server, as in most Wayland sessions. */
  static async open(display = process.env.DISPLAY ?? ""): Promise<X11Connection> {
    const number = /^(?:unix)?:(\d+)/.exec(display)?.[1];
    if (number === undefined) throw new Error("There is no local X server.");
    const socket = connect(`/tmp/.X11-unix/X${number}`);
    const connection = new X11Connection(socket);
    await connection.#introduce(number);
    socket.unref();
    return connection;
  }

  close() {
    this.#socket.destroy();
  }

  atom(name: string): Promise<number> {
    const known = this.#atoms.get(name);
    if (known) return known;
    const text = padded(Buffer.from(name, "latin1"));
    const body = Buffer.concat([uint16(name.length, 0), text]);
    const atom = this.#ask(opcodes.internAtom, 0, body).then((reply) => reply.readUInt32LE(8));
    this.#atoms.set(name, atom);
    return atom;
  }

  /** Empty when the window has no such property, or has just been closed. */
  async property(window: number, name: string): Promise<Buffer> {
    const body = uint32(window, await this.atom(name), 0, 0, longestProperty);
    const reply = await this.#ask(opcodes.getProperty, 0, body).catch((error: unknown) => {
      if (error instanceof RequestRefused) return undefined;
      throw error;
    });
    if (!reply) return Buffer.alloc(0);
    const size = (reply.readUInt32LE(16) * reply[1]!) / 8;
    return reply.subarray(32, 32 + size);
  }

  async setNumbers(window: number, name: string, type: string, values: number[]) {
    const [property, typeAtom] = await Promise.all([this.atom(name), this.atom(type)]);
    const format = uint32(32);
    this.#send(
      opcodes.changeProperty,
      0,
      Buffer.concat([uint32(window, property, typeAtom), format, uint32(values.length, ...values)]),
    );
  }

  /** Asks the window manager to do something with a window. */
  async askManager(window: number, message: string, values: number[]) {
    const type = await this.atom(message);
    const redirectOrNotify = (1 << 20) | (1 << 19);
    const event = Buffer.concat([
      Buffer.from([33, 32, 0, 0]), // a client message of 32-bit values
      uint32(window, type, ...[0, 1, 2, 3, 4].map((index) => values[index] ?? 0)),
    ]);
    const body = Buffer.concat([uint32(this.root, redirectOrNotify), event]);
    this.#send(opcodes.sendEvent, 0, body);
  }

  #introduce(display: string) {
    const { name, secret } = cookie(display);
    this.#socket.write(
      Buffer.concat([
        Buffer.from("l\0"),
        uint16(11, 0, name.length, secret.length, 0),
        padded(name),
        padded(secret),
      ]),
    );
    return new Promise<void>((resolve, reject) => {
      const fail = () => {
        for (const { reject } of this.#waiting.values()) reject(new Error("The X server is gone."));
        this.#waiting.clear();
        reject(new Error("The X server refused the connection."));
      };
      this.#socket.on("error", fail).on("close", fail);
      this.#socket.on("data", (bytes) => {
        this.#received = Buffer.concat([this.#received, bytes]);
        if (this.root) return this.#read();
        if (this.#received[0] === 0) return this.close();
        const length =
          this.#received.length >= 8 ? 8 + this.#received.readUInt16LE(6) * 4 : Infinity;
        if (this.#received.length < length) return;
        const vendor = Math.ceil(this.#received.readUInt16LE(24) / 4) * 4;
        const formats = this.#received[29]! * 8;
        this.root = this.#received.readUInt32LE(40 + vendor + formats);
        this.#received = this.#received.subarray(length);
        resolve();
      });
    });
  }

  #send(opcode: number, detail: number, body: Buffer) {
    this.#sent = (this.#sent + 1) & 0xffff;
    const head = Buffer.from([opcode, detail, 0, 0]);
    head.writeUInt16LE(1 + body.length / 4, 2);
    this.#socket.write(Buffer.concat([head, body]));
    return this.#sent;
  }

  #ask(opcode: number, detail: number, body: Buffer) {
    return new Promise<Buffer>((resolve, reject) => {
      this.#waiting.set(this.#send(opcode, detail, body), { resolve, reject });
    });
  }

  /** Errors, replies and events all begin alike and have 32 bytes; replies may have more. */
  #read() {
    while (this.#received.length >= 32) {
      const [kind] = this.#received;
      const length = kind === 1 ? 32 + this.#received.readUInt32LE(4) * 4 : 32;
      if (this.#received.length < length) return;
      const message = this.#received.subarray(0, length);
      this.#received = this.#received.subarray(length);
      const sequence = message.readUInt16LE(2);
      const waiting = kind! <= 1 ? this.#waiting.get(sequence) : undefined;
      if (kind! <= 1) this.#waiting.delete(sequence);
      if (kind === 1) waiting?.resolve(message);
      else waiting?.reject(new RequestRefused("The X server refused a request."));
    }
  }
}

/** What proves that we may use the display. Some servers ask for nothing. */
function cookie(display: string) {
  const file = process.env.XAUTHORITY || path.join(homedir(), ".Xauthority");
  let bytes = Buffer.alloc(0);
  try {
    bytes = readFileSync(file);
  } catch {
    // The server will say whether it needs one.
  }
  for (let position = 0; position < bytes.length;) {
    const family = bytes.readUInt16BE(position);
    position += 2;
    const [address, number, name, secret] = [0, 0, 0, 0].map(() => {
      const end = position + 2 + bytes.readUInt16BE(position);
      const field = bytes.subarray(position + 2, end);
      position = end;
      return field;
    }) as [Buffer, Buffer, Buffer, Buffer];
    const isOurs =
      family === anyHost || (family === localHost && address.toString() === hostname());
    if (isOurs && (number.length === 0 || number.toString() === display)) return { name, secret };
  }
  return { name: Buffer.alloc(0), secret: Buffer.alloc(0) };
}

const padded = (bytes: Buffer) =>
  Buffer.concat([bytes, Buffer.alloc((4 - (bytes.length % 4)) % 4)]);

const uint16 = (...values: number[]) => Buffer.from(Uint16Array.from(values).buffer);
const uint32 = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer);
