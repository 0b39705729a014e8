// A main process made of a few records, so that screens run in a plain browser
// and in tests. It keeps open files, drafts and saves in memory and has a short
// answer for what every screen needs; a test or a new screen gives its own answers
// for the commands it is about.

import type {
  CommandName,
  CommandPayload,
  CommandResult,
  ShellFile,
} from "../../core/bridge/commands";
import type { Tamwick } from "../../core/bridge/tamwick";
import { kindSuffix, type DocumentKind, type DocumentModel } from "../../core/model/document-model";
import type { DocumentView } from "../../core/model/document-session";
import type { MailView } from "../../core/model/mail";
import { mailFolderItems } from "../../core/model/mail-folders";
import type { VideoWindowState } from "../../core/model/media";
import { modules, type ZezavavStatus } from "../../core/model/zezavav-status";
import { blankWorkbook } from "../../workbook/model/workbook-model";

type Answers = {
  [Name in CommandName]?: (
    payload: CommandPayload<Name>,
  ) => CommandResult<Name> | Promise<CommandResult<Name>>;
};

export type FakeTamwick = Tamwick & {
  /** Everything that was asked, oldest first. */
  requests: { command: CommandName; payload: Record<string, unknown> }[];
  /** The open files as the main process knows them. */
  files: Map<string, DocumentView>;
  /** Changed at will; `sendStatus` tells the page. */
  status: ZezavavStatus;
  sendStatus(changes?: Partial<ZezavavStatus>): void;
  /** A file from the system or a second start. */
  handOver(file: ShellFile): void;
  /** A file that is still being opened. Without a view, it did not open. */
  firstLook(id: string, view?: DocumentView): void;
  /** What the main process tells of the film's own window. */
  sendVideoWindow(state: VideoWindowState): void;
  /** What happens before the window closes. */
  flush(): Promise<void>;
  /** The question that then comes for each unsaved file. */
  askAbout(id: string): void;
  /** Replaces answers while the page runs. */
  answer(answers: Answers): void;
};

