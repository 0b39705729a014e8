// The names that macros use without declaring them: the members of the intrinsic Enums
// and constant modules, and the special values. All of them are found in lower case.

import type { PaperName } from "../../../core/model/paper";
import { coerceNumeric } from "../../runtime/values/conversions";
import { longNumber, type VbaNumericValue } from "../../runtime/values/numbers";
import { VBA_NOTHING, VBA_NULL, type VbaValue } from "../../runtime/values/vba-value";
import { type VbaConstantModule, vbaConstantModules } from "./constant-modules";
import {
  definedValues,
  enumDefinitions,
  type OfficeLibrary,
  otherConstants,
} from "./enum-definitions";

export type { VbaConstantModule } from "./constant-modules";
export type { OfficeLibrary } from "./enum-definitions";

export type OfficeEnumType = {
  readonly name: string;
  readonly displayName: string;
  readonly library: OfficeLibrary;
  readonly visibility: "public";
  readonly members: readonly { readonly name: string; readonly resolvedValue: VbaNumericValue }[];
};

const enumTypes: readonly OfficeEnumType[] = Object.entries(enumDefinitions).flatMap(
  ([library, definitions]) =>
    Object.entries(definitions).map(([displayName, members]) => ({
      name: displayName.toLowerCase(),
      displayName,
      library: library as OfficeLibrary,
      visibility: "public" as const,
      members: longs(members).map(([name, resolvedValue]) => ({ name, resolvedValue })),
    })),
);

function longs(list: string): [name: string, value: VbaNumericValue][] {
  return definedValues(list).map(([name, value]) => [name.toLowerCase(), longNumber(value)]);
}

const typesByName = new Map(
  enumTypes.flatMap((type) => [
    [type.name, type],
    [`${type.library}.${type.name}`, type],
  ]),
);

const membersByName = new Map(
  enumTypes.flatMap(({ library, members }) =>
    members.map(({ name, resolvedValue }) => [`${library}.${name}`, resolvedValue]),
  ),
);

/** A plain number among them is typed by whoever reads it, as a literal would be. */
export const constants: ReadonlyMap<string, VbaValue> = new Map<string, VbaValue>([
  ["true", true],
  ["false", false],
  ["empty", undefined],
  ["nothing", VBA_NOTHING],
  ["null", VBA_NULL],
  ["vbusecompareoption", -1],
  ...longs(otherConstants),
  ...enumTypes.flatMap(({ members }) =>
    members.map(({ name, resolvedValue }) => [name, resolvedValue] as const),
  ),
  ...vbaConstantModules.flatMap(({ members }) =>
    members.map(
      ({ name, kind, value }) =>
        [name, kind === "string" ? value : coerceNumeric(kind, value)] as const,
    ),
  ),
]);

/** By name, alone or behind its library and a point. */
export function officeEnumType(name: string): OfficeEnumType | undefined {
  return typesByName.get(name);
}

export function officeEnumMember(
  library: OfficeLibrary,
  name: string,
): VbaNumericValue | undefined {
  return membersByName.get(`${library}.${name}`);
}

export function officeEnumLibrary(name: string): name is OfficeLibrary {
  return name === "vba" || name === "word" || name === "excel";
}

export function officeConstantModule(
  library: OfficeLibrary,
  name: string,
): VbaConstantModule | undefined {
  return library === "vba" ? vbaConstantModules.find((module) => module.name === name) : undefined;
}

/** Whether the name is a constant with the prefix of a library, which nobody may assign. */
export function officeConstantName(name: string): boolean {
  return /^(wd|xl|vb)/.test(name) && constants.has(name);
}

/** The numbers of papers in Word. */
export const wordPaperCodes: Readonly<Record<PaperName, number>> = {
  Letter: 2,
  Legal: 4,
  A3: 6,
  A4: 7,
  A5: 9,
  Statement: 22,
  Tabloid: 23,
};
