// What holds for every macro source, wherever it is typed, read, checked or stored:
// its limits, the names of modules, the edits of a project, and the constants that
// conditional compilation knows. The macros panel, the compiler and the main process
// all ask here.

import { utf8Length } from "../core/model/text/text-length";
import { isIntegerWithin, isLine, isPlainText, isRecord } from "../workbook/model/checks";

export const largestModule = 512 * 1024; // bytes in UTF-8, as all sizes of source
export const largestProject = 2 * 1024 * 1024;
export const mostModules = 128;

/** One edit of an embedded project. Without an operation it replaces a module's text. */
export type VbaModuleChange =
  | { operation?: "replace" | undefined; name: string; source: string }
  | { operation: "add"; name: string; source: string }
  | { operation: "rename"; name: string; newName: string; source?: string | undefined }
  | { operation: "remove"; name: string };

/** By their lower-cased names. */
export type CompilerConstants = Record<string, number>;

// Names

export function isVbaIdentifier(name: unknown): name is string {
  return typeof name === "string" && /^[A-Za-z_][A-Za-z0-9_]{0,254}$/.test(name);
}

/** A name in files, whatever its characters. Lengths count UTF-16 units. */
export function isStoredName(name: unknown, longest = 255): name is string {
  return name !== "" && isLine(name, longest);
}

/** Words that no standard module may have as its name, in any case. */
const vbaReservedWords: ReadonlySet<string> = new Set(
  `and as boolean byref byte byval call case class const date decimal declare dim do double each
  else elseif empty end enum eqv erase error event exit false for friend function get global goto
  gosub if imp implements in integer is let like long loop lset me mod new next not nothing null
  object on option optional or paramarray preserve private property public raiseevent redim rem
  resume return rset select set single static stop string sub then to true type typeof until
  variant wend while with withevents xor vba excel word office stdole`.split(/\s+/),
);

/** Gives back the name itself. */
export function validateStandardModuleName(name: unknown): string {
  if (
    typeof name !== "string" ||
    !/^[A-Za-z][A-Za-z0-9_]{0,30}$/.test(name) ||
    vbaReservedWords.has(name.toLowerCase())
  )
    throw new Error(
      "Use a unique VBA module name of 1–31 letters, numbers or underscores, starting with a letter; reserved words are not allowed.",
    );
  return name;
}

/** The lines that give one of a module's own attributes a text. */
const textAttribute = (attribute: string) =>
  new RegExp(
    String.raw`^([ \t]*Attribute[ \t]+${attribute}[ \t]*=[ \t]*")([^"\r\n]+)("[ \t]*\r?)$`,
    "gim",
  );

/** The texts of an attribute such as VB_Name. It should stand in a source once. */
export function attributeTexts(source: string, attribute: string): string[] {
  return [...source.matchAll(textAttribute(attribute))].map(([, , text]) => text!);
}

/** The names that a source gives its module. */
export function declaredModuleNames(source: string): string[] {
  return attributeTexts(source, "VB_Name");
}

/** With another name in the line that tells it. All else stays, blanks and line ends too. */
export function withModuleName(source: string, name: string): string {
  return source.replace(
    textAttribute("VB_Name"),
    (_, before: string, _name, after: string) => `${before}${name}${after}`,
  );
}

// Edits of a project

/** Whether the modules exist and may be edited shows when the edits are made. */
export function validateVbaProjectChanges(
  changes: unknown,
): asserts changes is readonly VbaModuleChange[] {
  if (!Array.isArray(changes) || changes.length === 0 || changes.length > mostModules)
    throw new Error("Use up to 128 VBA module changes and 2 MiB of valid source.");
  let size = 0;
  for (const change of changes) {
    size += checkedSize(change);
    if (size > largestProject) throw new Error("VBA module changes exceed 2 MiB.");
  }
}

/** Of the source that the change brings. */
function checkedSize(change: unknown): number {
  if (!isRecord(change)) throw new Error("Invalid VBA module change.");
  const { operation = "replace", name, newName, source } = change;
  const isKnown = ["replace", "add", "remove", "rename"].includes(operation as string);
  if (!isKnown || !isStoredName(name)) throw new Error("Invalid VBA module change.");
  if (operation === "rename") validateStandardModuleName(newName);
  else if (newName !== undefined)
    throw new Error("Only a rename can specify a new VBA module name.");
  if (operation === "add") validateStandardModuleName(name);
  if (operation === "remove" && source !== undefined)
    throw new Error("A removed VBA module cannot also replace source.");
  if (source === undefined && (operation === "remove" || operation === "rename")) return 0;
  if (typeof source !== "string" || utf8Length(source) > largestModule || !isPlainText(source))
    throw new Error("Use valid VBA source up to 512 KiB per module.");
  return utf8Length(source);
}

// Constants of conditional compilation

const mostConstants = 128;

/** Defined by the compiler itself, or words of the language. */
const takenConstants = new Set(
  ["vba6", "vba7", "win16", "win32", "win64", "mac", "tamwick"].concat("true", "false", "empty"),
);

/** Checks a project's constants. Without any, the record is empty. */
export function projectCompilerConstants(constants: unknown = {}): CompilerConstants {
  if (!isPlainRecord(constants) || Object.keys(constants).length > mostConstants)
    throw new Error("Invalid VBA project compiler constants.");
  const checked = new Map<string, number>();
  for (const [name, value] of Object.entries(constants)) {
    const key = name.toLowerCase();
    const isTaken = takenConstants.has(key) || checked.has(key);
    if (!isVbaIdentifier(name) || isTaken || !isIntegerWithin(value, -32_768, 32_767))
      throw new Error(`Invalid or reserved VBA project compiler constant ${name}`);
    checked.set(key, value);
  }
  return Object.fromEntries(checked);
}

function isPlainRecord(value: unknown): value is Record<string, unknown> {
  if (!isRecord(value)) return false;
  const prototype: unknown = Object.getPrototypeOf(value);
  return prototype === null || prototype === Object.prototype;
}

/** The constants that a user typed, such as "Release = 2 : DebugMode = -1". */
export function parseVbaCompilerArguments(text: string): CompilerConstants {
  if (text.length > 4096) throw new Error("Use compiler arguments up to 4,096 characters.");
  return definedConstants(text, {
    unreadable: "Use compiler arguments such as Release = 2 : DebugMode = -1.",
    repeated: (name) => `Duplicate compiler argument ${name}.`,
  });
}

/** Projects store their constants in the form in which users type them. */
export function definedConstants(
  text: string,
  sentences: { unreadable: string; repeated: (name: string) => string },
): CompilerConstants {
  const constants = new Map<string, number>();
  for (const definition of text.trim() ? text.split(":") : []) {
    const [, name, value] =
      /^\s*([A-Za-z_][A-Za-z0-9_]{0,254})\s*=\s*(-?\d{1,5})\s*$/.exec(definition) ?? [];
    if (!name) throw new Error(sentences.unreadable);
    if (constants.has(name.toLowerCase())) throw new Error(sentences.repeated(name));
    constants.set(name.toLowerCase(), Number(value));
  }
  return projectCompilerConstants(Object.fromEntries(constants));
}
