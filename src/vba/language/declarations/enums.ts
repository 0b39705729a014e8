// Enums and constants: their names are checked, their values worked out, and every
// declared type that names an Enum becomes Long.

import { numericBinary, type NumericOperator, numericUnary } from "../../runtime/values/arithmetic";
import { coerceNumeric, numericLiteral, numericNumber } from "../../runtime/values/conversions";
import { isMacroFailure, VbaError, vbaFailure } from "../../runtime/values/failures";
import { text } from "../../runtime/values/text";
import { isVbaNothing, isVbaNull, type VbaValue } from "../../runtime/values/vba-value";
import { vbaFunctionModule } from "../../runtime/library/function-modules";
import type {
  DeclaredItem,
  Expression,
  MemberNode,
  VbaEnumDeclaration,
  VbaEnumMember,
  VbaParsedModule,
} from "../syntax-tree";
import {
  officeConstantModule,
  officeConstantName,
  officeEnumLibrary,
  officeEnumMember,
  officeEnumType,
} from "./constants";
import { rewriteKinds } from "./declared-kinds";
import { projectRecordType } from "./record-types";

/**
 * The count runs on for the life of the compiler, so expressions worked out later through the
 * returned evaluator draw on the same allowance as the Enum members.
 */
const mostSteps = 100_000; // of a project
/**
 * A level is spent on each subexpression and on each step from a name to the constant behind it.
 */
const deepestNesting = 64;

/**
 * An Enum type may not take one of these names, while a member may: collect compares just the type
 * name with this set.
 */
const reserved = new Set(
  (
    "byte boolean integer long longlong single double currency date string object variant " +
    "collection range worksheet workbook application document selection font comment comments " +
    "words characters"
  ).split(" "),
);

type Visible = { readonly module: VbaParsedModule; readonly visibility: string };
type EnumEntry = Visible & { readonly enumeration: VbaEnumDeclaration };

/**
 * Either `member` or `item` is set: collect fills the first for an Enum member and the second for
 * a Const, and valueOf picks the conversion by it. The entry is also the cache of its own result.
 */
type ConstantEntry = Visible & {
  readonly name: string;
  readonly node: Expression;
  readonly enumeration?: VbaEnumDeclaration;
  readonly member?: VbaEnumMember;
  readonly item?: DeclaredItem;
  /**
   * Absent until work starts and again after a failure; "working" marks an entry whose expression
   * is still on the call stack, which is how a cycle is noticed.
   */
  state?: "working" | "known";
  /**
   * Meaningful once the state is "known"; test the state, not this field.
   */
  value?: VbaValue;
};

/** Works out constant expressions, each as seen from its module. */
export type ConstantEvaluator = {
  constant(node: Expression, module: VbaParsedModule): VbaValue;
};

/**
 * Changes the given modules in place: member values, Const values and declared kinds are written
 * into their nodes. The returned evaluator keeps the compiler alive, so it reuses the values
 * already found.
 */
export function compileVbaEnums(
  modules: readonly VbaParsedModule[],
  builtins: ReadonlyMap<string, VbaValue>,
): ConstantEvaluator {
  const compiler = new EnumCompiler(modules, builtins);
  compiler.complete();
  // Starts at depth 1, as valueOf does for a top-level constant.
  return { constant: (node, module) => compiler.evaluate(node, module, 1) };
}

function add<Entry>(entries: Map<string, Entry[]>, name: string, entry: Entry): void {
  const group = entries.get(name);
  if (group) group.push(entry);
  else entries.set(name, [entry]);
}

/**
 * Names are gathered from every module before anything is evaluated, so a constant may refer to
 * one declared further down or in a later module. Both tables hold groups, because the same name
 * may occur in several modules.
 */
class EnumCompiler {
  private readonly enums = new Map<string, EnumEntry[]>();
  private readonly constants = new Map<string, ConstantEntry[]>();
  private readonly modulesByName: ReadonlyMap<string, VbaParsedModule>;
  private steps = 0;

  constructor(
    private readonly modules: readonly VbaParsedModule[],
    private readonly builtins: ReadonlyMap<string, VbaValue>,
  ) {
    this.modulesByName = new Map(modules.map((module) => [module.name.toLowerCase(), module]));
    for (const module of modules) this.collect(module);
    // Two public Enums of one name fail here even when nothing uses them. Private ones may share a
    // name across modules.
    for (const [name, entries] of this.enums)
      if (entries.filter(({ visibility }) => visibility === "public").length > 1)
        throw vbaFailure("Duplicate public VBA Enum ", name);
  }

