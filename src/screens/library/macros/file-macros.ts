// The macros of one open file: whatever was typed in the panel is still there when it opens
// again, also after a crash. All work is done by the main process, on a copy of the file.

import type { DocumentModel } from "../../../core/model/document-model";
import type { DocumentView } from "../../../core/model/document-session";
import type {
  VbaInspectResult,
  MacroOutcome,
  MacroSource,
  VbaModuleSource,
} from "../../../core/model/macro";
import { sameValue } from "../../../core/model/same-value";
import {
  type CompilerConstants,
  parseVbaCompilerArguments,
  type VbaModuleChange,
} from "../../../vba/project-rules";
import { failureMessage } from "../../failure-message";
import { TypingPause } from "../../typing-pause";
import { zezavavRequest } from "../../zezavav-request";
import {
  addVbaModuleDraft,
  type ModuleSource,
  newModuleTemplate,
  removeVbaModuleDraft,
  renameVbaModuleDraft,
  type SourceEditing,
  vbaModuleChanges,
  type VbaModuleDraft,
  vbaModuleDrafts,
} from "./module-drafts";

/** What macros need of the editor of their file. */
export type MacroEditor = {
  /** The file as the window knows it now. */
  session(): DocumentView;
  /** The content as it stands now. */
  model(): DocumentModel;
  /** Where the user is, as macros name places. */
  context(): Record<string, unknown>;
  /** Brings every edit to the main process, and gives the model that it has then. */
  handOver(): Promise<DocumentModel>;
  /** Takes what a macro has made of the content, as one edit. */
  apply(model: DocumentModel, macro: MacroOutcome): unknown;
  /** A new file in which nothing else was typed is worth being recovered, too. */
  markUnsaved(): void;
  /** Shows a copy of the file that was saved with other macros. */
  showCopy(view: DocumentView): void;
};

export type SourceKind = MacroSource["mode"];

type MacrosState = {
  kind: SourceKind;
  custom: string;
  originals: readonly ModuleSource[];
  drafts: readonly VbaModuleDraft[];
  draft: string | undefined; // its key
  editing: SourceEditing;
  constants: CompilerConstants; // of the file's project
  modules: readonly VbaModuleSource[]; // of local files
  module: string | undefined; // its name
  compilerArguments: string;
  entries: VbaInspectResult["entries"];
  entry: string | undefined; // its id
  nameForm: { kind: "add" | "rename"; name: string } | null;
  isBusy: boolean;
  /**
   * Something is on its way into a file: the panel stays until it is there, or tells why not. A
   * result would also replace what is typed in its file meanwhile.
   */
  isWriting: boolean;
  error: string;
  status: string;
  messages: MacroOutcome["messages"];
};

/** What would be lost with the application. */
type TypedMacros = {
  custom: string;
  /** Of local files. */
  local?: Pick<MacrosState, "modules" | "module" | "compilerArguments">;
  /** Edits of the file's modules, and what these were then. */
  project?: Pick<MacrosState, "originals" | "drafts" | "draft">;
};

/** What the panel knows of the answer beside its macros. */
type ProjectInspection = VbaInspectResult & {
  typed?: TypedMacros;
  modules?: ModuleSource[];
  compilerConstants?: CompilerConstants;
  sourceEditing?: SourceEditing;
};

const noEditing: SourceEditing = { modules: [], canManageStandardModules: false, reason: "" };
const noEntries = { entries: [], entry: undefined };
const nothingDone = { nameForm: null, error: "", status: "", messages: [] };

