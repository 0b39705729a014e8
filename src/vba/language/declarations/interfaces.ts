// Implements: which procedure of a class answers which member of an interface.

import { compareNumeric } from "../../runtime/values/arithmetic";
import { isMacroFailure, vbaCompileError } from "../../runtime/values/failures";
import { isVbaNumeric } from "../../runtime/values/vba-value";
import type { DeclaredItem, VbaParameter, VbaParsedModule, VbaProcedure } from "../syntax-tree";
import type { ConstantEvaluator } from "./enums";

/**
 * For a public variable of the interface there is no declared procedure, so `contract` is one
 * built by fieldContract.
 */
type InterfaceMember<Procedure extends VbaProcedure = VbaProcedure> = {
  readonly contract: VbaProcedure;
  readonly implementation: Procedure;
};

/** By member name, colon, and "get", "let", "set" or "method". */
export type InterfaceMap<Procedure extends VbaProcedure = VbaProcedure> = Map<
  string,
  InterfaceMember<Procedure>
>;

/**
 * Replaces the procedure type of a module, so that callers with a richer procedure type get it
 * back in the maps.
 */
type ClassModule<Procedure extends VbaProcedure> = Omit<VbaParsedModule, "procedures"> & {
  readonly procedures: readonly Procedure[];
};

type Options = ConstantEvaluator & { readonly objectTypes: Iterable<string> };

/**
 * Their names contain an underscore, so members has to skip them before checkName would reject
 * them.
 */
const lifecycle = new Set(["class_initialize", "class_terminate"]);

/** The maps of each module, by the name of the interface. */
export function compileVbaInterfaces<Procedure extends VbaProcedure>(
  modules: readonly ClassModule<Procedure>[],
  { constant, objectTypes }: Options,
): Map<ClassModule<Procedure>, Map<string, InterfaceMap<Procedure>>> {
  // Keyed in lower case, the form in which `implements` names are looked up.
  const classes = new Map(
    modules.filter(({ type }) => type === "class").map((one) => [one.name.toLowerCase(), one]),
  );
  // Decides whether a public variable of an interface is assigned with Set or with Let. Every
  // class of the project counts as an object type.
  const objects = new Set([
    ...["object", "collection", "dictionary", "scripting.dictionary"],
    ...objectTypes,
    ...classes.keys(),
  ]);
  const compiler = new InterfaceCompiler(constant, objects);
  // Each module gets an entry, with an empty map when it implements nothing.
  return new Map(
    modules.map((module) => {
      const names = module.implements;
      if (new Set(names).size < names.length)
        throw vbaCompileError("Duplicate implemented interface.");
      const maps = names.map((name) => {
        const contract = contractOf(name, module, classes);
        return [name, compiler.members(module, name, contract)] as const;
      });
      return [module, new Map(maps)];
    }),
  );
}

/**
 * Finds the class that serves as the interface and rejects names that would make the
 * `interface_member` prefixes unclear.
 */
function contractOf<Procedure extends VbaProcedure>(
  name: string,
  module: ClassModule<Procedure>,
  classes: ReadonlyMap<string, ClassModule<Procedure>>,
): ClassModule<Procedure> {
  if (name === module.name.toLowerCase()) throw vbaCompileError("A class cannot implement itself.");
  const contract = classes.get(name);
  if (!contract)
    throw vbaCompileError(
      "Implements requires a project-defined class; external interfaces are not implemented.",
    );
  // With both `shape` and `shape_round` implemented, `shape_round_area` would start with either
  // prefix. `shape` and `shapes` do not collide, because the underscore is part of the comparison.
  // The longer name triggers the failure when its own turn comes.
  if (module.implements.some((other) => other !== name && `${name}_`.startsWith(`${other}_`)))
    throw vbaCompileError("Implemented interface prefixes must not overlap.");
  return contract;
}

/**
 * An omitted type means Variant, so `x` and `x As Variant` compare as equal.
 */
const kindOf = (kind: string | null | undefined) => kind ?? "variant";

class InterfaceCompiler {
  constructor(
    private readonly constant: ConstantEvaluator["constant"],
    private readonly objectTypes: ReadonlySet<string>,
  ) {}

  /**
   * Matches the public procedures of the interface first, then its public variables, and finally
   * makes sure that the class has no leftover procedure under the interface's prefix. The first
   * mismatch throws, so a returned map is complete.
   */
  members<Procedure extends VbaProcedure>(
    module: ClassModule<Procedure>,
    name: string,
    contract: ClassModule<Procedure>,
  ): InterfaceMap<Procedure> {
    const map: InterfaceMap<Procedure> = new Map();
    // The property kind is part of the search because Get, Let and Set procedures share one name.
    const implementation = (member: string, propertyKind: VbaProcedure["propertyKind"]) =>
      module.procedures.find(
        (one) => one.name === `${name}_${member}` && one.propertyKind === propertyKind,
      );
    for (const declared of contract.procedures) {
      if (declared.visibility !== "public" || lifecycle.has(declared.name)) continue;
      checkName(declared.name);
      const found = implementation(declared.name, declared.propertyKind);
      if (!found || !this.isEquivalent(declared, contract, found, module))
        throw missing(contract, declared.name);
      // A Property Get named `area` is stored as "area:get" and a Sub named `draw` as
      // "draw:method".
      const key = `${declared.name}:${declared.propertyKind ?? "method"}`;
      map.set(key, { contract: declared, implementation: found });
    }
    // A public variable of the interface class must be answered by property procedures. For `width
    // As Double`, the class needs both a Get and a Let named `shape_width` if the interface is
    // `shape`.
    for (const { constant, visibility, items } of contract.globals)
      if (!constant && visibility === "public")
        for (const item of items)
          for (const kind of this.fieldProperties(item)) {
            const found = implementation(item.name, kind);
            if (!found || !answersField(found, kind, kindOf(item.kind)))
              throw missing(contract, item.name, ` Property ${kind}`);
            const declared = fieldContract(item, kind, found);
            map.set(`${item.name}:${kind}`, { contract: declared, implementation: found });
          }
    const answers = new Set([...map.values()].map((member) => member.implementation));
    // Catches misspelt members, and also a Property Let for a member that the interface offers
    // only as Get.
    const extra = module.procedures.find(
      (one) => one.name.startsWith(`${name}_`) && !answers.has(one),
    );
    if (extra)
      throw vbaCompileError(
        `Implemented name has no corresponding interface member: ${extra.name}.`,
      );
    return map;
  }

