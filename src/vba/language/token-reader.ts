// Reads a module's tokens from front to back. Whatever doesn't fit ends the reading, with
// a message that names the module and the line.

import { vbaFailure } from "../runtime/values/failures";
import { typeOfName, type VbaToken } from "./tokens";

export class TokenReader {
  position = 0;
  /** How many expressions and With blocks are open, and how long their chains are so far. */
  expressionDepth = 0;
  chainLength = 0;
  withDepth = 0;

  constructor(
    readonly moduleName: string,
    private readonly tokens: readonly VbaToken[],
    /** The modules of the project, in lower case. */
    readonly typeNamespaces: ReadonlySet<string>,
  ) {}

  get current(): VbaToken {
    return this.tokens[this.position] ?? this.tokens.at(-1)!;
  }

  get next(): VbaToken {
    return this.tokens[this.position + 1] ?? this.tokens.at(-1)!;
  }

  /** Whether nothing of the same line stands before the current token. */
  get startsLine(): boolean {
    const before = this.tokens[this.position - 1];
    return !before || (before.t === "end" && !before.colon);
  }

  /** Whether the current token is that keyword or sign. */
  is(word: string): boolean {
    const { t, v } = this.current;
    return v === word && t !== "string" && t !== "number" && t !== "date";
  }

  take(word: string): boolean {
    const found = this.is(word);
    if (found) this.position++;
    return found;
  }

  expect(word: string): void {
    if (!this.take(word)) this.fail(`Expected ${word}`);
  }

  /** A name as it was written. */
  writtenName(): VbaToken & { v: string; raw: string } {
    const token = this.current;
    if (token.t !== "name") this.fail("Expected an identifier");
    this.position++;
    return token as VbaToken & { v: string; raw: string };
  }

  identifier(): string {
    return this.writtenName().v;
  }

  /** A name with the type that its last character declares. */
  typedName(): { name: string; kind: string | undefined } {
    const { v, raw } = this.writtenName();
    return { name: v, kind: typeOfName(raw) };
  }

  get isAtEnd(): boolean {
    return this.current.t === "end" || this.current.t === "eof";
  }

  skipEnds(): void {
    while (this.current.t === "end") this.position++;
  }

  /** The statement ends here. */
  ends(): void {
    if (!this.isAtEnd) this.fail(`Unexpected ${this.current.v}`);
    this.skipEnds();
  }

  /** Passes over the rest of the line, colons and all. */
  skipLine(): void {
    while (this.current.t !== "eof" && (this.current.t !== "end" || this.current.colon))
      this.position++;
  }

  fail(message: string): never {
    throw vbaFailure(`${this.moduleName || "Module"}:${this.current.line}: ${message}`);
  }
}
