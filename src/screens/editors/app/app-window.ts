// What the application window shows and does. The screens draw `state` and call
// the actions; everything that is asked about files goes out from here. An action
// that fails says why in the notice line and changes nothing else.

import type { DelimitedOptions, PrintOptions, ShellFile } from "../../../core/bridge/commands";
import type { Tamwick, Unsubscribe } from "../../../core/bridge/tamwick";
import type { DocumentKind } from "../../../core/model/document-model";
import type { DocumentView } from "../../../core/model/document-session";
import { isDelimitedFormat } from "../../../core/model/export-formats";
import { strangersLine } from "../../../core/model/text/strangers-text";
import type { ZezavavStatus } from "../../../core/model/zezavav-status";
import { failureMessage } from "../../failure-message";
import { attempt } from "../../attempt";
import type { Flush, PrintMode } from "../editor-props";
import { isDialogOpen, leaveDialogs, makeWay, whenNoDialog } from "../dialogs/open-dialogs";
import { MessageLine } from "./message-line";
import { OpenFiles, type CloseChoice } from "./open-files";
import { sectionOf, type Section } from "./sections";
import type { FilesLocation } from "./work-area/hosted-screens";

/** An open file without its content, so that typing redraws only its editor. */
export type FileSummary = Omit<DocumentView, "model"> & {
  kind: DocumentKind;
  /** It neither shows nor has a tab any more, unless it can't be closed. */
  isClosing: boolean;
};

export type ShellPhoto = Extract<ShellFile, { row: unknown }>["row"];
export type ShellMedia = Extract<ShellFile, { rows: unknown }>;

export type WindowState = {
  /** Null until the main process has told for the first time. */
  status: ZezavavStatus | null;
  section: Section;
  files: readonly FileSummary[];
  /** The file whose editor shows in its section. */
  active: string | null;
  notice: string;
  noticeIsNews: boolean;
  /** How many actions are still at work. */
  running: number;
  dialog: "connection" | "feedback" | "template" | null;
  versionsOf: { id: string; name: string } | null;
  /** The file that asks "Keep your changes", and why it has no draft of the latest. */
  closing: { id: string; problem: string } | null;
  /** In full screen the editors' ribbons hide until they are asked for. */
  toolbarShown: boolean;
  shellPhoto: ShellPhoto | null;
  shellMedia: ShellMedia | null;
};

export class AppWindow {
  readonly files: OpenFiles;
  readonly messages = new MessageLine((message) => this.#set(message));
  /** Where the files section was left. Nothing is redrawn for it. */
  filesLocation: FilesLocation = { folder: "", cursor: null, history: [] };
  readonly #tamwick: Tamwick;
  readonly #listeners = new Set<() => void>();
  readonly #subscriptions: Unsubscribe[] = [];
  #shellFiles: Promise<void> | undefined;
  /** Where the user was before the latest file showed that is still being opened. */
  #before: Pick<WindowState, "section" | "active"> = { section: "documents", active: null };
  #state: WindowState = {
    status: null,
    section: "documents",
    files: [],
    active: null,
    notice: "",
    noticeIsNews: false,
    running: 0,
    dialog: null,
    versionsOf: null,
    closing: null,
    toolbarShown: false,
    shellPhoto: null,
    shellMedia: null,
  };

