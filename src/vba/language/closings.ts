// The words that end blocks of statements. Where one is missing, the fault is told at the line in which the
// block begins: nobody finds it at the word that comes instead.

import type { TokenReader } from "./token-reader";

const closings = {
  for: "Next",
  do: "Loop",
  while: "Wend",
  if: "End If",
  select: "End Select",
  with: "End With",
  sub: "End Sub",
  function: "End Function",
  property: "End Property",
};

export type Block = keyof typeof closings;

const openings: Record<Block, string> = {
  ...{ for: "For", do: "Do", while: "While", if: "If", select: "Select Case", with: "With" },
  ...{ sub: "Sub", function: "Function", property: "Property" },
};

/** Words between the parts of a block. */
const dividers: Readonly<Record<string, Block>> = { elseif: "if", else: "if", case: "select" };

/** Procedures stand in none, so the one before has no end. Variables may be called so, too. */
const beginsProcedure = new Set("sub function property public private friend".split(" "));

type Found = { word: string; block: Block | undefined };

/** The word here, if no statement of a block can begin with it. */
function closingHere(reader: TokenReader): Found | undefined {
  const { t, v } = reader.current;
  if (t === "eof") return { word: "", block: undefined };
  if (t !== "name") return undefined;
  const word = String(v);
  const divided = Object.hasOwn(dividers, word) ? dividers[word] : undefined;
  if (divided) return { word: `${word[0]!.toUpperCase()}${word.slice(1)}`, block: divided };
  const text = word === "end" ? `end ${String(reader.next.v)}` : word;
  for (const [block, closing] of Object.entries(closings))
    if (closing.toLowerCase() === text) return { word: closing, block: block as Block };
  const isProcedure = reader.startsLine && beginsProcedure.has(word) && reader.next.t === "name";
  return isProcedure ? { word, block: undefined } : undefined;
}

export function isAtClosing(reader: TokenReader): boolean {
  return closingHere(reader) !== undefined;
}

/** Reads what stands in a block, and the words that end it. */
export function within<Content>(reader: TokenReader, block: Block, read: () => Content): Content {
  const { line } = reader.current;
  reader.openBlocks.push(block);
  const content = read();
  const found = closingHere(reader) ?? reader.fail(`Unexpected ${reader.current.v}`);
  if (found.word !== closings[block]) {
    const { word, block: ended } = found;
    if (ended && !beginsProcedure.has(ended) && !reader.openBlocks.includes(ended))
      reader.fail(`This ${word} has no ${openings[ended]} before it`);
    reader.fail(`This ${openings[block]} has no ${closings[block]}`, line);
  }
  reader.openBlocks.pop();
  reader.position += closings[block].split(" ").length;
  return content;
}
