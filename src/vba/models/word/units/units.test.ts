/*
 * Checks the division into units directly on strings, and then the members built on it through
 * small macros. The direct tests compare pieces of text, or compare ends found step by step with
 * those of a fresh division. The macro tests build a plain document, run a source text and compare
 * the one string that `outcome` gives, be it a message or a failure. Positions count the paragraph
 * mark behind each paragraph, so "Hello, world." has 14 places to pass.
 */
import { expect, test } from "vitest";
import { outcome } from "../../../testing/macro-outcome";
import { plainDocument } from "../testing/plain-document";
import { wordCharacterUnits } from "./characters";
import { Division } from "./division";
import { wordLexicalUnits } from "./words";

const noTick = () => {};

function parts(text: string, divide: typeof wordCharacterUnits): string[] {
  let start = 0;
  // `slice` reads the old `start` before its second argument sets the new one, so each piece
  // begins where the last one ended.
  return divide(text, noTick).map((end) => text.slice(start, (start = end)));
}

// A joiner between Latin letters is a character of its own, but stays inside an emoji or a
// Devanagari cluster. Flags and Korean syllables come apart.
test.each([
  ["e\u0301a", ["e\u0301", "a"]],
  ["🇩🇪", ["🇩", "🇪"]],
  ["👩‍👧x", ["👩‍👧", "x"]],
  ["a\u200db", ["a", "\u200d", "b"]],
  ["क्\u200dष", ["क्\u200dष"]],
  ["\u1112\u1161", ["\u1112", "\u1161"]],
])("characters of %s", (text, expected) => {
  // Each text is divided alone first, then behind enough letters to lay the end of a 256-unit
  // slice in or near it.
  expect(parts(text, wordCharacterUnits)).toEqual(expected);
  // The same in a text that is looked at in slices, wherever they end.
  for (const before of [250, 251, 252, 253, 254, 255])
    expect(parts("x".repeat(before) + text, wordCharacterUnits).slice(before)).toEqual(expected);
});

// Spaces belong to the word before them, while tabs, soft breaks and paragraph marks stand alone.
// A change of script ends a word as well.
test.each([
  ["Hello, world.\r", ["Hello", ", ", "world", ".", "\r"]],
  ["It's A4  3.5", ["It's ", "A4  ", "3", ".", "5"]],
  ["漢字かなカナ한글 ＡＢ", ["漢字", "かな", "カナ", "한글 ", "ＡＢ"]],
  ["  a\t\v☀️b😀", ["  ", "a", "\t", "\v", "☀️b😀"]],
])("words of %j", (text, expected) => {
  expect(parts(text, wordLexicalUnits)).toEqual(expected);
});

// One `Division` lives through all edits, so a wrong end that it kept from an earlier text would
// show up in a later comparison.
test("units found again after an edit are those of the whole text", () => {
  const division = new Division({
    divide: wordCharacterUnits,
    isSafe: (before, after) => before < "\x80" && after < "\x80",
  });
  let text = "abc 👩‍👧 def🇩🇪 xyz";
  // The first edit cuts an emoji out from in front of its joiner, and others put combining marks
  // behind existing letters. The last ones empty the text and then repeat one letter, where the
  // common start and the common end overlap.
  const edits = [
    [4, 6, ""],
    [0, 0, "e\u0301"],
    [3, 9, "🇩"],
    [2, 2, "\u0301"],
    [0, 99, ""],
    [0, 0, "aaaa"],
    [1, 2, "aa"],
  ] as const;
  for (const [start, end, inserted] of edits) {
    // Makes the division know the text before the edit. Otherwise the first round would divide
    // everything from nothing and test no update.
    division.endsOf(text, noTick);
    text = text.slice(0, start) + inserted + text.slice(end);
    // The spread turns the typed array into a plain one, since `toEqual` tells the two apart.
    expect([...division.endsOf(text, noTick)]).toEqual(wordCharacterUnits(text, noTick));
  }
});

/**
 * Shows the result and both ends together, as a member can return the right count and still place
 * the range wrongly.
 */
const show = '\nMsgBox n & " " & r.Start & "-" & r.End';

