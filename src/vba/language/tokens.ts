// The words, numbers, texts and signs that a module's source is made of.

import { notBuilt } from "../runtime/not-built";

export type VbaToken = {
  readonly t: "name" | "number" | "string" | "date" | "op" | "end" | "eof";
  readonly v: string | number;
  readonly raw?: string; // names and numbers, as written
  readonly kind?: string; // of a number, when a character behind it names one
  readonly colon?: boolean;
  readonly line: number;
};

/** A name in lower case, without the character that declares its type. */
export function canonical(name: string): string {
  return name.toLowerCase().replace(/[$%!#@&]$/, "");
}

/** Only what the first running line needs. */
export function vbaTokens(source: string): VbaToken[] {
  const tokens: VbaToken[] = [];
  source.split(/\r?\n/).forEach((text, at) => {
    const line = at + 1;
    for (const [word] of text.matchAll(/\d+|[a-z_]\w*|\S/gi)) {
      if (/^\d/.test(word)) tokens.push({ t: "number", v: Number(word), raw: word, line });
      else if (/^\w/.test(word)) tokens.push({ t: "name", v: canonical(word), raw: word, line });
      else if (/^[-+*/().,=]$/.test(word)) tokens.push({ t: "op", v: word, colon: false, line });
      else notBuilt(`The character ${word}`);
    }
    tokens.push({ t: "end", v: "\n", line });
  });
  return [...tokens, { t: "eof", v: "<eof>", line: tokens.at(-1)?.line ?? 1 }];
}