  private collect(module: VbaParsedModule): void {
    // Starts with the module's variables, constants and procedures and grows with each Enum and
    // member, so two Enums of one module cannot share a member name. The name references built by
    // following rely on that.
    const names = new Set(declaredNames(module));
    for (const enumeration of module.enums) {
      const { name, visibility, members } = enumeration;
      if (names.has(name) || reserved.has(name) || this.modulesByName.has(name))
        throw vbaFailure("Duplicate or reserved VBA Enum type ", name);
      names.add(name);
      add(this.enums, name, { module, visibility, enumeration });
      members.forEach((member, at) => {
        if (names.has(member.name)) throw vbaFailure("Duplicate VBA declaration ", member.name);
        names.add(member.name);
        // A member without a value gets an expression instead of a number, since the one before it
        // may not be worked out yet. With `A = 5, B, C`, B becomes `A + 1`, which is 6, and C
        // becomes `B + 1`, which is 7.
        const node = member.value ?? following(members[at - 1]);
        const entry = { module, visibility, name: member.name, node, enumeration, member };
        add(this.constants, member.name, entry);
      });
    }
    // Variables are left out, so a constant expression that names one does not find it here.
    for (const { constant, items, visibility } of module.globals)
      if (constant)
        for (const item of items)
          add(this.constants, item.name, {
            module,
            visibility,
            name: item.name,
            node: item.value!,
            item,
          });
  }

  /** Enum members must have a value; a Const that has none yet gets it when it is read. */
  complete(): void {
    const entries = [...this.constants.values()].flat();
    // A failure here is not caught, so one member that cannot be worked out stops the compilation.
    // A Const that a member refers to is evaluated on the way.
    for (const entry of entries)
      if (entry.member) entry.member.resolvedValue = coerceNumeric("long", this.valueOf(entry, 0));
    // By now a Const that some member needed is already known and comes from its entry.
    for (const entry of entries) if (entry.item) this.resolveConstant(entry, entry.item);
    for (const module of this.modules)
      rewriteKinds(module, (kind) => this.storageKind(kind, module));
  }

  private resolveConstant(entry: ConstantEntry, item: DeclaredItem): void {
    try {
      item.resolvedConstantValue = this.valueOf(entry, 0);
      // Set after valueOf has returned, so a failure leaves both fields of the item untouched.
      item.constantResolved = true;
    } catch (error) {
      // Only macro failures are put off; any other error is passed on.
      if (!isMacroFailure(error)) throw error;
    }
  }

  /** The module's own names come first, then what others show. */
  private visible<Entry extends Visible>(
    entries: ReadonlyMap<string, readonly Entry[]>,
    name: string,
    module: VbaParsedModule,
  ): Entry | undefined {
    const all = entries.get(name) ?? [];
    // Modules are compared by identity, so callers must pass the same module object that was
    // collected.
    const own = all.filter((entry) => entry.module === module);
    // An own entry hides public ones of the same name instead of clashing with them, whatever its
    // own visibility.
    const found = own.length > 0 ? own : all.filter(({ visibility }) => visibility === "public");
    // Constants that clash between modules are reported when the name is used, not when it is
    // collected.
    if (found.length > 1) throw vbaFailure("Ambiguous VBA enumeration constant or type ", name);
    return found[0];
  }

  // --- Values -------------------------------------------------------------------

  private valueOf(entry: ConstantEntry, depth: number): VbaValue {
    if (entry.state === "known") return entry.value;
    // With `A = B + 1` and `B = A`, working out A starts B, which asks for A again and ends here.
    if (entry.state === "working") throw vbaFailure("Circular VBA enumeration constant");
    entry.state = "working";
    try {
      // The expression is read from the module that declares it, not the one that uses it, so a
      // public constant may be built on a private one of its own module.
      const value = this.evaluate(entry.node, entry.module, depth + 1);
      // A member is always a Long, while a Const follows its own declared type.
      entry.value = entry.member
        ? coerceNumeric("long", value)
        : this.asDeclared(value, entry.item!.kind, entry.module);
      entry.state = "known";
      return entry.value;
    } finally {
      // Still "working" means the evaluation threw. Without this reset, the next attempt would be
      // reported as circular instead of giving the real failure.
      if (entry.state === "working") delete entry.state;
    }
  }

