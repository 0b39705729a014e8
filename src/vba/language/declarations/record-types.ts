// User-defined Types: their names, fields and sizes, and where they may be used.

import { coerceNumeric } from "../../runtime/values/conversions";
import { vbaFailure } from "../../runtime/values/failures";
import {
  byteSizes,
  isRecordKind,
  type VbaRecordDefinition,
  type VbaRecordField,
} from "../record-definition";
import type { Bound, VbaParsedModule, VbaTypeDeclaration, VbaTypeField } from "../syntax-tree";
import { localItems } from "./declared-kinds";
import type { ConstantEvaluator } from "./enums";

const mostTypes = 512; // in a project
const mostElements = 20_000;
const mostUnits = 20_000;
const mostCharacters = 100_000;
const longestFixed = 65_526;
const deepestNesting = 16;

const primitives = new Set(
  (
    "byte boolean integer long longlong single double currency date string object variant " +
    "collection dictionary scripting.dictionary"
  ).split(" "),
);

type NamedModule = Pick<VbaParsedModule, "name" | "records">;

/** Whether a user-defined Type of that name, plain or as `module.type`, is visible from the module. */
export function projectRecordType(
  modules: readonly NamedModule[],
  module: NamedModule,
  kind: string,
): boolean {
  const [owner, type] = kind.includes(".") ? kind.split(".") : [undefined, kind];
  return modules.some(({ name, records }) =>
    records.some(
      (record) =>
        record.name === type &&
        (owner
          ? name.toLowerCase() === owner
          : name === module.name || record.visibility === "public"),
    ),
  );
}

type Options = ConstantEvaluator & { readonly officeTypes: Iterable<string> };

type Entry = {
  readonly module: VbaParsedModule;
  readonly type: VbaTypeDeclaration;
  readonly key: string;
};

type Draft = { -readonly [Field in keyof VbaRecordDefinition]: VbaRecordDefinition[Field] };

export function compileVbaRecordTypes(
  modules: readonly VbaParsedModule[],
  { constant, officeTypes }: Options,
): Map<string, VbaRecordDefinition> {
  return new RecordCompiler(modules, constant, new Set(officeTypes)).compile();
}

class RecordCompiler {
  private readonly entries: readonly Entry[];
  private readonly definitions = new Map<string, Draft>();
  private readonly sized = new Set<string>();
  private readonly sizing = new Set<string>();
  private readonly classNames: ReadonlySet<string>;

  constructor(
    private readonly modules: readonly VbaParsedModule[],
    private readonly constant: ConstantEvaluator["constant"],
    private readonly officeTypes: ReadonlySet<string>,
  ) {
    this.entries = modules.flatMap((module) =>
      module.records.map((type) => ({
        module,
        type,
        key: `udt:${module.name.toLowerCase()}.${type.name}`,
      })),
    );
    this.classNames = new Set(
      modules.filter(({ type }) => type === "class").map(({ name }) => name.toLowerCase()),
    );
  }

  compile(): Map<string, VbaRecordDefinition> {
    if (this.entries.length > mostTypes)
      throw vbaFailure("VBA project Type declaration limit reached");
    for (const entry of this.entries) this.checkNames(entry);
    for (const entry of this.entries) this.define(entry);
    for (const key of this.definitions.keys()) this.size(key, 0);
    for (const module of this.modules) this.checkUses(module);
    return this.definitions;
  }

  private checkNames({ module, type }: Entry): void {
    const { name, visibility, fields } = type;
    const isPublic = visibility === "public";
    const isTaken =
      primitives.has(name) ||
      this.modules.some((other) => other.name.toLowerCase() === name) ||
      [module.enums, module.procedures, ...module.globals.map(({ items }) => items)].some(
        (declared) => declared.some((one) => one.name === name),
      ) ||
      this.entries.some(
        (other) =>
          other.type !== type &&
          other.type.name === name &&
          (other.module === module || (isPublic && other.type.visibility === "public")),
      ) ||
      (isPublic &&
        this.modules.some(({ enums }) =>
          enums.some((one) => one.name === name && one.visibility === "public"),
        ));
    if (isTaken) throw vbaFailure("Duplicate or reserved VBA Type ", name);
    if (new Set(fields.map((field) => field.name)).size < fields.length)
      throw vbaFailure("Duplicate VBA Type field");
  }

  /** The key of a Type, or any other kind as it is. */
  private resolve(kind: string | undefined, module: VbaParsedModule, autoNew = false) {
    const resolved = kind && this.resolveType(kind, module);
    if (!autoNew) return resolved;
    if (isRecordKind(resolved)) throw vbaFailure("A VBA Type cannot use As New");
    const isCreatable =
      /^(collection|dictionary|scripting\.dictionary)$/.test(resolved ?? "") ||
      this.classNames.has(resolved ?? "");
    if (!isCreatable)
      throw vbaFailure("As New requires a declared creatable class, Collection or Dictionary");
    return resolved;
  }

  private resolveType(kind: string, module: VbaParsedModule): string {
    const [owner, name] = kind.includes(".") ? kind.split(".") : [undefined, kind];
    const named = this.entries.filter(({ type }) => type.name === name);
    const isOwner = (entry: Entry) => entry.module.name.toLowerCase() === owner;
    const meant = owner === undefined ? named : named.filter(isOwner);
    const found =
      meant.find((entry) => entry.module === module) ??
      meant.find(({ type }) => type.visibility === "public");
    if (found) return found.key;
    if (meant.length > 0) throw vbaFailure("Private VBA Type is not accessible: ", kind);
    return kind;
  }

