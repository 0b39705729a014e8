// Finds the arguments of a function call in formula text. Quoted text and table
// references are stepped over whole, whatever stands in them.

import { quotedEnd } from "../formula/formula-scanner";
import { deepFormula, refuse } from "../formula/refusal";
import { structuredReference } from "../formula/table-references";
import { failWith } from "../formula/values/worksheet-errors";

/** The position of the parenthesis that closes the call whose arguments start here. */
export function closingParenthesis(text: string, start: number): number | undefined {
  let depth = 1;
  for (let at = start; at < text.length; at++) {
    switch (text[at]) {
      case "(":
        depth++;
        break;
      case ")":
        if (--depth === 0) return at;
        break;
      case '"':
      case "'":
      case "[":
        at = (tokenEnd(text, at) ?? text.length) - 1;
    }
  }
  return undefined;
}

/** The trimmed texts between the commas. Fails with "#VALUE!" where something is left open. */
export function argumentTexts(text: string): string[] {
  if (text.trim() === "") return [];
  const found: string[] = [];
  let start = 0;
  let parentheses = 0;
  let brackets = 0;
  for (let at = 0; at < text.length; at++) {
    switch (text[at]) {
      case ",":
        if (parentheses > 0 || brackets > 0) break;
        found.push(text.slice(start, at).trim());
        start = at + 1;
        break;
      case "(":
        parentheses++;
        break;
      case ")":
        if (--parentheses < 0) failWith("#VALUE!");
        break;
      case "]":
        if (--brackets < 0) failWith("#VALUE!");
        break;
      case "[":
        if (structuredReference(text, at)) at = tokenEnd(text, at)! - 1;
        else brackets++;
        break;
      case '"':
      case "'":
        at = (tokenEnd(text, at) ?? failWith("#VALUE!")) - 1;
    }
  }
  if (parentheses > 0 || brackets > 0) failWith("#VALUE!");
  found.push(text.slice(start).trim());
  return found;
}

const deepestNesting = 128;

/** Refuses calls that no parser would read, before each level is read for itself. */
export function checkNesting(text: string): void {
  if (text.length <= deepestNesting * 2) return;
  const opened: boolean[] = []; // whether each parenthesis that is open belongs to a call
  let calls = 0;
  let before = ""; // the last character that is no space
  for (let at = 0; at < text.length; at++) {
    const character = text[at]!;
    switch (character) {
      case "(": {
        const isCall = /[\p{L}\p{N}_.]/u.test(before);
        opened.push(isCall);
        if (isCall && ++calls > deepestNesting) refuse(deepFormula);
        break;
      }
      case ")":
        if (opened.pop()) calls--;
        break;
      case '"':
      case "'":
      case "[":
        at = (tokenEnd(text, at) ?? text.length) - 1;
    }
    if (character !== " ") before = character;
  }
}

/** The end of the quoted text or table reference that starts here; a lone bracket is a character. */
function tokenEnd(text: string, at: number): number | undefined {
  if (text[at] !== "[") return quotedEnd(text, at);
  return at + (structuredReference(text, at)?.length ?? 1);
}
