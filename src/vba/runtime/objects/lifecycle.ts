// When an instance has lost its last reference, its Class_Terminate runs, as if references
// were counted: right after the instruction that let it go, holders before what they hold,
// and never for instances that only hold each other. Who still holds what is found by
// walking from the variables and the running code. Only projects that have a
// Class_Terminate pay for it.

import type { VbaOfficeObject } from "../../host";
import type { VbaScope } from "../binding";
import type { Blocks, ControlState } from "../control/control-state";
import { invoke } from "../evaluate/invoke";
import { procedureNamed } from "../evaluate/meaning";
import { moduleFrame } from "../frame";
import type { Evaluated } from "../references";
import { type SessionState, tick, type VbaFrame, type VbaModule } from "../session-state";
import { VbaFatal, vbaLimitError } from "../values/failures";
import { isHolder, isVbaCollection, isVbaInstance } from "../values/vba-value";
import { VbaArray } from "./vba-array";
import type { VbaCollection } from "./vba-collection";
import { instanceTarget, type VbaInstance } from "./vba-instance";

const mostVisits = 200_000; // in one walk
const chargedEvery = 128; // visits

type Held = Exclude<Evaluated, undefined | boolean | string | number>;

export class VbaLifecycle {
  /** In the order in which they were created. */
  private readonly tracked = new Set<VbaInstance>();
  private readonly terminated = new WeakSet<VbaInstance>();
  private isCollecting = false;
  /** The instances in each Collection that somebody held when the last collection ended. */
  private members = new Map<VbaCollection, VbaInstance[]>();

  constructor(private readonly session: () => SessionState) {}

  track(instance: VbaInstance): void {
    this.tracked.add(instance);
  }

  reset(): void {
    this.tracked.clear();
    this.members.clear();
  }

  /** Every object that the session's variables and running code hold, and these hold in turn. */
  reachable(extra: readonly Evaluated[] = []): Set<Held> {
    const walk = new Walk(this.session());
    const found = roots(this.session());
    addHolders(extra, found);
    walk.from(found);
    return walk.seen;
  }

  /** Terminates what nobody holds any more, apart from these values. */
  collect(kept: readonly Evaluated[] = []): void {
    if (this.isCollecting) return;
    if (this.tracked.size === 0) return this.members.clear();
    this.isCollecting = true;
    try {
      while (this.terminateNext(kept));
    } finally {
      this.isCollecting = false;
    }
  }

  /** One at a time, since Class_Terminate may change who holds what. */
  private terminateNext(kept: readonly Evaluated[]): boolean {
    const session = this.session();
    tick(session);
    const reachable = this.reachable(kept);
    const target = this.nextToGo(reachable);
    if (!target) {
      this.members = this.membersOf(reachable);
      return false;
    }
    if (!this.terminated.has(target)) {
      this.terminated.add(target);
      terminate(session, target);
    }
    if (!this.reachable(kept).has(target)) this.tracked.delete(target);
    return true;
  }

  private nextToGo(reachable: ReadonlySet<Held>): VbaInstance | undefined {
    const isLost = (instance: VbaInstance) =>
      this.tracked.has(instance) && !reachable.has(instance);
    const referenced = this.referenced();
    const candidates = [...this.releaseOrder(reachable), ...this.tracked];
    return candidates.find((instance) => isLost(instance) && !referenced.has(instance));
  }

  /** The instances that some tracked instance holds, directly or through other values. */
  private referenced(): Set<VbaInstance> {
    const referenced = new Set<VbaInstance>();
    const walk = new Walk(this.session(), (value) => {
      if (!isVbaInstance(value) || !this.tracked.has(value)) return false;
      referenced.add(value);
      return true;
    });
    for (const owner of this.tracked) {
      walk.seen.clear();
      const held: Held[] = [];
      addChildren(owner, held);
      walk.from(held);
    }
    return referenced;
  }

  /** What was in Collections that are lost goes in the order of their items. */
  private releaseOrder(reachable: ReadonlySet<Held>): VbaInstance[] {
    const lost = [...this.members].filter(([collection]) => !reachable.has(collection));
    const instances = lost.flatMap(([, members]) => members);
    instances.forEach((_, at) => at % chargedEvery === 0 && tick(this.session()));
    return instances.filter((instance, at) => instances.lastIndexOf(instance) === at);
  }

  private membersOf(reachable: ReadonlySet<Held>): Map<VbaCollection, VbaInstance[]> {
    const members = new Map<VbaCollection, VbaInstance[]>();
    for (const value of reachable) {
      if (!isVbaCollection(value)) continue;
      const items = value.items().map(instanceTarget);
      items.forEach((_, at) => at % chargedEvery === 0 && tick(this.session()));
      const instances = items.filter(isVbaInstance).filter((one) => this.tracked.has(one));
      if (instances.length > 0) members.set(value, instances);
    }
    return members;
  }
}