  private define({ module, type, key }: Entry): void {
    const { name, displayName, visibility, fields } = type;
    this.definitions.set(key, {
      name,
      displayName,
      visibility,
      key,
      moduleName: module.name,
      fields: fields.map((field) => this.field(field, module)),
      units: 0,
      characters: 0,
      fileBytes: 0,
    });
  }

  private field(field: VbaTypeField, module: VbaParsedModule): VbaRecordField {
    const { name, autoNew, bounds, length } = field;
    const kind = this.resolve(field.kind, module, autoNew)!;
    const isKnown =
      isRecordKind(kind) ||
      primitives.has(kind) ||
      this.officeTypes.has(kind) ||
      this.classNames.has(kind);
    if (!isKnown) throw vbaFailure("Unknown VBA Type field type: ", kind);
    const fixedLength = length && this.whole(length, module);
    if (fixedLength !== undefined && (fixedLength < 1 || fixedLength > longestFixed))
      throw vbaFailure("VBA fixed String field length exceeds the supported limit");
    return {
      name,
      kind,
      autoNew,
      ...(bounds && { bounds: bounds.map((bound) => this.bounds(bound, module)) }),
      ...(fixedLength !== undefined && { fixedLength }),
    };
  }

  private whole(node: Bound["upper"], module: VbaParsedModule): number {
    return coerceNumeric("long", this.constant(node, module)).value;
  }

  private bounds({ lower, upper }: Bound, module: VbaParsedModule): readonly [number, number] {
    const least = lower ? this.whole(lower, module) : module.optionBase;
    const most = this.whole(upper, module);
    if (most < least) throw vbaFailure("Invalid VBA Type array bounds");
    return [least, most];
  }

  // --- Sizes --------------------------------------------------------------------

  /** What one value of the Type costs, with everything inside it. */
  private size(key: string, depth: number): Draft {
    const definition = this.definitions.get(key)!;
    if (this.sized.has(key)) return definition;
    if (this.sizing.has(key)) throw vbaFailure("Circular VBA Type definition");
    if (depth > deepestNesting) throw vbaFailure("VBA Type nesting limit reached");
    this.sizing.add(key);
    definition.units = definition.fields.length;
    for (const field of definition.fields) this.addField(definition, field, depth);
    this.sizing.delete(key);
    this.sized.add(key);
    return definition;
  }

  private addField(definition: Draft, field: VbaRecordField, depth: number): void {
    const { kind, bounds, fixedLength } = field;
    const count = (bounds ?? []).reduce((all, [lower, upper]) => all * (upper - lower + 1), 1);
    if (!Number.isSafeInteger(count) || count > mostElements)
      throw vbaFailure("VBA Type array exceeds 20,000 entries");
    const nested = isRecordKind(kind) ? this.size(kind, depth + 1) : undefined;
    const units = nested?.units ?? 0;
    definition.units += bounds ? count * (1 + units) : units;
    definition.characters += count * (nested?.characters ?? fixedLength ?? 0);
    const isDynamic = bounds?.length === 0;
    const bytes = nested ? nested.fileBytes : (fixedLength ?? byteSizes.get(kind) ?? null);
    const isFixed = !isDynamic && bytes !== null && definition.fileBytes !== null;
    definition.fileBytes = isFixed ? definition.fileBytes! + count * bytes : null;
    if (definition.units > mostUnits || definition.characters > mostCharacters)
      throw vbaFailure("VBA Type allocation limit reached");
  }

  // --- Uses ---------------------------------------------------------------------

  private checkUses(module: VbaParsedModule): void {
    const use = (
      item: { kind?: string | undefined; autoNew?: boolean },
      constant: boolean,
    ): boolean => {
      item.kind = this.resolve(item.kind, module, item.autoNew);
      if (constant && isRecordKind(item.kind))
        throw vbaFailure("A user-defined VBA Type cannot be Const");
      return isRecordKind(item.kind);
    };
    for (const { constant, visibility, items } of module.globals)
      for (const item of items)
        if (use(item, constant) && module.type === "class" && visibility === "public")
          throw vbaFailure("A class user-defined Type field must be Private");
    for (const { item, constant } of localItems(module)) use(item, constant);
    for (const procedure of module.procedures) {
      for (const parameter of procedure.params)
        if (use(parameter, false) && (parameter.byValue || parameter.optional))
          throw vbaFailure("VBA user-defined Type parameters must be required ByRef parameters");
      procedure.returnKind = this.resolve(procedure.returnKind ?? undefined, module) ?? null;
      const kinds = [procedure.returnKind, ...procedure.params.map(({ kind }) => kind)];
      const isShown = module.type === "class" && procedure.visibility !== "private";
      if (isShown && kinds.some((kind) => this.isPrivateType(kind)))
        throw vbaFailure("A Private user-defined Type cannot appear in a public class interface");
    }
  }

  private isPrivateType(kind: string | null | undefined): boolean {
    return this.definitions.get(kind ?? "")?.visibility === "private";
  }
}
