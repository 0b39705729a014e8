// Runs a macro's text, as tests need it.

import type { DocumentModel } from "../../core/model/document-model";
import type { VbaRunContext, VbaRunResult, VbaSourceModule } from "../host";
import { createVbaSession } from "../runtime/session";

const emptyText: DocumentModel = { kind: "text", text: "" };

export type MacroOptions = {
  model?: DocumentModel;
  context?: VbaRunContext;
  /** Other modules of the project. */
  modules?: readonly VbaSourceModule[];
  maxSteps?: number;
};

/** Runs `Sub Main` of a standard module with that source. */
export function runMacro(
  source: string,
  { model = emptyText, context = {}, modules = [], maxSteps }: MacroOptions = {},
): VbaRunResult {
  const main: VbaSourceModule = { name: "Module1", type: "standard", source };
  const session = createVbaSession(
    { modules: [main, ...modules] },
    maxSteps === undefined ? {} : { maxSteps },
  );
  return session.run("Module1.Main", model, { context });
}

/** The texts of what the macro shows. */
export function messagesOf(source: string, options: MacroOptions = {}): string[] {
  return runMacro(source, options).messages.map(({ text }) => text);
}

/** What the statements show, as the body of `Sub Main`. */
export function shown(statements: string, options: MacroOptions = {}): string[] {
  return messagesOf(`Sub Main()\n${statements}\nEnd Sub`, options);
}
