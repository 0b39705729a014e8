// Variables and constants: their cells, and how declarations make them.

import type { Bound, DeclaredItem, GlobalDeclaration } from "../../language/syntax-tree";
import { type VbaBinding, VbaScope } from "../binding";
import { moduleFrame } from "../frame";
import {
  assertVbaValueUnlocked,
  bindVbaArrayInstantiation,
  cloneVbaValue,
  VbaArray,
  type VbaBounds,
} from "../objects/vba-array";
import { newInstance } from "../objects/vba-instance";
import type { SessionState, VbaFrame, VbaModule } from "../session-state";
import { numericNumber } from "../values/conversions";
import { VbaError, vbaCompileError, vbaFailure } from "../values/failures";
import { roundEven } from "../values/ratios";
import { isVbaArray, isVbaNothing, isVbaRecord, type VbaValue } from "../values/vba-value";
import { classNamed, defaultValue, isDictionaryKind, isVariantKind, kindValue } from "./kinds";
import { plain } from "./scalar";

/** A variable, or a parameter that has its own value. */
class Variable implements VbaBinding {
  readonly storage = true;
  missing = false;

  constructor(
    private readonly session: SessionState,
    readonly kind: string | undefined,
    private content: VbaValue,
    /** Where As New makes an instance whenever there is none. */
    private readonly creator?: VbaFrame,
  ) {}

  peek(): VbaValue {
    return this.content;
  }

  get(): VbaValue {
    if (this.missing) throw new VbaError(448, "Optional argument was not supplied.");
    if (this.creator && isVbaNothing(this.content))
      this.content = newInstance(this.session, this.kind!, this.creator);
    return this.content;
  }

  set(value: VbaValue): void {
    const next = kindValue(this.session, value, this.kind);
    if (isVbaRecord(this.content) && isVbaRecord(next)) this.content.replace(next);
    else {
      assertVbaValueUnlocked(this.content);
      this.content = next;
    }
    this.missing = false;
  }
}

/** A Const. One of a module is worked out when somebody first reads it. */
class Constant implements VbaBinding {
  readonly storage = true;
  readonly constant = true;
  private content: VbaValue;
  private state: "waiting" | "working" | "known" = "waiting";

  constructor(
    readonly kind: string | undefined,
    private readonly name: string,
    private readonly value: () => VbaValue,
  ) {}

  peek(): VbaValue {
    return this.content;
  }

  get(): VbaValue {
    if (this.state === "known") return this.content;
    if (this.state === "working") throw vbaCompileError(`Circular VBA constant ${this.name}`);
    this.state = "working";
    try {
      this.content = this.value();
      this.state = "known";
    } finally {
      if (this.state === "working") this.state = "waiting";
    }
    return this.content;
  }

  set(): never {
    throw vbaCompileError("A VBA constant cannot be changed.");
  }
}

/** A variable declared as an array. There is none before somebody reads it. */
class ArrayVariable implements VbaBinding {
  readonly isArray = true;
  readonly fixed: boolean;
  private content: VbaArray | undefined;

  constructor(
    private readonly session: SessionState,
    private readonly item: DeclaredItem,
    private readonly frame: VbaFrame,
  ) {
    this.fixed = (item.bounds ?? []).length > 0;
  }

  get kind(): string | undefined {
    return this.item.kind;
  }

  peek(): VbaValue {
    return this.content;
  }

  get(): VbaArray {
    const { session, frame, kind } = this;
    this.content ??= new VbaArray(
      this.fixed ? arrayBounds(session, this.item.bounds!, frame) : undefined,
      kind,
      elementConversion(session, kind),
    );
    if (this.item.autoNew)
      bindVbaArrayInstantiation(this.content, () => newInstance(session, kind!, frame));
    return this.content;
  }

  set(value: VbaValue): void {
    if (!isVbaArray(value) || !sameKind(value.kind, this.kind)) throw new VbaError(13);
    assertVbaValueUnlocked(this.content);
    this.content = cloneVbaValue(value) as VbaArray;
  }
}