  /**
   * A Const without a declared type keeps the type of its value. One declared as an Enum is
   * converted to Long, because storageKind answers "long" for it.
   */
  private asDeclared(value: VbaValue, declared: string | undefined, module: VbaParsedModule) {
    const kind = declared && this.storageKind(declared, module);
    if (kind === undefined) return value;
    // Error 13 is VBA's Type mismatch; it is raised before any conversion is tried.
    if (isVbaNull(value) || isVbaNothing(value)) throw new VbaError(13);
    if (kind === "string") return text(value);
    // For a Boolean any non-zero number counts as True, so 2 gives true and 0 gives false.
    return kind === "boolean" ? numericNumber(value) !== 0 : coerceNumeric(kind, value);
  }

  /**
   * Recursive over the expression tree. Node types and operators without a case leave the switch
   * and reach the unsupported failure at the end.
   */
  evaluate(node: Expression, module: VbaParsedModule, depth: number): VbaValue {
    if (++this.steps > mostSteps || depth > deepestNesting)
      throw vbaFailure("VBA enumeration constant complexity limit reached");
    const part = (inner: Expression) => this.evaluate(inner, module, depth + 1);
    switch (node.type) {
      case "numeric":
        return numericLiteral(node.raw, node.kind);
      case "literal":
        return node.value;
      case "name":
        return this.named(node.name, module, depth);
      case "member":
        return this.member(node, module, depth);
      case "unary":
        return numericUnary(node.op, part(node.value), { promote: true });
      case "binary":
        // Operators outside the set, such as `&` and the comparisons, are not evaluated.
        if (foldable.has(node.op))
          return numericBinary(node.op as NumericOperator, part(node.left), part(node.right), {
            promote: true,
          });
    }
    throw unsupported();
  }

  /**
   * Project constants are tried before the built-in ones, so a project may redefine a built-in
   * name.
   */
  private named(name: string, module: VbaParsedModule, depth: number): VbaValue {
    const entry = this.visible(this.constants, name, module);
    if (entry) return this.valueOf(entry, depth);
    if (!this.builtins.has(name)) throw unsupported();
    return this.intrinsic(name);
  }

  /**
   * A plain number is passed through numericLiteral, so that it gets a numeric type as if it had
   * been written in the source. Other values are returned as they are.
   */
  private intrinsic(name: string): VbaValue {
    const value = this.builtins.get(name);
    return typeof value === "number" ? numericLiteral(String(value)) : value;
  }

  /**
   * A single name before the dot is read first as an Enum, then as a module, and after that as an
   * Office name. Longer chains go straight to the Office lookup.
   */
  private member(node: MemberNode, module: VbaParsedModule, depth: number): VbaValue {
    const { target, name } = node;
    if (target.type === "name") {
      const enumeration = this.visible(this.enums, target.name, module)?.enumeration;
      const owner = this.modulesByName.get(target.name);
      // A visible Enum takes precedence over a module of the same name. For a module, its own code
      // reaches private constants and other modules reach public ones. If the name is neither,
      // `owner` is undefined and no entry matches.
      const isMeant = (entry: ConstantEntry) =>
        enumeration
          ? entry.enumeration === enumeration
          : entry.module === owner && (owner === module || entry.visibility === "public");
      const entry = this.constants.get(name)?.find(isMeant);
      if (entry) return this.valueOf(entry, depth);
    }
    const value = this.officeConstant(namesOf(node), module);
    if (value === undefined) throw unsupported();
    return value;
  }

  /** `Word.wdStory`, `WdUnits.wdStory` or `Word.WdUnits.wdStory`, unless the project hides it. */
  private officeConstant(names: readonly string[], module: VbaParsedModule): VbaValue {
    const [root = "", middle = "", last] = names;
    // A project declaration with the name of the root hides the Office meaning of the whole chain.
    if (names.length < 2 || names.length > 3 || this.isDeclared(root, module)) return undefined;
    // When the root is no library it has to be an Enum type itself, which leaves room for just one
    // more name.
    if (!officeEnumLibrary(root))
      return last === undefined ? memberOf(officeEnumType(root), middle) : undefined;
    if (last === undefined) {
      // The prefix keeps this fallback within its library: `excel.wdstory` is not taken from the
      // built-in constants, because it does not start with "xl".
      const prefix = { word: "wd", excel: "xl", vba: "vb" }[root];
      const isPrefixed = middle.startsWith(prefix) && officeConstantName(middle);
      return officeEnumMember(root, middle) ?? (isPrefixed ? this.intrinsic(middle) : undefined);
    }
    const type = officeEnumType(`${root}.${middle}`);
    // Once the middle name is an Enum type the search ends, even if the member is not in it.
    if (type) return memberOf(type, last);
    const constantModule = officeConstantModule(root, middle);
    // The list is checked first, so that a constant is not found under a module that does not
    // contain it.
    const isListed = constantModule?.members.some((member) => member.name === last);
    return isListed ? this.intrinsic(last) : undefined;
  }

