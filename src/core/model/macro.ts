// Macros as the macros panel and their controller speak of them.

export type VbaModuleSource = { name: string; type: "standard" | "class"; source: string };

/** Where the macro's code comes from. */
export type MacroSource = {
  mode: "embedded" | "project" | "custom";
  /** Edits of the embedded project. */
  changes?: unknown[];
  modules?: VbaModuleSource[];
  compilerConstants?: Record<string, unknown>;
  source?: string;
};

export type MacroRun = MacroSource & {
  /** Module, point and procedure. */
  entry: string;
  /** Keep the project's variables for the next run. */
  retainProject?: boolean;
  /** The user's selection. */
  context?: Record<string, unknown>;
};

/** What an inspection finds. The macros panel knows the rest of it. */
export type VbaInspectResult = {
  entries: { id: string; module: string; name: string }[];
  /** Why the project can't run. */
  unsupported?: string | undefined;
  [field: string]: unknown;
};

export type MacroOutcome = {
  /** The number of edits. */
  changed: number;
  activeSheet?: unknown;
  activeCell?: unknown;
  wordSelection?: unknown;
  messages: { title?: string | undefined; text?: string | undefined }[];
};

/** A finished run. Its result waits under the token until it is applied. */
export type VbaRunReply = MacroOutcome & {
  token: string;
  steps: number;
  projectState?: "retained" | "initialized" | undefined;
};
