// Finds out which runs of a paragraph must say something else, so that together they say
// what the edited paragraph says. The runs keep their format, their number and, as far as
// they can, their text.

import { canonicalNode } from "../../model/canonical";
import type { InlineNode, TextNode } from "../../model/rich-document";

export type NewTexts = Map<TextNode, string>;

/** Runs that stand for a tab or a special hyphen can't take other text. */
type CanChange = (run: TextNode) => boolean;

/** The new text of each run that changes, or nothing where it takes more than that. */
export function spreadText(
  before: readonly InlineNode[],
  after: readonly InlineNode[],
  canChange: CanChange,
): NewTexts | undefined {
  const looks = new Map<string, number>();
  const old = letters(before, looks);
  const edited = letters(after, looks);
  const { start, end } = changedPart(old, edited);
  const typed = stretchesOf(edited.slice(start, edited.length - (old.length - end)));

  const texts: NewTexts = new Map();
  let next = 0;
  for (const { look, pieces } of stretchesWithin(before, { start, end }, looks)) {
    const isKept = next < typed.length && typed[next].look === look;
    const text = isKept ? typed[next].text : "";
    if (isKept) next += 1;
    if (pieces.length === 0 && isKept) continue;
    // A stretch that is not kept has lost its text; what is no text can't.
    if (pieces.length === 0 || !fill(pieces, text, { canChange, texts })) return undefined;
  }
  const isLinkGone = [...texts].some(([run, text]) => text === "" && hasLink(run));
  return next === typed.length && !isLinkGone ? texts : undefined;
}

/** Its address would stay in the file, and nobody would see it. */
function hasLink({ marks = [] }: TextNode): boolean {
  return marks.some(({ type }) => type === "link");
}

// ── Letters ──────────────────────────────────────────────────────────────────

/** A code unit together with the number of its look. What is no text counts as one of code 0. */
type Letter = number;

const codeOf = (letter: Letter) => letter % 0x10000;
const lookOf = (letter: Letter) => Math.floor(letter / 0x10000);

function letters(nodes: readonly InlineNode[], looks: Map<string, number>): Letter[] {
  const found: Letter[] = [];
  for (const node of nodes) {
    const first = numberOfLook(node, looks) * 0x10000;
    if (node.type !== "text") found.push(first);
    else for (let i = 0; i < node.text.length; i += 1) found.push(first + node.text.charCodeAt(i));
  }
  return found;
}

function numberOfLook(node: InlineNode, looks: Map<string, number>): number {
  const { type, marks, attrs } = canonicalNode(node);
  const look = JSON.stringify([type, marks, attrs]);
  const known = looks.get(look) ?? looks.size;
  looks.set(look, known);
  return known;
}

type Part = { start: number; end: number };

/** The part of the old letters that is gone, never with half a character. */
function changedPart(old: readonly Letter[], edited: readonly Letter[]): Part {
  const shorter = Math.min(old.length, edited.length);
  let start = 0;
  while (start < shorter && old[start] === edited[start]) start += 1;
  if (start > 0 && isBetween(codeOf(old[start - 1]), 0xd800, 0xdbff)) start -= 1;
  let same = 0;
  while (same < shorter - start && old.at(-1 - same) === edited.at(-1 - same)) same += 1;
  if (same > 0 && isBetween(codeOf(old.at(-same)!), 0xdc00, 0xdfff)) same -= 1;
  return { start, end: old.length - same };
}

const isBetween = (code: number, first: number, last: number) => code >= first && code <= last;

function stretchesOf(typed: readonly Letter[]): { look: number; text: string }[] {
  const found: { look: number; text: string }[] = [];
  for (const letter of typed) {
    const look = lookOf(letter);
    const text = String.fromCharCode(codeOf(letter));
    const last = found.at(-1);
    if (last?.look === look && codeOf(letter) !== 0) last.text += text;
    else found.push({ look, text });
  }
  return found;
}

// ── Runs ─────────────────────────────────────────────────────────────────────

/** The part of a run that lies within the change. It may be empty, at either end. */
type Piece = Part & { run: TextNode };

/** Neighbours of one look, or something else than text. */
type Stretch = { look: number; pieces: Piece[] };

function stretchesWithin(
  nodes: readonly InlineNode[],
  { start, end }: Part,
  looks: Map<string, number>,
): Stretch[] {
  const found: Stretch[] = [];
  let from = 0;
  for (const node of nodes) {
    const to = from + (node.type === "text" ? node.text.length : 1);
    const look = numberOfLook(node, looks);
    if (node.type !== "text") {
      if (start <= from && to <= end) found.push({ look, pieces: [] });
    } else if (from <= end && start <= to) {
      const piece = { run: node, start: Math.max(start - from, 0), end: Math.min(end, to) - from };
      const last = found.at(-1);
      if (last?.look === look) last.pieces.push(piece);
      else found.push({ look, pieces: [piece] });
    }
    from = to;
  }
  return found;
}

type Filling = { canChange: CanChange; texts: NewTexts };

/** Gives a stretch its new text. Fixed runs keep theirs, and divide the others. */
function fill(pieces: readonly Piece[], text: string, { canChange, texts }: Filling): boolean {
  let rest = text;
  let free: Piece[] = [];

  function give(text: string): boolean {
    if (text !== "" && free.length === 0) return false;
    replace(free, text, texts);
    free = [];
    return true;
  }

  for (const piece of pieces) {
    const { run, start, end } = piece;
    if (canChange(run)) free.push(piece);
    else if (start < end) {
      const at = rest.indexOf(run.text);
      if (at < 0 || !give(rest.slice(0, at))) return false;
      rest = rest.slice(at + run.text.length);
    }
  }
  return give(rest);
}

/** Changes as few of the pieces as possible: what is typed between two goes into the first. */
function replace(pieces: readonly Piece[], text: string, texts: NewTexts): void {
  const codes = (value: string) =>
    Array.from({ length: value.length }, (_, i) => value.charCodeAt(i));
  const old = pieces.map(({ run, start, end }) => run.text.slice(start, end)).join("");
  const changed = changedPart(codes(old), codes(text));
  let typed = text.slice(changed.start, text.length - (old.length - changed.end));
  let from = 0;
  for (const { run, start, end } of pieces) {
    const to = from + end - start;
    const place = (offset: number) => start + Math.min(Math.max(offset, from), to) - from;
    const takes = from <= changed.start && changed.start <= to;
    const next =
      run.text.slice(0, place(changed.start)) +
      (takes ? typed : "") +
      run.text.slice(place(changed.end));
    if (takes) typed = "";
    if (next !== run.text) texts.set(run, next);
    from = to;
  }
}