  /**
   * The module's own names count whatever their visibility; from other modules only public names
   * of standard modules do, not those of classes.
   */
  private isDeclared(name: string, module: VbaParsedModule): boolean {
    const declares = (other: VbaParsedModule) =>
      other === module
        ? declaredNames(other).includes(name)
        : other.type === "standard" && declaredNames(other, "public").includes(name);
    return (
      this.modulesByName.has(name) ||
      this.modules.some(declares) ||
      this.visible(this.enums, name, module) !== undefined ||
      projectRecordType(this.modules, module, name)
    );
  }

  // --- Types --------------------------------------------------------------------

  /** What a declared type is stored as: every Enum is a Long. */
  private storageKind(kind: string, module: VbaParsedModule): string {
    // User-defined Types come first and keep their name, which the record compiler later turns
    // into a key.
    if (projectRecordType(this.modules, module, kind)) return kind;
    // `module1.colour` gives the owner "module1" and the name "colour"; a plain `colour` leaves
    // the name empty.
    const [owner, name = ""] = kind.split(".");
    const qualified = this.enums
      .get(name)
      ?.find((entry) => entry.module.name.toLowerCase() === owner);
    if (qualified) {
      if (qualified.module === module || qualified.visibility === "public") return "long";
      throw vbaFailure("Private VBA Enum type is not accessible: ", kind);
    }
    if (this.visible(this.enums, kind, module) || officeEnumType(kind)) return "long";
    const isVbaModule =
      owner === "vba" && (officeConstantModule("vba", name) || vbaFunctionModule(name));
    // A project module of the same name lifts the ban for the plain name, but not for the one
    // qualified with "vba".
    if (isVbaModule || (vbaFunctionModule(kind) && !this.modulesByName.has(kind)))
      throw vbaFailure("A VBA module cannot be used as a declaration type");
    // The lookup above found nothing visible, so an Enum of this name can only be private to
    // another module.
    if (this.enums.has(kind)) throw vbaFailure("Private VBA Enum type is not accessible: ", kind);
    // Built-in types, classes and unknown names pass through; an unknown type is not reported
    // here.
    return kind;
  }
}

/** Variables, constants and procedures; those of one visibility when it is given. */
function declaredNames({ globals, procedures }: VbaParsedModule, only?: string): string[] {
  // Without `only`, private names count too, which a module's own scope needs.
  const isMeant = ({ visibility }: { visibility: string }) => !only || visibility === only;
  return [
    ...globals.filter(isMeant).flatMap(({ items }) => items),
    ...procedures.filter(isMeant),
  ].map(({ name }) => name);
}

const foldable = new Set<string>("+ - * / \\ mod ^ and or xor eqv imp".split(" "));

/** To be thrown. */
function unsupported(): Error {
  return vbaFailure("VBA Enum initializer requires a supported constant expression");
}

/** One more than the member before, and 0 for the first. */
function following(previous: VbaEnumMember | undefined): Expression {
  if (!previous) return { type: "numeric", raw: "0" };
  // Refers to the previous member by name, so its value is taken from the cache or worked out on
  // demand.
  const left: Expression = { type: "name", name: previous.name, stringReturn: false };
  return { type: "binary", op: "+", left, right: { type: "numeric", raw: "1" } };
}

/**
 * An unknown type or member gives undefined, which `member` turns into the unsupported failure.
 */
function memberOf(type: ReturnType<typeof officeEnumType>, name: string): VbaValue {
  return type?.members.find((member) => member.name === name)?.resolvedValue;
}

/** The names of a chain such as `a.b.c`; none when it holds anything else. */
function namesOf(node: Expression): string[] {
  if (node.type === "name") return [node.name];
  if (node.type !== "member") return [];
  const names = namesOf(node.target);
  // An empty result from the target empties the whole chain, so a call or index anywhere inside it
  // cannot pass for a shorter name.
  return names.length > 0 ? [...names, node.name] : [];
}
