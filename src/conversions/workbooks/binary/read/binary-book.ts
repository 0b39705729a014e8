// What formulas in a binary workbook refer to by number: worksheets, defined names, the
// functions of add-ins, other workbooks. XLS and XLSB files store the same in their own way.

import type { BinaryFormat } from "../binary-numbers";

export type BinaryBook = {
  format: BinaryFormat;
  sheets: readonly string[];
  links: BookLink[];
  entries: SheetEntry[];
  names: NameEntry[];
};

/** Where references may go: this workbook, the worksheet that uses a name, anything else. */
export type BookLink = { kind: "self" | "same" | "addin" | "other"; functions: string[] };

/** A run of worksheets, nearly always of one. Numbers below 0 stand for none of them. */
export type SheetEntry = { link: number; first: number; last: number };

export type NameEntry = {
  name?: string; // none for what programs keep for themselves, such as print areas
  flags: number;
  sheet?: number; // the only one that sees the name
  comment?: string;
  tokens: Uint8Array;
};

const mostNames = 1_000;

export function checkNames({ names }: BinaryBook): void {
  if (names.length > mostNames) refuseBinaryNames();
}

export class UnreadFormula extends Error {
  constructor() {
    super("Unsupported or invalid binary named-formula reference. The source file is unchanged.");
  }
}

export function refuseBinaryNames(): never {
  throw new UnreadFormula();
}

/** A formula as the file stores it. The cell counts from 0. */
export type StoredFormula = {
  sheet: number;
  row: number;
  col: number;
  tokens: Uint8Array;
  /** The formula stands with another cell, and its references are relative to this one. */
  isShared?: true;
  /** Data that follows the tokens. Constant lists have some. */
  hasMore?: boolean;
};
