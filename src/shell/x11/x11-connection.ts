// Speaks with the X server, as far as our windows need it: names, properties, messages to
// the window manager, and places where there is none. Numbers travel in little-endian order.

import { readFileSync } from "node:fs";
import { connect, type Socket } from "node:net";
import { homedir, hostname } from "node:os";
import path from "node:path";

const opcodes = {
  getAttributes: 3,
  configureWindow: 12,
  getGeometry: 14,
  queryTree: 15,
  internAtom: 16,
  changeProperty: 18,
  getProperty: 20,
  sendEvent: 25,
  setFocus: 42,
};
const localHost = 256; // families of addresses in the file of cookies
const anyHost = 65535;
const longestProperty = 4096; // in units of 4 bytes

/** What was asked about is no longer there. */
class RequestRefused extends Error {}

type Size = { width: number; height: number };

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
  static async open(): Promise<X11Connection> {
    const number = /^(?:unix)?:(\d+)/.exec(process.env.DISPLAY ?? "")?.[1];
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
    const reply = await this.#askAbout(opcodes.getProperty, body);
    if (!reply) return Buffer.alloc(0);
    const size = (reply.readUInt32LE(16) * reply[1]!) / 8;
    return reply.subarray(32, 32 + size);
  }

  /** The first window whose property is as meant. */
  async find(
    windows: number[],
    property: string,
    isMeant: (value: Buffer) => boolean,
  ): Promise<number | undefined> {
    const values = await Promise.all(windows.map((id) => this.property(id, property)));
    return windows[values.findIndex((value) => value.length > 0 && isMeant(value))];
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

  /** Of all programs. Where there is a window manager, they are its frames. */
  async visibleWindows(): Promise<number[]> {
    const reply = await this.#ask(opcodes.queryTree, 0, uint32(this.root));
    const all = numbers(reply.subarray(32, 32 + reply.readUInt16LE(16) * 4));
    const viewable = 2;
    const attributes = await Promise.all(
      all.map((window) => this.#askAbout(opcodes.getAttributes, uint32(window))),
    );
    return all.filter((_, index) => attributes[index]?.[26] === viewable);
  }

  /** Undefined when the window has just been closed. */
  async size(window: number): Promise<Size | undefined> {
    const reply = await this.#askAbout(opcodes.getGeometry, uint32(window));
    return reply && { width: reply.readUInt16LE(16), height: reply.readUInt16LE(18) };
  }

  /** Above all others. */
  place(window: number, left: number, top: number, { width, height }: Size) {
    const allFourAndOrder = uint16(0b1001111, 0);
    const above = 0;
    const values = uint32(left, top, width, height, above);
    const body = Buffer.concat([uint32(window), allFourAndOrder, values]);
    this.#send(opcodes.configureWindow, 0, body);
  }

  giveKeyboard(window: number) {
    const thenToWhatIsPointedAt = 1;
    const now = 0;
    this.#send(opcodes.setFocus, thenToWhatIsPointedAt, uint32(window, now));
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

  /** Undefined when what was asked about is no longer there. */
  #askAbout(opcode: number, body: Buffer) {
    return this.#ask(opcode, 0, body).catch((error: unknown) => {
      if (error instanceof RequestRefused) return undefined;
      throw error;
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

export const numbers = (bytes: Buffer) =>
  Array.from({ length: bytes.length / 4 }, (_, index) => bytes.readUInt32LE(index * 4));
