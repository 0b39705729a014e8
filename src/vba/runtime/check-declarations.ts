// What a module may not declare: the same name twice, procedures whose parameters don't fit
// their purpose, and properties whose parts disagree.

import { officeKinds } from "./objects/office-kinds";
import type { VbaParameter, VbaParsedModule, VbaProcedure } from "../language/syntax-tree";
import { vbaCompileError, vbaFailure } from "./values/failures";

const mostParameters = 32;

type Module = Omit<VbaParsedModule, "procedures"> & {
  readonly procedures: readonly VbaProcedure[];
};

export function checkProcedures({ procedures }: Module): void {
  const seen = new Map<string, Set<string>>();
  for (const { name, propertyKind = "procedure", params, returnKind } of procedures) {
    const kinds = seen.get(name) ?? new Set();
    const isDuplicate =
      kinds.has(propertyKind) ||
      kinds.has("procedure") ||
      (propertyKind === "procedure" && kinds.size > 0);
    if (isDuplicate) throw vbaFailure("Duplicate VBA procedure ", name);
    seen.set(name, kinds.add(propertyKind));
    if (params.length > mostParameters || hasDuplicates(params))
      throw vbaFailure("Invalid VBA parameters.");
    const isSetter = propertyKind === "let" || propertyKind === "set";
    if (isSetter && (params.length === 0 || returnKind !== null))
      throw vbaFailure("Invalid VBA property setter.");
  }
}

function hasDuplicates(named: readonly { readonly name: string }[]): boolean {
  return new Set(named.map(({ name }) => name)).size < named.length;
}

export function checkDeclarations(module: Module, modules: readonly Module[]): void {
  checkGlobals(module);
  for (const procedure of module.procedures) checkPlace(procedure, module);
  checkDefaultMember(module);
  const groups = new Map<string, VbaProcedure[]>();
  for (const procedure of module.procedures)
    if (procedure.propertyKind)
      groups.set(procedure.name, [...(groups.get(procedure.name) ?? []), procedure]);
  for (const group of groups.values()) checkProperty(group, modules);
}

function checkGlobals({ type, globals, procedures }: Module): void {
  const names = new Set(procedures.map(({ name }) => name));
  for (const { constant, visibility, items } of globals)
    for (const { name, bounds } of items) {
      if (names.has(name)) throw vbaFailure("Duplicate VBA declaration ", name);
      names.add(name);
      const isShown = visibility === "public" && (type === "class" || type === "document");
      if (isShown && (constant || bounds))
        throw vbaCompileError(
          "Public constants and arrays are not allowed in object modules. Use private storage and public procedures or properties.",
        );
    }
}

function checkPlace(procedure: VbaProcedure, { type }: Module): void {
  const { name, visibility, propertyKind, kind, params } = procedure;
  if (visibility === "friend" && type !== "class")
    throw vbaFailure("Friend procedures require a class module.");
  if (propertyKind && params.some(({ paramArray }) => paramArray))
    throw vbaFailure("ParamArray property parameters are not implemented.");
  const isLifecycle = name === "class_initialize" || name === "class_terminate";
  const isFitting = type === "class" && kind === "sub" && !propertyKind && params.length === 0;
  if (isLifecycle && !isFitting) throw vbaFailure("Invalid VBA class lifecycle declaration.");
}

function checkDefaultMember({ type, defaultMember, procedures }: Module): void {
  if (defaultMember === null) return;
  const isFitting = procedures.some(
    ({ name, kind, visibility }) =>
      name === defaultMember && kind === "function" && visibility === "public",
  );
  if (type !== "class" || !isFitting)
    throw vbaFailure(
      "A default VBA member requires an accessible public class Property Get or Function.",
    );
}

// --- Properties -----------------------------------------------------------------

const kindOf = (kind: string | null | undefined) => kind ?? "variant";

/** A Let and a Set have the value behind their indexes. */
function indexes({ propertyKind, params }: VbaProcedure): readonly VbaParameter[] {
  return propertyKind === "get" ? params : params.slice(0, -1);
}

function checkProperty(group: readonly VbaProcedure[], modules: readonly Module[]): void {
  const expected = indexes(group[0]!);
  const isSame = (one: VbaParameter, other: VbaParameter | undefined) =>
    one.name === other?.name &&
    kindOf(one.kind) === kindOf(other.kind) &&
    one.byValue === other.byValue &&
    one.array === other.array;
  for (const procedure of group) {
    const own = indexes(procedure);
    if (own.length !== expected.length || !own.every((one, at) => isSame(one, expected[at])))
      throw vbaFailure("Inconsistent VBA property parameters.");
  }
  const part = (kind: string) => group.find(({ propertyKind }) => propertyKind === kind);
  const [getter, letter, setter] = [part("get"), part("let"), part("set")];
  if (getter && letter && kindOf(letter.params.at(-1)!.kind) !== kindOf(getter.returnKind))
    throw vbaFailure("Inconsistent VBA property value type.");
  const kind = setter?.params.at(-1)!.kind;
  if (kind !== undefined && !mayBeObject(kind, modules))
    throw vbaFailure("Property Set requires an object value.");
}

const objectKinds = new Set(["object", "variant", "dictionary", "scripting.dictionary"]);

function mayBeObject(kind: string, modules: readonly Module[]): boolean {
  const isClass = ({ name, type }: Module) => type === "class" && name.toLowerCase() === kind;
  return objectKinds.has(kind) || officeKinds.has(kind) || modules.some(isClass);
}