  /**
   * Parameters are compared by position and their names do not matter. The lengths are compared
   * before the parameters, so the indexed access always finds one.
   */
  private isEquivalent(
    contract: VbaProcedure,
    contractModule: Omit<VbaParsedModule, "procedures">,
    found: VbaProcedure,
    module: Omit<VbaParsedModule, "procedures">,
  ): boolean {
    const isSame = (one: VbaParameter, other: VbaParameter) =>
      kindOf(one.kind) === kindOf(other.kind) &&
      one.array === other.array &&
      one.byValue === other.byValue &&
      one.optional === other.optional &&
      one.paramArray === other.paramArray &&
      this.isSameDefault(one, contractModule, other, module);
    return (
      contract.kind === found.kind &&
      kindOf(contract.returnKind) === kindOf(found.returnKind) &&
      contract.params.length === found.params.length &&
      contract.params.every((parameter, at) => isSame(parameter, found.params[at]!))
    );
  }

  /**
   * Each default is worked out in its own module, because the same constant name may stand for
   * different values in the two.
   */
  private isSameDefault(
    { fallback: one }: VbaParameter,
    module: Omit<VbaParsedModule, "procedures">,
    { fallback: other }: VbaParameter,
    otherModule: Omit<VbaParsedModule, "procedures">,
  ): boolean {
    // A default on one side only is a mismatch; none on either side is a match.
    if (!one || !other) return one === other;
    const [a, b] = [this.defaultValue(one, module), this.defaultValue(other, otherModule)];
    // Numbers are compared by value, whatever their numeric types. Anything else must be strictly
    // equal, so a number never matches a string.
    return isVbaNumeric(a) && isVbaNumeric(b) ? compareNumeric(a, b) === 0 : a === b;
  }

  private defaultValue(
    node: NonNullable<VbaParameter["fallback"]>,
    module: Omit<VbaParsedModule, "procedures">,
  ) {
    try {
      // The cast only restores the type. The evaluator compares modules by identity, so this must
      // be the object it collected, not a copy.
      return this.constant(node, module as VbaParsedModule);
    } catch (error) {
      // A default that cannot be evaluated becomes a compile error, since the two signatures could
      // not be compared; other errors pass unchanged.
      if (!isMacroFailure(error)) throw error;
      throw vbaCompileError("This interface optional default constant is not implemented yet.");
    }
  }

  /** The properties that stand for a public variable of the interface. */
  private fieldProperties({
    name,
    kind,
    bounds,
  }: DeclaredItem): readonly ("get" | "let" | "set")[] {
    checkName(name);
    // An array without fixed bounds has an empty list here, which is still truthy, so it is
    // refused too.
    if (bounds) throw vbaCompileError("Public array interface fields are not implemented yet.");
    // A Variant can hold a plain value or an object, so it needs both ways of assignment.
    if (kindOf(kind) === "variant") return ["get", "let", "set"];
    return this.objectTypes.has(kind!) ? ["get", "set"] : ["get", "let"];
  }
}

/**
 * The underscore separates interface and member in an implementation's name, so a member name may
 * not bring its own.
 */
function checkName(name: string): void {
  if (name.includes("_"))
    throw vbaCompileError("An interface public member name cannot contain an underscore.");
}

/** To be thrown. */
function missing({ name }: { name: string }, member: string, property = ""): Error {
  // `property` brings its own leading space, which gives texts such as "Shape.width Property get".
  return vbaCompileError(`Missing or incompatible implementation of ${name}.${member}${property}.`);
}

/**
 * A Get takes no parameters and returns the variable's type. A Let or Set takes exactly one plain
 * required parameter of that type; whether it is passed by value is not compared.
 */
function answersField(found: VbaProcedure, property: string, kind: string): boolean {
  if (property === "get") return found.params.length === 0 && kindOf(found.returnKind) === kind;
  const [value, ...others] = found.params;
  return (
    value !== undefined &&
    others.length === 0 &&
    kindOf(value.kind) === kind &&
    !value.optional &&
    !value.array &&
    !value.paramArray
  );
}

/**
 * Gives a public variable the form of a procedure, so that the map treats it like any other
 * member. Parameters, body and module are borrowed from the implementation, while the name is the
 * interface's own.
 */
function fieldContract(
  { name, kind }: DeclaredItem,
  propertyKind: "get" | "let" | "set",
  { params, module, body }: VbaProcedure,
): VbaProcedure {
  const isGet = propertyKind === "get";
  return {
    name,
    kind: isGet ? "function" : "sub",
    propertyKind,
    returnKind: isGet ? (kind ?? null) : null,
    params,
    body,
    module,
    visibility: "public",
    static: false,
    entry: false,
  };
}
