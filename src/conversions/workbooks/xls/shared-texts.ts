// The texts of an XLS workbook, which its cells refer to by number. The spreadsheet library
// would cut them after 255 characters.

import { longestPayload, xlsRecord, xlsRecordIds as ids, xlsU32 } from "./xls-records";

export class SharedTexts {
  readonly #numbers = new Map<string, number>();
  #uses = 0;

  /** The text's number. Equal texts have the same one. */
  add(text: string): number {
    this.#uses += 1;
    let number = this.#numbers.get(text);
    if (number === undefined) this.#numbers.set(text, (number = this.#numbers.size));
    return number;
  }

  records(): Buffer {
    const table = new ContinuedRecord();
    table.add(xlsU32(this.#uses));
    table.add(xlsU32(this.#numbers.size));
    for (const text of this.#numbers.keys()) {
      const isNarrow = !/[^\0-\xff]/.test(text);
      const characters = Buffer.from(text, isNarrow ? "latin1" : "utf16le");
      const width = isNarrow ? 0 : 1;
      const header = Buffer.of(text.length & 0xff, text.length >> 8, width);
      table.add(header, Math.min(characters.length, width + 1)); // never a header alone
      table.addCharacters(characters, width);
    }
    return table.finish();
  }
}

/** A record that goes on in others where it is too long. */
class ContinuedRecord {
  readonly #records: Buffer[] = [];
  #id: number = ids.texts;
  #parts: Uint8Array[] = [];
  #room = longestPayload;

  /** All of it in one record, with room for `more` bytes behind it. */
  add(bytes: Uint8Array, more = 0): void {
    if (bytes.length + more > this.#room) this.#next();
    this.#put(bytes);
  }

  /** Each further record tells the width of its characters again: 0 for one byte, 1 for two. */
  addCharacters(characters: Buffer, width: number): void {
    for (let at = 0; at < characters.length;) {
      if (this.#room <= width) {
        this.#next();
        this.#put(Buffer.of(width));
      }
      const end = at + (width ? this.#room & ~1 : this.#room);
      this.#put(characters.subarray(at, end));
      at = end;
    }
  }

  finish(): Buffer {
    this.#next();
    return Buffer.concat(this.#records);
  }

  #put(bytes: Uint8Array): void {
    this.#parts.push(bytes);
    this.#room -= bytes.length;
  }

  #next(): void {
    this.#records.push(xlsRecord(this.#id, Buffer.concat(this.#parts)));
    this.#id = ids.continued;
    this.#parts = [];
    this.#room = longestPayload;
  }
}
