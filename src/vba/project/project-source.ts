// Checks where the code of a macro comes from, before any thread sees it.

import type { DocumentSession } from "../../core/model/document-session";
import type { MacroSource, VbaModuleSource } from "../../core/model/macro";
import { sameValue } from "../../core/model/same-value";
import { isRecord } from "../../workbook/model/checks";
import {
  declaredModuleNames,
  isVbaIdentifier,
  largestModule,
  largestProject,
  mostModules,
  projectCompilerConstants,
} from "../project-rules";
import type { EmbeddedSource, VbaWorkerInput } from "./worker/messages";

export function projectSource(session: DocumentSession, source: MacroSource): VbaWorkerInput {
  assertEditable(session);
  const { mode, modules, compilerConstants, source: text } = source;
  if (mode === "project")
    return {
      modules: checkedModules(modules),
      compilerConstants: projectCompilerConstants(compilerConstants),
    };
  if (mode === "custom") {
    if (typeof text !== "string" || Buffer.byteLength(text) > largestModule)
      throw new Error("Use macro source up to 512 KiB.");
    return { source: text };
  }
  if (mode !== "embedded") throw noProject();
  return embeddedSource(session);
}

/** The project that the file itself carries. */
export function embeddedSource(session: DocumentSession): EmbeddedSource {
  assertEditable(session);
  const { macros, source } = session;
  if (!macros) throw noProject();
  // Imported workbooks keep their sheets in place, because saves patch the file.
  return { ...macros, keepsSheets: source?.model.kind === "workbook" };
}

function assertEditable({ editable, model }: DocumentSession): void {
  if (!editable || model.kind === "text")
    throw new Error("Open an editable document or spreadsheet.");
}

function noProject(): Error {
  return new Error("This file has no embedded VBA project.");
}

function checkedModules(modules: unknown): VbaModuleSource[] {
  const isProject =
    Array.isArray(modules) &&
    modules.length > 0 &&
    modules.length <= mostModules &&
    modules.every(isModule) &&
    modules.reduce((sum, { source }) => sum + Buffer.byteLength(source), 0) <= largestProject;
  if (!isProject) throw new Error("Choose a VBA source project up to 128 modules and 2 MiB.");
  const names = new Set<string>();
  for (const { name, source } of modules) {
    const key = name.toLowerCase();
    const declared = declaredModuleNames(source);
    if (names.has(key) || declared.length > 1 || (declared[0] ?? name).toLowerCase() !== key)
      throw new Error("Use unique, consistent VBA source project module names.");
    names.add(key);
  }
  return modules.map(({ name, type, source }) => ({ name, type, source }));
}

function isModule(module: unknown): module is VbaModuleSource {
  if (!isRecord(module)) return false;
  const { name, type, source } = module;
  return (
    isVbaIdentifier(name) &&
    (type === "standard" || type === "class") &&
    typeof source === "string" &&
    !source.includes("\0") &&
    Buffer.byteLength(source) <= largestModule
  );
}

/** Whether a kept project is still the one that is asked for. Each save gives a new archive. */
export function isSameSource(one: VbaWorkerInput, other: VbaWorkerInput): boolean {
  if ("archive" in one || "archive" in other)
    return "archive" in one && "archive" in other && one.archive === other.archive;
  return sameValue(one, other);
}
