// The words, numbers, texts and signs that a module's source is made of. Keywords are
// names like any other: only the parser knows where one means something.

import { utf8Length } from "../../core/model/text/text-length";
import { vbaFailure } from "../runtime/values/failures";

export type VbaToken = {
  readonly t: "name" | "number" | "string" | "date" | "op" | "end" | "eof";
  readonly v: string | number;
  readonly raw: string | undefined; // names and numbers, as written
  readonly kind: string | undefined; // of a number, when a character behind it names one
  readonly colon: boolean | undefined; // the end of a statement within its line
  readonly line: number;
  readonly blank: boolean; // a blank on the same line stands before it
};

const largestSource = 512 * 1024; // bytes in UTF-8
const mostTokens = 100_000;

/** The types that a character behind a name or a number declares. */
const declaredTypes = new Map([
  ["$", "string"],
  ["%", "integer"],
  ["!", "single"],
  ["#", "double"],
  ["@", "currency"],
  ["&", "long"],
]);

/** A name in lower case, without the character that declares its type. */
export function canonical(name: string): string {
  const lower = name.toLowerCase();
  return declaredTypes.has(lower.at(-1)!) ? lower.slice(0, -1) : lower;
}

/** The type that the last character of a name declares, if any. */
export function typeOfName(name: string): string | undefined {
  return declaredTypes.get(name.at(-1)!);
}

export function checkSourceSize(source: unknown): asserts source is string {
  if (typeof source !== "string" || utf8Length(source) > largestSource)
    throw vbaFailure("VBA module is too large.");
}

// One of these matches at each place; they are tried in this order.
const blanks = /[ \t\r]+/y;
const comment = /'[^\n]*/y;
const continuation = /_[ \t]*\r?\n/y;
const text = /"((?:[^"\n]|"")*)"/y;
const date = /#([^#\r\n]*)#/y;
const number = /&h[\da-f]+|&o[0-7]+|(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?/iy;
const name = /[a-z_]\w*[$%!#@&]?/iy;
const sign = /<=|>=|<>|:=|[-+*/\\^&=<>(),.:]/y;

export function vbaTokens(source: string): VbaToken[] {
  checkSourceSize(source);
  const tokens: VbaToken[] = [];
  let at = 0;
  let line = 1;
  let blank = false;

  const match = (form: RegExp): RegExpExecArray | null => {
    form.lastIndex = at;
    const found = form.exec(source);
    if (found) at = form.lastIndex;
    return found;
  };
  const fail = (message: string): never => {
    throw vbaFailure(`${message} at line ${line}`);
  };
  const add = (
    t: VbaToken["t"],
    v: string | number,
    raw?: string,
    kind?: string,
    colon?: boolean,
  ) => {
    if (tokens.length >= mostTokens) throw vbaFailure("VBA module contains too many tokens.");
    tokens.push({ t, v, raw, kind, colon, line, blank });
    blank = false;
  };

  while (at < source.length) {
    const first = source[at]!;
    if (first === "\n") {
      add("end", "\n");
      line++;
      at++;
    } else if (match(blanks)) blank = true;
    else if (first === "'") match(comment);
    else if (first === "_" && match(continuation)) {
      line++;
      blank = false;
      // What the next line is indented by separates nothing.
      match(blanks);
    } else if (first === '"') {
      const found = match(text) ?? fail("Unclosed VBA string");
      add("string", found[1]!.replaceAll('""', '"'));
    } else if (first === "#") add("date", (match(date) ?? fail("Unclosed VBA date"))[1]!);
    else {
      const digits = match(number);
      if (digits) addNumber(digits[0]);
      else {
        const word = match(name);
        if (word) addName(word[0]);
        else addSign((match(sign) ?? fail("Unsupported VBA character"))[0]);
      }
    }
  }
  const end = { raw: undefined, kind: undefined, colon: undefined, line, blank: false };
  return [...tokens, { t: "end", v: "\n", ...end }, { t: "eof", v: "<eof>", ...end }];

  function addNumber(raw: string): void {
    const isRadix = raw[0] === "&";
    const value = isRadix ? parseInt(raw.slice(2), /^&h/i.test(raw) ? 16 : 8) : Number(raw);
    if (!Number.isFinite(value)) throw vbaFailure("Invalid VBA number.");
    const kind = source[at] === "$" ? undefined : declaredTypes.get(source[at] ?? "");
    if (kind) at++;
    if (!isRadix && /[.e]/i.test(raw) && (kind === "integer" || kind === "long"))
      fail("Invalid integer literal type-declaration character");
    add("number", value, raw, kind);
  }

  function addName(raw: string): void {
    // `table!field` asks for a member, which is more than a name with its type.
    if (raw.endsWith("!") && /[a-z_]/i.test(source[at] ?? "")) fail("Unsupported VBA character");
    add("name", canonical(raw), raw);
  }

  function addSign(raw: string): void {
    if (raw === ":") add("end", "\n", undefined, undefined, true);
    else add("op", raw, undefined, undefined, false);
  }
}