  constructor(
    tamwick: Tamwick,
    /** Awaited before a file comes to the front, so that it takes keys from then on. */
    private readonly loadEditor: (kind: DocumentKind) => Promise<void> = async () => {},
  ) {
    this.#tamwick = tamwick;
    this.files = new OpenFiles(tamwick.request, (id) => this.messages.at(`drafts of ${id}`));
    this.files.subscribe(() => this.#summarise());
  }

  get state(): WindowState {
    return this.#state;
  }

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  async start() {
    this.#subscriptions.push(
      this.#tamwick.onStatus((status) => {
        this.#setStatus(status);
        this.files
          .followSaves(status.recovery)
          .catch((failure: unknown) => this.report(failureMessage(failure)));
      }),
      this.#tamwick.onFlush(() => this.flushAll()),
      this.#tamwick.onAskedAbout((id) => this.#showAskedAbout(id)),
      this.#tamwick.onFirstLook((view) => this.#lookAt(view)),
      this.#tamwick.onLookEnded((id) => this.#endLook(id)),
      this.#tamwick.onShellOpen(() => this.#takeShellFiles()),
    );
    this.#takeShellFiles(); // it is read while the window is drawn
    await this.run(() => this.refreshStatus());
  }

  stop() {
    for (const unsubscribe of this.#subscriptions.splice(0)) unsubscribe();
    this.files.stop();
  }

  /** For the letter being written. */
  readonly registerMailFlush = (flush: Flush | null) =>
    this.files.registerFlush("mail-draft", flush);

  /** For the contact, appointment or task being written. */
  readonly registerOrganizerFlush = (flush: Flush | null) =>
    this.files.registerFlush("organizer-form", flush);

  readonly report = this.messages.report;

  /** Gives null where the work failed. */
  async run<Result>(work: () => Promise<Result>): Promise<Result | null> {
    this.#set({ running: this.#state.running + 1 });
    const result = await attempt(this.report, work);
    this.#set({ running: this.#state.running - 1 });
    return result;
  }

  readonly refreshStatus = async () => this.#setStatus(await this.#tamwick.request("state"));

  chooseSection(section: Section) {
    const file = this.#activeSummary();
    const keepsFile =
      !file || !["documents", "spreadsheets"].includes(section) || sectionOf(file.kind) === section;
    this.#set({ section, active: keepsFile ? this.#state.active : null });
  }

  chooseFile(id: string) {
    const file = this.files.get(id);
    if (file) this.#set({ active: id, section: sectionOf(file.model.kind) });
  }

  /** A dialog belongs to what lies below it, and is still there when the window stays open. */
  #showAskedAbout(id: string) {
    if (!isDialogOpen()) this.chooseFile(id);
  }

  setDialog(dialog: WindowState["dialog"]) {
    this.#set({ dialog });
  }

  showVersions(versionsOf: WindowState["versionsOf"]) {
    this.#set({ versionsOf });
  }

  closePhoto() {
    this.#set({ shellPhoto: null });
  }

  async #open(asked: Promise<DocumentView | null>) {
    const view = await asked;
    if (view) await this.loadEditor(view.model.kind);
    this.show(view);
  }

  readonly show = (view: DocumentView | null) => {
    if (!view) return;
    // Whoever has looked at it already may have gone elsewhere since.
    if (this.files.get(view.id)?.isOpening) return this.files.store(view);
    this.#showAfterDialogs(view.name, () => {
      this.files.store(view);
      this.chooseFile(view.id);
    });
  };

  /** Whoever is in a dialog stays there, and so does the place that it belongs to. */
  #showAfterDialogs(name: string, show: () => void) {
    const report = this.messages.at("waiting files");
    whenNoDialog(() => {
      report("");
      show();
    });
    const tell = () => {
      if (isDialogOpen()) report(`“${name}” opens when you close this dialog.`, "news");
    };
    if (isDialogOpen()) setTimeout(tell); // the one that opened it may be closing
  }

  /** `show` follows when the file is open. */
  #lookAt(view: DocumentView) {
    if (isDialogOpen()) return;
    const { section, active } = this.#state;
    this.#before = { section, active };
    this.files.store(view);
    this.chooseFile(view.id);
  }

  /** The file was refused: the window is as it was before. */
  #endLook(id: string) {
    if (!this.files.get(id)?.isOpening) return;
    this.files.drop(id);
    if (this.#state.active === id) this.#set(this.#before);
  }

  showMerged(views: DocumentView[]) {
    for (const view of views) this.files.store(view);
    if (views[0]) this.chooseFile(views[0].id);
  }

  /** Without a kind, the one that belongs to the section. */
  createFile(kind: DocumentKind = this.#sectionKind()) {
    return this.run(() => this.#open(this.#tamwick.request("new", { kind })));
  }

  createFromTemplate(id: string) {
    return this.run(() => this.#open(this.#tamwick.request("newTemplate", { id })));
  }

  openFile() {
    const kind = this.#sectionKind();
    return this.run(() => this.#open(this.#tamwick.request("open", { kind })));
  }

  openFromWorkspace(path: string) {
    return this.run(() => this.#open(this.#tamwick.request("openWorkspace", { path })));
  }

  /** The draft of an open file is older than what its tab holds. */
  recover(id: string) {
    return this.run(async () => {
      if (this.files.get(id)) this.chooseFile(id);
      else await this.#open(this.#tamwick.request("recover", { id }));
    });
  }

  save(saveAs = false) {
    return this.run(async () => {
      const file = this.#activeSummary();
      // Nothing can have been changed in a file that is still being opened.
      if (file && !file.isOpening) await this.#saveFile(file.id, saveAs);
    });
  }

  print(mode: PrintMode, options: PrintOptions = {}) {
    return this.run(async () => {
      const id = this.#activeSummary()?.id;
      if (!id) return;
      const { model } = await this.files.prepare(id);
      const printed = await this.#tamwick.request("print", { id, model, mode, options });
      if (printed && "path" in printed) this.report(`PDF saved: ${printed.path}`, "news");
    });
  }

  exportDocument(id: string, format: string) {
    return this.run(async () => {
      const { model } = await this.files.prepare(id);
      const written = await this.#tamwick.request("exportDocument", { id, model, format });
      if (written) this.report(`Document exported: ${written.path}`, "news");
    });
  }

  exportSpreadsheet(id: string, format: string, options: DelimitedOptions) {
    return this.run(async () => {
      const { model } = await this.files.prepare(id);
      const written = isDelimitedFormat(format)
        ? await this.#tamwick.request("exportDelimited", { id, model, format, options })
        : await this.#tamwick.request("exportSpreadsheet", { id, model, format, options });
      const what = format === "xlt" ? "Template" : "Data";
      if (written) this.report(`${what} exported: ${written.path}`, "news");
    });
  }

  saveAsTemplate(name: string, target: "gallery" | "office") {
    return this.run(async () => {
      const id = this.#activeSummary()?.id;
      if (!id) return;
      const { model } = await this.files.prepare(id);
      if (target === "gallery") {
        await this.#tamwick.request("saveTemplate", { id, name, model });
        this.#closeTemplateDialog();
        this.report("Template saved. Find it in Templates.", "news");
        return;
      }
      const written = await this.#tamwick.request("exportTemplate", { id, name, model });
      if (!written) return;
      this.#closeTemplateDialog();
      this.report(`Template saved: ${written.path}`, "news");
    });
  }

  /** Whoever didn't wait may be in another dialog by now. */
  #closeTemplateDialog() {
    if (this.#state.dialog === "template") this.setDialog(null);
  }

  /** Asks first where changes are not saved and no choice is given. */
  close(id: string, choice?: CloseChoice) {
    return this.run(() => this.#closeFile(id, choice));
  }

  cancelClose() {
    this.#set({ closing: null });
  }

  /** The answer "Save file" to "Keep your changes". */
  saveAndClose(id: string) {
    this.chooseFile(id);
    return this.run(async () => {
      if (await this.#saveFile(id, false)) await this.#closeFile(id);
    });
  }

  /** Before the window closes. A refused draft keeps it open and shows its file. */
  async flushAll() {
    const failed = await this.files.flushAll();
    if (!failed) return leaveDialogs();
    if (failed.id) this.chooseFile(failed.id);
    throw failed.failure;
  }

  setFullScreen(enabled: boolean) {
    return this.run(async () => {
      await this.#tamwick.request("fullscreen", { enabled });
      await this.refreshStatus();
    });
  }

  toggleToolbar() {
    this.#set({ toolbarShown: !this.#state.toolbarShown });
  }

  ask(command: "pdfCancel" | "feedback" | "website") {
    return this.run<unknown>(() => this.#tamwick.request(command));
  }

  async #saveFile(id: string, saveAs: boolean) {
    const saved = await this.files.save(id, saveAs);
    await this.refreshStatus();
    return saved;
  }

  async #closeFile(id: string, choice?: CloseChoice) {
    const outcome = await this.files.close(id, choice);
    if (outcome !== "closed") {
      this.#set({ closing: { id, ...outcome } });
      return;
    }
    const { active, closing } = this.#state;
    this.#set({
      active: active === id ? null : active,
      closing: closing?.id === id ? null : closing, // another file may ask by now
    });
    await this.refreshStatus();
  }

  #sectionKind(): DocumentKind {
    return this.#state.section === "spreadsheets" ? "workbook" : "document";
  }

  #activeSummary() {
    return this.#state.files.find((file) => file.id === this.#state.active && !file.isClosing);
  }

  #setStatus(status: ZezavavStatus) {
    const before = this.#state.status;
    const switched = before?.fullScreen !== status.fullScreen;
    this.#set({ status, toolbarShown: switched ? false : this.#state.toolbarShown });
  }

  /** One after the other, also when several are handed over at once. */
  #takeShellFiles() {
    makeWay();
    this.#shellFiles = (this.#shellFiles ?? Promise.resolve()).then(async () => {
      try {
        let file: ShellFile | null;
        while ((file = await this.#tamwick.request("nextShellFile"))) {
          if ("session" in file && file.session) await this.loadEditor(file.session.model.kind);
          this.#showShellFile(file);
        }
      } catch (failure) {
        this.report(failureMessage(failure));
      }
    });
  }

  #showShellFile(file: ShellFile) {
    if ("error" in file) this.report(file.error);
    else if ("session" in file) this.show(file.session);
    else if ("row" in file) {
      const section = isDialogOpen() ? this.#state.section : "photos";
      this.#set({ section, shellPhoto: file.row });
    } else {
      this.#showAfterDialogs(nameOf(file), () =>
        this.#set({ section: file.kind, shellMedia: file }),
      );
    }
  }

  #summarise() {
    const known = new Map(this.#state.files.map((file) => [file.id, file]));
    const files = this.files.all().map((file) => {
      const { model, ...rest } = file;
      const dirty = !this.files.isSaved(file.id);
      const isClosing = this.files.isClosing(file.id);
      const name = strangersLine(rest.name);
      const summary: FileSummary = { ...rest, name, dirty, kind: model.kind, isClosing };
      const old = known.get(file.id);
      return old && isSame(old, summary) ? old : summary;
    });
    const isUnchanged =
      files.length === known.size && files.every((file, i) => file === this.#state.files[i]);
    if (!isUnchanged) this.#set({ files });
  }

  #set(changes: Partial<WindowState>) {
    this.#state = { ...this.#state, ...changes };
    for (const listener of this.#listeners) listener();
  }
}

const nameOf = ({ rows, id }: ShellMedia) => rows.find((row) => row.id === id)!.name;

function isSame(a: FileSummary, b: FileSummary) {
  const names = Object.keys({ ...a, ...b }) as (keyof FileSummary)[];
  return names.every((name) => a[name] === b[name]);
}