// A range with text uses up one unit by collapsing: from 8 to 10, two words back go first to 7,
// the start of "world", and then to 5. A "|" in the text separates paragraphs.
test.each([
  ["Hello, world.", "0, 0", "n = r.Move(wdWord, 1)", "1 5-5"],
  ["Hello, world.", "0, 0", "n = r.Move(wdWord, 2)", "2 7-7"],
  ["Hello, world.", "0, 5", "n = r.Move(wdCharacter, 1)", "1 5-5"],
  ["Hello, world.", "0, 5", "n = r.Move(wdWord, 0)", "0 0-5"],
  ["Hello, world.", "0, 0", "n = r.Move(wdCharacter, -1)", "0 0-0"],
  ["Hello, world.", "8, 10", "n = r.Move(wdWord, -2)", "-2 5-5"],
  ["One. Two.", "6, 6", "n = r.Move(wdSentence, -1)", "-1 5-5"],
  ["One. Two.", "0, 0", "n = r.Move(wdSentence, 9)", "2 9-9"],
  ["a|b", "0, 0", "n = r.MoveEnd(wdParagraph, 1)", "1 0-2"],
  ["a|b", "0, 0", "n = r.MoveEnd(wdParagraph, 5)", "2 0-4"],
  ["a|b", "0, 0", "n = r.Move(wdParagraph, 1)", "1 2-2"],
  ["a|b", "0, 0", "n = r.Move(wdParagraph, 2)", "2 3-3"],
  ["a|b", "0, 3", "n = r.MoveStart(Count:=1)", "1 1-3"],
  ["aaab", "0, 0", 'n = r.MoveWhile("a")', "3 3-3"],
  ["aaab", "0, 0", 'n = r.MoveWhile("a", 2)', "2 2-2"],
  ["aaab", "0, 0", 'n = r.MoveUntil("b")', "4 3-3"],
  ["aaab", "0, 0", 'n = r.MoveEndUntil("b")', "4 0-3"],
  ["aaab", "0, 0", 'n = r.MoveUntil("x")', "0 0-0"],
  ["aaab", "4, 4", 'n = r.MoveStartUntil("a", wdBackward)', "-2 3-4"],
  ["aaab", "0, 5", 'n = r.MoveWhile("x")', "-1 4-4"],
  ["e\u0301e\u0301x", "0, 0", 'n = r.MoveWhile("e")', "4 4-4"],
  ["one two three", "4, 7", "n = r.Delete", "1 4-4"],
  ["a b", "0, 3", "n = r.Delete(wdCharacter, -1)", "0 0-3"],
  ["a b", "0, 1", "n = r.Delete(Count:=0)", "1 0-0"],
  ["a b", "3, 3", "n = r.Delete", "0 3-3"],
  ["a b", "3, 3", "n = r.Delete(Count:=-2)", "-2 1-1"],
])("%s from %s: %s gives %s", (text, range, statement, expected) => {
  const source = `Set r = ActiveDocument.Range(${range})\n${statement}${show}`;
  expect(outcome(source, { model: plainDocument(...text.split("|")) })).toBe(expected);
});

// Looks at the text that is left rather than at the result, which shows where a space went along.
// The last case removes an emoji of two UTF-16 units as one character.
test.each([
  ["one two three", "4, 7", "one three\r"], // with the space behind the word
  ["so it is!", "6, 8", "so it!\r"], // or in front of it
  ["one two", "1, 2", "oe two\r"],
  ["😀é.", "0, 0", "é.\r"],
])("%s without %s", (text, range, expected) => {
  const source = `ActiveDocument.Range(${range}).Delete\nMsgBox ActiveDocument.Content`;
  expect(outcome(source, { model: plainDocument(text) })).toBe(expected);
});

// The parent of `Characters` on a range is that range, so its start is 1 for the second character.
// `EndKey` stops at 13, before the paragraph mark.
test.each([
  ["Doc.Range(0, 0).Words.Count", "1"],
  ["Doc.Range(1, 2).Words(1)", "Hello"],
  ["Doc.Words.Last.Text = vbCr", "True"],
  ["Doc.Words(6)", "5941: The requested member of the collection does not exist."],
  ["Doc.Words.Foo", "ends: Word Words.foo is not implemented yet."],
  ["Doc.Characters(2).Characters.Parent.Start", "1"],
  ["Doc.Sentences.Count", "1"],
  [
    "Selection.HomeKey & Selection.Start",
    "ends: Word HomeKey/EndKey units other than wdStory are not implemented yet.",
  ],
  ["Selection.EndKey(wdStory) & Selection.Text", "13\r"],
])("%s is %s", (expression, expected) => {
  const source = `Set Doc = ActiveDocument\nMsgBox ${expression}`;
  expect(outcome(source, { model: plainDocument("Hello, world.") })).toBe(expected);
});

// The marks of empty paragraphs join the sentence before them, so the first case has two sentences
// and not three. The refused texts each meet a different one of the three reasons.
test.each([
  [["It is 3.5 m. ", "", "Yes"], "It is 3.5 m. \r\r|Yes\r|"],
  [["Really?! Yes.\nNo"], "Really?! |Yes.\v|No\r|"],
  [
    ['He said "no"'],
    "ends: Quoted, parenthesized and CJK-punctuated Word sentence movement is not implemented yet. No changes were applied.",
  ],
  [
    ["www.example"],
    "ends: Word sentence movement without whitespace after punctuation is not implemented yet. No changes were applied.",
  ],
  [
    ["a\n\nb"],
    "ends: Word sentence movement across repeated tab or soft-break controls is not implemented yet. No changes were applied.",
  ],
])("sentences of %j", (texts, expected) => {
  const source = 'For Each s In ActiveDocument.Sentences\nt = t & s & "|"\nNext\nMsgBox t';
  expect(outcome(source, { model: plainDocument(...texts) })).toBe(expected);
});

// The range 0 to 3 touches only "one ", so it is answered although Thai follows. `Count` on the
// document covers all words and fails.
test("Thai words are refused where they stand", () => {
  const model = plainDocument("one ไทย");
  expect(outcome("MsgBox ActiveDocument.Range(0, 3).Words(1)", { model })).toBe("one ");
  expect(outcome("MsgBox ActiveDocument.Words.Count", { model })).toBe(
    "ends: Thai Word lexical segmentation is not implemented yet.",
  );
});