export function fakeTamwick(given: Answers = {}): FakeTamwick {
  const files = new Map<string, DocumentView>();
  const drafts = new Map<string, DocumentView>();
  const requests: FakeTamwick["requests"] = [];
  const waiting: ShellFile[] = [];
  const listeners = {
    shellOpen: new Set<() => void>(),
    firstLook: new Set<(view: DocumentView) => void>(),
    lookEnded: new Set<(id: string) => void>(),
    status: new Set<(status: ZezavavStatus) => void>(),
    videoWindow: new Set<(state: VideoWindowState) => void>(),
    flush: new Set<() => void | Promise<void>>(),
    askedAbout: new Set<(id: string) => void>(),
  };
  let count = 0;

  function show(name: string, model: DocumentModel, changes: Partial<DocumentView> = {}) {
    const view: DocumentView = {
      id: `file-${(count += 1)}`,
      path: "",
      name,
      model,
      editable: true,
      reason: "",
      imported: false,
      dirty: false,
      extension: kindSuffix(model.kind),
      macrosPreserved: false,
      macrosExecuted: false,
      ...changes,
    };
    files.set(view.id, view);
    return view;
  }

  function file(id: string) {
    const view = files.get(id);
    if (!view) throw new Error("This document is no longer open.");
    return view;
  }

  const answers: Answers = {
    state: () => fake.status,
    clipboard: () => true,
    canCheckSpelling: () => true,
    spellings: () => null,
    fullscreen: ({ enabled }) => {
      fake.sendStatus({ fullScreen: enabled });
      return { enabled };
    },
    new: ({ kind }) => show(`Untitled${kindSuffix(kind)}`, blankModel(kind)),
    open: () =>
      show(
        "Notes.txt",
        { kind: "text", text: "A line.\r\nAnother line.\r\n" },
        {
          path: `${fake.status.workspace}/Documents/Notes.txt`,
        },
      ),
    nextShellFile: () => waiting.shift() ?? null,
    validate: () => true,
    draft: ({ id, model, unfinished }) => {
      if (!model) drafts.delete(id);
      if (!model) return { dirty: false };
      const view = { ...file(id), model, dirty: true };
      if (!unfinished) files.set(id, view);
      drafts.set(id, view);
      return { dirty: true };
    },
    save: ({ id, model }) => {
      const view = file(id);
      const path = view.path || `${fake.status.workspace}/Documents/${view.name}`;
      const saved = { ...view, model, path, dirty: false, savedAt: Date.now() };
      files.set(id, saved);
      drafts.delete(id);
      return saved;
    },
    closeDocument: ({ id, discardChanges }) => {
      const view = file(id);
      if (discardChanges) drafts.delete(id);
      files.delete(id);
      const recovery = fake.status.recovery.filter((item) => item.id !== id);
      if (drafts.has(id)) recovery.unshift({ id, name: view.name, updated: Date.now() });
      fake.status = { ...fake.status, recovery };
      return true;
    },
    recover: ({ id }) => {
      const draft = files.get(id) ?? drafts.get(id);
      if (!draft) throw new Error("Invalid recovery item.");
      files.set(id, draft);
      return draft;
    },
    fileVersions: () => [{ id: "version-1", bytes: 512, created: Date.now() - 86_400_000 }],
    fileVersionOpen: ({ id }) => {
      const view = file(id);
      return show(view.name.replace(/(\.\w+)?$/, " - recovered version$1"), view.model, {
        dirty: true,
      });
    },
    templates: () => ({ entries: [], warnings: 0 }),
    mailView: () => emptyMail,
    mailRefresh: () => emptyMail,
    externalLink: () => true,
    website: () => true,
    feedback: () => true,
    wrongWords: () => [],
    ...given,
  };

  const fake: FakeTamwick = {
    requests,
    files,
    status: calmStatus(),
    sendStatus(changes = {}) {
      fake.status = { ...fake.status, ...changes };
      for (const listener of listeners.status) listener(fake.status);
    },
    handOver(shellFile) {
      waiting.push(shellFile);
      for (const listener of listeners.shellOpen) listener();
    },
    firstLook(id, view) {
      if (view) for (const listener of listeners.firstLook) listener({ ...view, id });
      else for (const listener of listeners.lookEnded) listener(id);
    },
    sendVideoWindow(state) {
      for (const listener of listeners.videoWindow) listener(state);
    },
    async flush() {
      for (const listener of listeners.flush) await listener();
    },
    askAbout(id) {
      for (const listener of listeners.askedAbout) listener(id);
    },
    answer: (more) => void Object.assign(answers, more),
    async request(command, ...[payload]) {
      const asked = (payload ?? {}) as CommandPayload<typeof command>;
      requests.push({ command, payload: asked as Record<string, unknown> });
      const answer = answers[command];
      if (!answer) throw new Error(`The test answers no “${command}”.`);
      return answer(asked);
    },
    onFirstLook: (callback) => subscribe(listeners.firstLook, callback),
    onLookEnded: (callback) => subscribe(listeners.lookEnded, callback),
    onShellOpen: (callback) => subscribe(listeners.shellOpen, callback),
    onStatus: (callback) => subscribe(listeners.status, callback),
    onFlush: (callback) => subscribe(listeners.flush, callback),
    onAskedAbout: (callback) => subscribe(listeners.askedAbout, callback),
    onVideoWindowChange: (callback) => subscribe(listeners.videoWindow, callback),
  };
  return fake;
}

function subscribe<Listener>(listeners: Set<Listener>, listener: Listener) {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

function blankModel(kind: DocumentKind): DocumentModel {
  switch (kind) {
    case "text":
      return { kind, text: "" };
    case "document":
      return { kind, doc: { type: "doc" } };
    case "workbook":
      return blankWorkbook();
  }
}

const emptyMail: MailView = {
  autoImages: false,
  items: [],
  page: { loaded: 0, total: 0, hasMore: false, cacheLimitReached: false, consistentPaging: false },
  folders: mailFolderItems(),
  drafts: [],
  outbox: [],
  status: "",
  account: "local",
  local: true,
};

/** A new installation: nothing is paired, nothing waits. */
function calmStatus(): ZezavavStatus {
  return {
    version: "1.0.0",
    workspace: "/home/ada/Documents/Tamwick",
    connection: {
      origin: "",
      localAddress: "",
      networkPolicy: "home",
      remoteFolder: "Tamwick",
      workspace: "/home/ada/Documents/Tamwick",
      selections: [{ path: "", mode: "two-way" }],
      generation: 0,
      paired: false,
      libraryAccess: false,
      pendingMove: null,
      status: { state: "local", message: "Files are saved on this computer.", lastSync: null },
      homeAvailable: false,
    },
    recovery: [],
    pdfImporting: false,
    fullScreen: false,
    modules,
  };
}
