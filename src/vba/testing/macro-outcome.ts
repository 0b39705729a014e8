// What came of a macro, in a form that fits into a table of cases.

import { type MacroOptions, shown } from "./run-macro";

/**
 * What the statements show, one line for each message. The last line tells the error that
 * stopped them: "1004: Invalid worksheet range." when a macro could trap it, "ends: ..."
 * when it can't.
 */
export function outcome(statements: string, options: MacroOptions = {}): string {
  const trapped = `On Error GoTo Failed\n${statements}\nExit Sub
Failed: MsgBox Err.Number & ": " & Err.Description`;
  try {
    return shown(trapped, options).join("\n");
  } catch (error) {
    return `ends: ${(error as Error).message.replace(/^VBA line \d+: /, "")}`;
  }
}