/** No On Error sees it fail. */
function terminate(session: SessionState, { module }: VbaInstance): void {
  const terminator = procedureNamed(session, module, "class_terminate");
  if (!terminator) return;
  session.classTerminators++;
  try {
    invoke(session, terminator, [], moduleFrame(module));
  } catch (error) {
    const isLimit = error instanceof VbaFatal && error.code === "VBA_LIMIT";
    const message = error instanceof Error ? error.message : String(error);
    throw new VbaFatal(
      `Class_Terminate failed: ${message}`,
      isLimit ? "VBA_LIMIT" : "VBA_TERMINATE",
    );
  }
}

// --- Who holds what -------------------------------------------------------------
// All of this runs after every instruction. So whatever holds nothing is passed over at
// once, and lists are filled without steps in between.

/** Goes through values, the last one found first, and visits each once. */
class Walk {
  readonly seen = new Set<Held>();
  private visits = 0;

  constructor(
    private readonly session: SessionState,
    /** Whether the walk stops at a value. */
    private readonly stopsAt: (value: Held) => boolean = () => false,
  ) {}

  /** Uses the list up. */
  from(waiting: Held[]): void {
    while (waiting.length > 0) {
      const value = instanceTarget(waiting.pop()!);
      if (this.stopsAt(value)) continue;
      const known = this.seen.size;
      if (this.seen.add(value).size === known) continue;
      if (++this.visits > mostVisits)
        throw vbaLimitError("VBA object graph limit reached; no changes were applied.");
      if (this.visits % chargedEvery === 0) tick(this.session);
      addChildren(value, waiting);
    }
  }
}

/** Numbers, dates, Null and error values hold nothing, so how they are kept costs nothing. */
const isHeld = isHolder as (value: Evaluated) => value is Held;

function addHolders(values: Iterable<Evaluated>, found: Held[]): void {
  for (const value of values) if (isHeld(value)) found.push(value);
}

function addChildren(value: Held, found: Held[]): void {
  switch (value.tag) {
    case "instance":
      return addVariables(value.module, found);
    case "array":
    case "dictionary":
      return addHolders(value.held(), found);
    case "record":
      return addHolders(value.values.values(), found);
    case "collection":
      return addHolders(value.items(), found);
    case "office":
      return addHolders(officeParts(value), found);
    case "reference":
      if (value.kind === "procedure") addHolders([value.module.instance], found);
      if (value.kind === "collectionMethod") found.push(value.collection);
      if (value.kind === "dictionaryMethod") found.push(value.dictionary);
  }
}

/** Some Office objects are about another one. */
function officeParts(object: VbaOfficeObject): Evaluated[] {
  const { target, range } = object as { target?: Evaluated; range?: Evaluated };
  return [target, range];
}

function addVariables({ scope, statics }: VbaModule, found: Held[]): void {
  addValues(scope, found);
  for (const one of statics.values()) addValues(one, found);
}

function addValues({ cells }: VbaScope, found: Held[]): void {
  for (const cell of cells) {
    const value = cell?.peek();
    if (isHeld(value)) found.push(value);
  }
}

function roots(session: SessionState): Held[] {
  const found: Held[] = [...session.constructing];
  for (const module of session.modules.values())
    if (module.definition.type !== "class") addVariables(module, found);
  for (const frame of session.activeFrames) addFrame(frame, found);
  return found;
}

function addFrame({ module, locals, transients, control }: VbaFrame, found: Held[]): void {
  if (module.instance) found.push(module.instance);
  addValues(locals, found);
  addHolders(transients, found);
  if (control) addControl(control, found);
}

/** What the blocks of a frame hold, and those that GoSub and Resume come back to. */
function addControl(control: ControlState, found: Held[]): void {
  const { resume, gosub } = control;
  for (const blocks of [control, ...gosub, ...(resume ? [resume, ...resume.gosub] : [])])
    addBlocks(blocks, found);
}

function addBlocks({ loops, withs, selects }: Blocks, found: Held[]): void {
  for (const state of loops.values())
    if (state.type === "collection") found.push(state.collection);
    else if (state.type === "list") {
      if (state.dictionary) found.push(state.dictionary);
      if (state.values instanceof VbaArray) found.push(state.values);
      else addHolders(state.values, found);
    }
  for (const { value } of withs.values()) if (isHeld(value)) found.push(value);
  for (const { value } of selects.values()) if (isHeld(value)) found.push(value);
}
