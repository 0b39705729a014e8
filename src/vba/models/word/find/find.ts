// Find and Replacement of a range. A hit becomes the range; a replacement changes text only
// inside it.

import { VbaError, vbaFailure } from "../../../runtime/values/failures";
import type { VbaValue } from "../../../runtime/values/vba-value";
import { type Member, members, ownerMembers } from "../../object-kinds";
import type { DocumentRun } from "../document-run";
import { replaceSpan, replaceText } from "../text/edit-text";
import { boundsOf, place, placedRange } from "../text/places";
import { refusalOf } from "../word-failures";
import { type TextRange, wordObject, type WordObject, type WordObjectKind } from "../word-object";
import { textOf } from "../word-values";
import { findWordLiteral, literalMatches } from "./find-literal";
import { type FindOption, findOptionNames, setOption, usualOptions } from "./find-options";

type Find = WordObject<"wordFind">;

/** A range keeps its Find, with all its options. So does the document's content in a variable. */
export function findOf(run: DocumentRun, range: TextRange): Find {
  const placed = placedRange(run, range);
  const fields = {
    range: placed,
    options: { ...usualOptions },
    found: false,
    selectionWrapped: false,
  };
  return (placed.find ??= wordObject("wordFind", fields));
}

export const findKind: WordObjectKind<"wordFind"> = {
  members: members<DocumentRun, Find>({
    ...ownerMembers,
    ...Object.fromEntries(
      findOptionNames.filter((name) => name !== "replacewith").map((name) => [name, option(name)]),
    ),
    found: { read: (_run, { found }) => found },
    replacement: { read: (_run, find) => wordObject("wordReplacement", { find }) },
    clearformatting: {
      call(_run, { options }) {
        options.format = false;
        return undefined;
      },
    },
    execute: {
      call: execute,
      takes: findOptionNames.map((name) => (name === "text" ? "findtext" : name)),
    },
  }),
  memberOf: ({ options }, name) =>
    name === "replacewith" && options.replacewith !== undefined ? option(name) : undefined,
  refusal: refusalOf("wordFind"),
};

export const replacementKind: WordObjectKind<"wordReplacement"> = {
  members: members<DocumentRun, WordObject<"wordReplacement">>({
    ...ownerMembers,
    text: {
      read: (_run, { find }) => find.options.replacewith ?? "",
      write(_run, { find }, value) {
        find.options.replacewith = textOf(value);
      },
    },
  }),
  refusal: refusalOf("wordReplacement"),
};

function option(name: FindOption): Member<DocumentRun, Find> {
  return {
    read: (_run, { options }) => options[name],
    write: (_run, find, value) => set(find, name, value),
  };
}

function set(find: Find, name: FindOption, value: VbaValue): void {
  setOption(find.options, name, value);
  if (name === "wrap") find.selectionWrapped = false;
}

function execute(run: DocumentRun, find: Find, args: readonly VbaValue[]): boolean {
  const { options } = find;
  // Whoever wants a replacement says so each time.
  options.replace = 0;
  for (const [at, name] of findOptionNames.entries())
    if (args[at] !== undefined) set(find, name, args[at]);
  assertSupported(find);
  find.found = options.replace === 0 ? findNext(run, find) : replaceHits(run, find);
  return find.found;
}

function assertSupported({ options }: Find): void {
  const { matchwildcards, matchsoundslike, matchallwordforms, format, wrap, replace } = options;
  if (matchwildcards || matchsoundslike || matchallwordforms || format)
    throw vbaFailure(
      "Word Find wildcard, linguistic and formatting matching are not implemented yet.",
    );
  if (wrap === 2) throw vbaFailure("Word Find prompting with wdFindAsk is not implemented yet.");
  if (wrap === 1 && replace !== 0)
    throw vbaFailure("Word Find wrapping for replacements is not implemented yet.");
  if (options.text === "") throw new VbaError(5, "Find text cannot be empty.");
}

function findNext(run: DocumentRun, find: Find): boolean {
  const { range, options, selectionWrapped } = find;
  const isSelection = range.kind === "wordSelection";
  const { text } = run.story;
  const found = findWordLiteral(text, range, options, { isSelection, selectionWrapped }, run.tick);
  find.selectionWrapped = found.selectionWrapped;
  if (found.hit) Object.assign(range, found.hit);
  return found.hit !== undefined;
}

function replaceHits(run: DocumentRun, { range, options }: Find): boolean {
  const { text } = run.story;
  const { start, end } = boundsOf(run, range);
  const { replacewith = "", forward } = options;
  const hits = [...literalMatches(text, options, { start, end }, run.tick)];
  const next = forward ? hits[0] : hits.at(-1);
  if (!next) return false;
  if (options.replace === 1) {
    place(run, range, next.start, next.end);
    replaceText(run, range, replacewith);
    return true;
  }
  for (const hit of hits.reverse()) replaceSpan(run, hit, replacewith);
  Object.assign(range, { start, end: end + run.story.text.length - text.length });
  return true;
}