export class FileMacros {
  readonly #editor: MacroEditor;
  readonly #listeners = new Set<() => void>();
  /** Raised as the panel opens and closes. What belongs to an earlier one tells nothing. */
  #opening = 0;
  /** Raised by each run and each stop. */
  #generation = 0;
  /** Whether the main process has told what was typed here before the application ended. */
  #isKnown = false;
  // Where that fails, the words are still here.
  readonly #pause = new TypingPause(() => void this.keepTyped().catch(() => {}));
  /** The local modules as their files have them. */
  #imported: readonly VbaModuleSource[] = [];
  #state: MacrosState = {
    kind: "custom",
    custom: newModuleTemplate,
    originals: [],
    drafts: [],
    draft: undefined,
    editing: noEditing,
    constants: {},
    modules: this.#imported,
    module: undefined,
    compilerArguments: "",
    ...noEntries,
    ...nothingDone,
    isBusy: false,
    isWriting: false,
  };

  constructor(editor: MacroEditor) {
    this.#editor = editor;
    if (this.hasProject) this.#set({ kind: "embedded" });
  }

  get #id(): string {
    return this.#editor.session().id;
  }

  get state(): MacrosState {
    return this.#state;
  }

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  /** Whether the file carries macros of its own. */
  get hasProject(): boolean {
    return this.#editor.session().macrosPreserved;
  }

  get changes(): VbaModuleChange[] {
    return vbaModuleChanges(this.#state.originals, this.#state.drafts);
  }

  get selectedDraft(): VbaModuleDraft | undefined {
    return this.#state.drafts.find(({ key }) => key === this.#state.draft);
  }

  get selectedModule(): VbaModuleSource | undefined {
    return this.#state.modules.find(({ name }) => name === this.#state.module);
  }

  /** The one that shows. */
  get source(): string {
    const { kind, custom } = this.#state;
    const embedded = this.selectedDraft?.source;
    const project = this.selectedModule?.source;
    return { embedded, project, custom }[kind] ?? "";
  }

  // --- The panel --------------------------------------------------------------------

  open(): void {
    this.#opening += 1;
    this.#set({ isBusy: false });
    void this.check();
  }

  /** Ends a running macro. One whose result is on its way still comes into the file. */
  close(): void {
    this.#opening += 1;
    this.#generation += 1;
    this.#set(nothingDone);
    zezavavRequest("vbaCancel", { id: this.#id }).catch(() => {}); // the tab may be gone already
  }

  /** Does one thing at a time, and shows why it failed. */
  async #busily(work: () => Promise<unknown>): Promise<void> {
    const opening = this.#opening;
    const tell = (changes: Partial<MacrosState>) => {
      if (opening === this.#opening) this.#set(changes);
    };
    tell({ isBusy: true, error: "" });
    try {
      await work();
    } catch (failure) {
      tell({ error: failureMessage(failure) });
    }
    tell({ isBusy: false });
  }

  // --- Sources ----------------------------------------------------------------------

  chooseKind(kind: SourceKind): void {
    this.#set({ kind, ...noEntries, ...nothingDone });
    void this.check();
  }

  chooseDraft(draft: string): void {
    this.#set({ draft, nameForm: null });
  }

  chooseModule(module: string): void {
    this.#set({ module });
  }

  edit(source: string): void {
    const { kind, drafts, draft, modules, module } = this.#state;
    const edited = {
      embedded: { drafts: drafts.map((one) => (one.key === draft ? { ...one, source } : one)) },
      project: { modules: modules.map((one) => (one.name === module ? { ...one, source } : one)) },
      custom: { custom: source },
    }[kind];
    const status = editedStatus(kind);
    this.#set({ ...edited, ...noEntries, status });
    this.#keepSoon();
  }

  editArguments(compilerArguments: string): void {
    const status = "Check macros before running with changed compiler arguments.";
    this.#set({ compilerArguments, ...noEntries, status });
    this.#keepSoon();
  }

  chooseEntry(entry: string): void {
    this.#set({ entry });
  }

  // --- Modules of the file's project ------------------------------------------------

  openNameForm(kind: "add" | "rename"): void {
    const name = kind === "add" ? "" : this.selectedDraft!.name;
    this.#set({ nameForm: { kind, name }, error: "" });
  }

  typeName(name: string): void {
    this.#set({ nameForm: { ...this.#state.nameForm!, name } });
  }

  closeNameForm(): void {
    this.#set({ nameForm: null });
  }

  applyName(): void {
    const { nameForm, originals, drafts, draft } = this.#state;
    const { kind, name } = nameForm!;
    this.#changeModules(() => {
      if (kind === "rename") return { drafts: renameVbaModuleDraft(drafts, draft!, name) };
      const added = addVbaModuleDraft(originals, drafts, name);
      return { drafts: added, draft: added.at(-1)!.key };
    });
  }

  removeModule(): void {
    this.#changeModules(() => {
      const drafts = removeVbaModuleDraft(this.#state.drafts, this.#state.draft!);
      return { drafts, draft: drafts[0]?.key };
    });
  }

  #changeModules(change: () => Partial<MacrosState>): void {
    try {
      const status = "Save a VBA copy to keep and run your source changes.";
      this.#set({ ...change(), ...noEntries, nameForm: null, error: "", status });
      this.#keepSoon();
    } catch (failure) {
      this.#set({ error: failureMessage(failure) });
    }
  }

  resetSource(): void {
    const { originals, editing } = this.#state;
    this.#set({
      drafts: vbaModuleDrafts(originals, editing),
      draft: originals[0]?.name,
      ...noEntries,
      nameForm: null,
      error: "",
      status: "Source changes discarded. Check macros before running.",
    });
    this.#keepSoon();
  }

  /** Gives the view of the copy, or nothing when there is none. */
  async saveCopy(): Promise<DocumentView | undefined> {
    const opening = this.#opening;
    let saved: DocumentView | null = null;
    await this.#busily(async () => {
      const model = await this.#editor.handOver();
      const copy = { id: this.#id, changes: this.changes, model };
      saved = await this.#write(() => zezavavRequest("vbaProjectSaveCopy", copy));
    });
    if (!saved || opening !== this.#opening) return undefined;
    this.resetSource(); // the changes are in the copy, and this file's own macros run again
    this.#editor.showCopy(saved);
    return saved;
  }

  // --- Files ------------------------------------------------------------------------

  importSource(): Promise<void> {
    return this.#busily(async () => {
      const opening = this.#opening;
      const imported = await zezavavRequest("vbaImport");
      if (!imported || opening !== this.#opening) return;
      this.#set({ custom: imported.source, ...noEntries });
      await this.#inspect();
    });
  }

  importProject(): Promise<void> {
    return this.#busily(async () => {
      const opening = this.#opening;
      const imported = await zezavavRequest("vbaProjectImport");
      if (!imported || opening !== this.#opening) return;
      const { modules } = imported;
      this.#imported = modules;
      this.#set({ modules, module: modules[0]?.name, ...noEntries });
      await this.#inspect();
    });
  }

  /** The custom source, or the selected module of a local project. */
  exportSource(): Promise<void> {
    return this.#busily(() => {
      const { source } = this;
      const module = this.#state.kind === "project" ? this.selectedModule : undefined;
      const names = module && { moduleName: module.name, type: module.type };
      return this.#write(() => zezavavRequest("vbaExport", { source, ...names }));
    });
  }

  // --- Runs -------------------------------------------------------------------------

  /** Lists the macros of the source. Without any source there is nothing to ask. */
  async check(): Promise<void> {
    const { kind, modules } = this.#state;
    if (kind !== "project" || modules.length > 0) await this.#busily(() => this.#inspect());
  }

  async #inspect(): Promise<void> {
    const opening = this.#opening;
    const { changes } = this;
    const isEdited = this.#state.kind === "embedded" && changes.length > 0;
    const answer: ProjectInspection = await zezavavRequest("vbaInspect", {
      id: this.#id,
      ...this.#source(),
      ...(isEdited && { changes }),
    });
    if (opening !== this.#opening) return;
    const { entries, unsupported = "" } = answer;
    const found = { entries, entry: entries[0]?.id };
    this.#set({ ...found, error: unsupported, status: inspectionStatus(answer) });
    if (this.#state.kind === "embedded") this.#takeProject(answer);
    if (!this.#isKnown && answer.typed) this.#takeTyped(answer.typed);
    this.#isKnown = true;
  }

  #takeProject(answer: ProjectInspection): void {
    const { modules = [], compilerConstants: constants = {} } = answer;
    const editing = answer.sourceEditing ?? noEditing;
    if (this.changes.length > 0) return this.#set({ constants, editing });
    const { draft } = this.#state;
    const isKept = modules.some(({ name }) => name === draft);
    this.#set({
      constants,
      editing,
      originals: modules,
      drafts: vbaModuleDrafts(modules, editing),
      draft: isKept ? draft : modules[0]?.name,
    });
  }

  run(): Promise<void> {
    return this.#busily(async () => {
      const opening = this.#opening;
      const run = (this.#generation += 1);
      this.#set({ status: "", messages: [] });
      await this.#editor.handOver();
      if (run !== this.#generation) return;
      const before = this.#editor.model();
      const { token } = await zezavavRequest("vbaRun", {
        id: this.#id,
        ...this.#source(),
        entry: this.#state.entry!,
        retainProject: true,
        context: this.#editor.context(),
      });
      if (run !== this.#generation) return;
      if (!sameValue(this.#editor.model(), before)) {
        await zezavavRequest("vbaCancel", { id: this.#id });
        throw new Error(
          "The file changed during the macro. Run it again when editing has finished.",
        );
      }
      // From here on the file has the result, whoever closes or stops what.
      const macro = await this.#applyResult(token);
      if (opening !== this.#opening) return;
      const status = macro.changed
        ? "Macro completed. Use Undo to reverse its changes."
        : "Macro completed without changing the file.";
      this.#set({ messages: macro.messages, status });
    });
  }

  #applyResult(token: string): Promise<MacroOutcome> {
    return this.#write(async () => {
      const { model, macro } = await zezavavRequest("vbaApply", { id: this.#id, token });
      await this.#editor.apply(model, macro);
      return macro;
    });
  }

  async #write<Result>(work: () => Promise<Result>): Promise<Result> {
    this.#set({ isWriting: true });
    try {
      return await work();
    } finally {
      this.#set({ isWriting: false });
    }
  }

  /** The run then fails with the reason. */
  async stop(): Promise<void> {
    const opening = this.#opening;
    this.#generation += 1;
    try {
      await zezavavRequest("vbaCancel", { id: this.#id });
    } catch (failure) {
      if (opening === this.#opening) this.#set({ error: failureMessage(failure) });
    }
  }

  resetProject(): Promise<void> {
    return this.#busily(async () => {
      const opening = this.#opening;
      await zezavavRequest("vbaReset", { id: this.#id });
      if (opening === this.#opening)
        this.#set({ messages: [], status: "VBA project variables were reset." });
    });
  }

  /** Where the code comes from, as the main process wants to know it. */
  #source(): MacroSource {
    const { kind: mode, custom, modules, compilerArguments } = this.#state;
    if (mode === "custom") return { mode, source: custom };
    if (mode === "embedded") return { mode };
    const compilerConstants = parseVbaCompilerArguments(compilerArguments);
    return { mode, modules: [...modules], compilerConstants };
  }

  // --- What is in no file yet -------------------------------------------------------

  #keepSoon(): void {
    this.#isKnown = true; // newer than anything kept
    const { path, dirty } = this.#editor.session();
    if (!path && !dirty) this.#editor.markUnsaved();
    this.#pause.typed();
  }

  readonly keepTyped = async (): Promise<void> => {
    this.#pause.end();
    const { custom, originals, drafts, draft, modules, module, compilerArguments } = this.#state;
    const isSaved = this.changes.length === 0;
    const isLocal = modules !== this.#imported || compilerArguments !== "";
    const typed: TypedMacros = {
      custom,
      ...(isLocal && { local: { modules, module, compilerArguments } }),
      ...(!isSaved && { project: { originals, drafts, draft } }),
    };
    const isSafe = isSaved && !isLocal && custom === newModuleTemplate;
    await zezavavRequest("vbaKeepTyped", { id: this.#id, typed: isSafe ? null : typed });
  };

  #takeTyped({ custom, local, project }: TypedMacros): void {
    this.#set({ custom, ...local, ...project });
    const { kind } = this.#state;
    if (kind === "embedded" ? this.changes.length > 0 : custom !== newModuleTemplate)
      this.#set({ ...noEntries, status: editedStatus(kind) });
  }

  // --- Within -----------------------------------------------------------------------

  #set(changes: Partial<MacrosState>): void {
    this.#state = { ...this.#state, ...changes };
    for (const listener of this.#listeners) listener();
  }
}

function editedStatus(kind: SourceKind): string {
  return kind === "embedded"
    ? "Save a VBA copy to keep and run your edited source."
    : "Check macros before running the edited source.";
}

function inspectionStatus({ entries, unsupported }: VbaInspectResult): string {
  if (unsupported) return "This source uses VBA that Tamwick does not support yet.";
  const { length } = entries;
  if (length === 0) return "No public macros without arguments were found.";
  return `${length} runnable macro${length === 1 ? "" : "s"} found.`;
}
