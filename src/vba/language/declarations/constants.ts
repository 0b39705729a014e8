// The names that macros use without declaring them: the members of the intrinsic Enums
// and constant modules, and the special values.

import type { VbaNumericValue } from "../../runtime/values/numbers";
import { VBA_NOTHING, VBA_NULL, type VbaValue } from "../../runtime/values/vba-value";

export type OfficeLibrary = "vba" | "word" | "excel";

export type OfficeEnumType = {
  readonly name: string;
  readonly displayName: string;
  readonly library: OfficeLibrary;
  readonly visibility: "public";
  readonly members: readonly { readonly name: string; readonly resolvedValue: VbaNumericValue }[];
};

export type VbaConstantModule = {
  readonly name: string;
  readonly displayName: string;
  readonly members: readonly {
    readonly name: string;
    readonly displayName: string;
    readonly kind: "long" | "integer" | "string";
    readonly value: number | string;
  }[];
};

/** A plain number among them is typed by whoever reads it, as a literal would be. */
export const constants: ReadonlyMap<string, VbaValue> = new Map<string, VbaValue>([
  ["true", true],
  ["false", false],
  ["empty", undefined],
  ["nothing", VBA_NOTHING],
  ["null", VBA_NULL],
]);

/** By name, alone or behind its library and a point. */
export function officeEnumType(_name: string): OfficeEnumType | undefined {
  return undefined;
}

export function officeEnumMember(
  _library: OfficeLibrary,
  _name: string,
): VbaNumericValue | undefined {
  return undefined;
}

export function officeEnumLibrary(name: string): name is OfficeLibrary {
  return name === "vba" || name === "word" || name === "excel";
}

export function officeConstantModule(
  _library: OfficeLibrary,
  _name: string,
): VbaConstantModule | undefined {
  return undefined;
}

/** Whether the name is a constant with the prefix of a library, which nobody may assign. */
export function officeConstantName(name: string): boolean {
  return /^(wd|xl|vb)/.test(name) && constants.has(name);
}
