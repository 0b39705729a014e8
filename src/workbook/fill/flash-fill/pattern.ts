// Learns from examples how a text is put together from the fields of its row, and puts
// together the texts of other rows in the same way. Of all patterns that give every
// example exactly, the cheapest is taken, and of equally cheap ones the first found.

import { type FlashFillAtom, piece, transform } from "./atoms";
import { type FlashFillBudget, flashFillBudget } from "./budget";
import { type Candidate, candidates } from "./candidates";

export type FlashFillExample = {
  fields: string[]; // of the source columns; those missing at the end are empty
  output: string;
};

type FlashFillOptions = { budget?: FlashFillBudget };

const mostExamples = 32;
const longestOutput = 2_048;
const longestField = 32_767;
const longestResult = 32_767;
const mostStates = 2_048;
const mostSegments = 48;

export function inferFlashFillPattern(
  examples: readonly FlashFillExample[],
  { budget = flashFillBudget() }: FlashFillOptions = {},
): FlashFillAtom[] {
  if (examples.length === 0) throw new Error("Enter at least one example in the output column.");
  if (examples.length > mostExamples)
    throw new Error("Use up to 32 distinct examples for Flash Fill.");
  if (
    examples.some(
      ({ fields, output }) =>
        output.length > longestOutput || fields.some((field) => field.length > longestField),
    )
  )
    throw new Error("Flash Fill examples exceed the local pattern size limit.");
  return cheapestPattern(
    examples.map(({ output }) => output),
    candidates(examples, budget),
    budget,
  );
}

/** May give the empty text. */
export function applyFlashFillPattern(
  pattern: readonly FlashFillAtom[],
  fields: readonly string[],
  { budget = flashFillBudget() }: FlashFillOptions = {},
): string {
  let result = "";
  for (const atom of pattern) {
    budget.step();
    const text =
      atom.kind === "literal"
        ? atom.value
        : transform(piece(fields[atom.column] ?? "", atom), atom.mode);
    budget.text(text.length);
    result += text;
    if (result.length > longestResult)
      throw new Error("A Flash Fill result exceeds 32,767 characters.");
  }
  return result;
}

// --- Search ---------------------------------------------------------------------

/** A pattern that gives the beginning of every output. */
type State = {
  positions: number[]; // how much of each output it gives
  key: string; // names the positions
  cost: number;
  segments: number;
  last?: FlashFillAtom;
  before?: State; // the pattern without its last atom
  isDynamic: boolean; // takes something from the fields
};

type Edge = { atom: FlashFillAtom; cost: number; texts: readonly string[] };

/**
 * Every atom carries the first output further. So patterns are taken up by how much of
 * it they give: all that can lead to a position are there when its turn comes.
 */
function cheapestPattern(
  outputs: readonly string[],
  pieces: readonly Candidate[],
  budget: FlashFillBudget,
): FlashFillAtom[] {
  const start: State = {
    positions: outputs.map(() => 0),
    key: outputs.map(() => 0).join(),
    cost: 0,
    segments: 0,
    isDynamic: false,
  };
  const lowestCosts = new Map([[start.key, 0]]);
  const waiting: State[][] = [[start]]; // by the position in the first output
  let taken = 0;

  for (let position = 0; position <= outputs[0].length; position++) {
    const states = (waiting[position] ?? []).sort((one, other) => one.cost - other.cost);
    for (const state of states) {
      if (lowestCosts.get(state.key)! < state.cost) continue;
      taken += 1;
      if (taken > mostStates) refuseSearch();
      if (outputs.every((output, at) => state.positions[at] === output.length))
        return finishedPattern(state, outputs.length);
      if (state.segments === mostSegments) continue;
      for (const edge of edges(state, outputs, pieces, budget)) {
        const next = extended(state, edge);
        const lowest = lowestCosts.get(next.key);
        if (lowest !== undefined && lowest <= next.cost) continue;
        if (lowestCosts.size > mostStates) refuseSearch();
        lowestCosts.set(next.key, next.cost);
        (waiting[next.positions[0]] ??= []).push(next);
      }
    }
    delete waiting[position];
  }
  throw new Error(
    "No consistent Flash Fill pattern matches the examples. Correct an example or select a simpler source range.",
  );
}

function refuseSearch(): never {
  throw new Error(
    "Flash Fill pattern search exceeds the local state limit. Add a clearer example.",
  );
}

/** The pieces that go on from a state, in their order, and then the next character if all outputs share it. */
function edges(
  { positions }: State,
  outputs: readonly string[],
  pieces: readonly Candidate[],
  budget: FlashFillBudget,
): Edge[] {
  const found: Edge[] = [];
  for (const candidate of pieces) {
    budget.step();
    if (standsAt(candidate.texts, outputs, positions)) found.push(candidate);
  }
  const character = outputs[0].codePointAt(positions[0]);
  if (
    character !== undefined &&
    outputs.every((output, at) => output.codePointAt(positions[at]) === character)
  ) {
    const value = String.fromCodePoint(character);
    const texts = outputs.map(() => value);
    found.push({ atom: { kind: "literal", value }, cost: 100 + value.length, texts });
  }
  return found;
}

function standsAt(
  texts: readonly string[],
  outputs: readonly string[],
  positions: readonly number[],
): boolean {
  for (let at = 0; at < texts.length; at++)
    if (!outputs[at].startsWith(texts[at], positions[at])) return false;
  return true;
}

function extended(state: State, { atom, cost, texts }: Edge): State {
  const positions = state.positions.map((position, at) => position + texts[at].length);
  return {
    positions,
    key: positions.join(),
    cost: state.cost + cost,
    segments: state.segments + 1,
    last: atom,
    before: state,
    isDynamic: state.isDynamic || atom.kind !== "literal",
  };
}

function finishedPattern(state: State, examples: number): FlashFillAtom[] {
  if (!state.isDynamic && examples === 1)
    throw new Error("The example does not identify a source pattern. Add another example.");
  const pattern: FlashFillAtom[] = [];
  for (let at: State | undefined = state; at?.last; at = at.before) {
    const next = pattern[0];
    if (at.last.kind === "literal" && next?.kind === "literal")
      pattern[0] = { kind: "literal", value: at.last.value + next.value };
    else pattern.unshift(at.last);
  }
  return pattern;
}
