// The rounds of For and For Each.

import type { EachNode, ForNode } from "../../language/syntax-tree";
import { argumentBinding } from "../evaluate/argument-binding";
import { variable } from "../evaluate/find-cell";
import { bounded, defaultValue } from "../evaluate/kinds";
import { plain } from "../evaluate/scalar";
import { VbaArray } from "../objects/vba-array";
import { type SessionState, tick, type VbaFrame } from "../session-state";
import { numericNumber } from "../values/conversions";
import { isDate } from "../values/dates";
import { VbaError, vbaFailure } from "../values/failures";
import { dateNumber } from "../values/numbers";
import { isVbaArray, isVbaCollection, isVbaDictionary, type VbaValue } from "../values/vba-value";
import type {
  CollectionState,
  ControlState,
  CounterState,
  ListState,
  LoopState,
} from "./control-state";
import type { Running } from "./run-frame";

export function startCounter(session: SessionState, node: ForNode, frame: VbaFrame): CounterState {
  const counter = variable(session, frame, node.variable);
  const start = plain(session, node.start, frame);
  const first = numericNumber(start);
  const end = numericNumber(plain(session, node.end, frame));
  const step = numericNumber(plain(session, node.step, frame));
  if (step === 0) throw new VbaError(5, "For Step cannot be zero.");
  const state: CounterState = {
    type: "counter",
    variable: counter,
    end,
    step,
    countsDates: isDate(start),
  };
  count(state, first);
  return state;
}

function count({ variable: counter, countsDates }: CounterState, value: number): void {
  counter.set(countsDates ? dateNumber(value) : bounded(value));
}

export function startEach(
  session: SessionState,
  { frame, locks }: Running,
  node: EachNode,
): LoopState {
  const source = argumentBinding(session, node.source, frame);
  const value = source.get();
  const item = variable(session, frame, node.variable);
  if (isVbaCollection(value))
    return {
      type: "collection",
      variable: item,
      collection: value,
      entry: value.enumerationStart(),
      hadObjects: value.holdsObjects(),
      version: value.version,
    };
  const list = { type: "list", variable: item, version: 0, index: 0 } as const;
  if (isVbaDictionary(value))
    return { ...list, values: value.keys(), dictionary: value, version: value.version };
  if (!isVbaArray(value)) return { ...list, values: session.host.enumerate(value) };
  if (!value.bounds) throw new VbaError(9);
  const around = (source.arrayLocks ?? []).filter((array) => array !== value);
  return { ...list, values: value, token: locks.hold([...around, value]) };
}

/** Whether there is another round. Its item is in the variable by then. */
export function checkLoop(session: SessionState, { loops }: ControlState, id: number): boolean {
  const state = loops.get(id);
  if (!state) throw new VbaError(92);
  switch (state.type) {
    case "counter": {
      const value = numericNumber(state.variable.get());
      return state.step > 0 ? value <= state.end : value >= state.end;
    }
    case "list":
      return checkList(session, state);
    case "collection":
      return checkCollection(session, state);
  }
}

function checkList(session: SessionState, state: ListState): boolean {
  const { values, index, variable: item, dictionary } = state;
  if (dictionary && dictionary.version !== state.version)
    throw vbaFailure("Collection mutation during For Each is not implemented yet.");
  if (index >= values.length) return finish(session, item);
  item.set(values instanceof VbaArray ? values.valueAt(index) : values[index]);
  return true;
}

function checkCollection(session: SessionState, state: CollectionState): boolean {
  const { collection, variable: item } = state;
  if (collection.version !== state.version) {
    if (state.hadObjects || collection.holdsObjects())
      throw vbaFailure(
        "Collection mutation with object or array items during For Each is not implemented yet.",
      );
    state.version = collection.version;
  }
  const found = collection.enumerationNext(state.entry, () => tick(session));
  if (!found) return finish(session, item);
  state.entry = found.next;
  item.set(found.value);
  return true;
}

/** After the last round the variable holds what its kind begins with. */
function finish(
  session: SessionState,
  item: { kind?: string | undefined; set(value: VbaValue): void },
) {
  item.set(defaultValue(session, item.kind));
  return false;
}

export function nextRound({ loops }: ControlState, id: number): void {
  const state = loops.get(id);
  if (!state) throw new VbaError(92);
  if (state.type === "counter") count(state, numericNumber(state.variable.get()) + state.step);
  else if (state.type === "list") state.index++;
}