/** Whether arrays of these kinds can be assigned to each other. */
export function sameKind(one: string | undefined, other: string | undefined): boolean {
  return one === other || (isVariantKind(one) && isVariantKind(other));
}

/** What an array of that kind makes of each value it stores. */
export function elementConversion(session: SessionState, kind: string | undefined) {
  return (value: VbaValue) =>
    kindValue(session, value === undefined ? defaultValue(session, kind) : value, kind);
}

/** A lower bound that isn't written is the module's Option Base. */
export function arrayBounds(
  session: SessionState,
  bounds: readonly Bound[],
  frame: VbaFrame,
): VbaBounds[] {
  const whole = (node: Bound["upper"]) => roundEven(numericNumber(plain(session, node, frame)));
  return bounds.map(({ lower, upper }) => {
    const least = lower ? whole(lower) : frame.module.definition.optionBase;
    const most = whole(upper);
    if (most < least) throw new VbaError(9);
    return [least, most];
  });
}

// --- Declaring ------------------------------------------------------------------

/** Enters a cell; a name can be declared once. */
export function declareCell<Cell extends VbaBinding>(
  scope: VbaScope,
  name: string,
  cell: Cell,
): Cell {
  if (scope.get(name)) throw vbaFailure("Duplicate VBA declaration ", name);
  scope.set(name, cell);
  return cell;
}

/** A variable that holds the value, or what its kind begins with. */
export function declareVariable(
  session: SessionState,
  scope: VbaScope,
  { name, kind }: Pick<DeclaredItem, "name" | "kind">,
  value?: VbaValue,
): Variable {
  const first = value === undefined ? defaultValue(session, kind) : value;
  return declareCell(scope, name, new Variable(session, kind, kindValue(session, first, kind)));
}

/** A variable or an array as Dim, Static, Private or Public declares it. */
export function declareItem(
  session: SessionState,
  item: DeclaredItem,
  frame: VbaFrame,
): VbaBinding {
  if (item.bounds)
    return declareCell(frame.locals, item.name, new ArrayVariable(session, item, frame));
  if (!item.autoNew) return declareVariable(session, frame.locals, item);
  const { kind = "" } = item;
  if (!classNamed(session, kind) && kind !== "collection" && !isDictionaryKind(kind))
    throw vbaFailure("As New requires a declared class, Collection or Dictionary.");
  const nothing = defaultValue(session, kind);
  return declareCell(frame.locals, item.name, new Variable(session, kind, nothing, frame));
}

/** Binds a Const of a procedure, whose value is worked out now. */
export function declareConstant(session: SessionState, item: DeclaredItem, frame: VbaFrame): void {
  declareCell(frame.locals, item.name, constantCell(session, item, frame)).get();
}

function constantCell(session: SessionState, item: DeclaredItem, frame: VbaFrame): Constant {
  return new Constant(item.kind, item.name, () => {
    const value = item.constantResolved
      ? item.resolvedConstantValue
      : plain(session, item.value!, frame);
    const stored = value === undefined ? defaultValue(session, item.kind) : value;
    return kindValue(session, stored, item.kind);
  });
}

/**
 * A cell that outlives the call: the Static variable of that name. The first call makes
 * it with `declare`, and later calls find it.
 */
export function persistentBinding(
  frame: VbaFrame,
  name: string,
  declare: () => VbaBinding,
): VbaBinding {
  const { statics } = frame.module;
  const procedure = frame.procedure!;
  let scope = statics.get(procedure);
  if (!scope) statics.set(procedure, (scope = new VbaScope(procedure.layout)));
  const kept = scope.get(name);
  if (kept) return declareCell(frame.locals, name, kept);
  const made = declare();
  scope.set(name, made);
  return made;
}

/** The variables of a module. Its constants are worked out in it, when first read. */
export function declareModule(session: SessionState, module: VbaModule, frame: VbaFrame): void {
  const declare = ({ constant, items }: GlobalDeclaration) => {
    for (const item of items)
      if (constant)
        declareCell(module.scope, item.name, constantCell(session, item, moduleFrame(module)));
      else declareItem(session, item, frame);
  };
  module.definition.globals.forEach(declare);
}
