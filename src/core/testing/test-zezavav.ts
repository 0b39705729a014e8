// The main process in a folder of its own, with a platform and services that the
// test plays.

import path from "node:path";
import { fakeShell } from "../../shell/testing/fake-shell";
import { applicationAddress } from "../app/application-page";
import { createZezavav, type Handover, type Zezavav } from "../app/zezavav";
import type { Commands } from "../bridge/commands";
import { dispatch } from "../commands/dispatch";
import { scratchFolder } from "../files/testing/scratch-folder";
import type { DocumentContent, DocumentModel, WorkbookContent } from "../model/document-model";
import type { Services } from "../services/services";
import type { KindFormat, OfficePackages, StoreFormats } from "../store/contract";
import { DocumentStore } from "../store/document-store";

type Parts = { services?: Partial<Services>; formats?: StoreFormats };

export function testZezavav({ services = {}, formats = fakeFormats }: Parts = {}) {
  const folder = scratchFolder();
  const shell = fakeShell<Handover>(folder);
  shell.openWindow({ title: "", width: 1380, height: 920, colour: "#edf1f6" });
  const [window] = shell.windows;
  window.address = applicationAddress;
  const store = new DocumentStore(shell.dataDirectory, path.join(folder, "workspace"), formats);
  const zezavav: Zezavav = createZezavav({
    version: "1.0.0",
    shell,
    window,
    store,
    services: { ...quietServices, ...services } as Services,
    serverMode: { music: false, video: false },
    addresses: { website: "", feedback: "" },
  });
  return {
    folder,
    shell,
    store,
    window,
    zezavav,
    run: <Name extends keyof Commands>(command: Name, payload: Commands[Name]["payload"]) =>
      dispatch(zezavav, command, payload) as Promise<Commands[Name]["result"]>,
  };
}

const nothing = () => {};

/** What every application asks of its services, with nothing paired, queued or running. */
const quietServices: Partial<Services> = {
  attachments: fake({ bind: nothing, clear: nothing }),
  connection: fake({
    generation: 0,
    view: () => fake({ paired: false }),
    close: nothing,
  }),
  detachedVideo: fake({ state: () => fake({ open: false }), close: nothing }),
  media: fake({ close: nothing }),
  organizer: fake({
    context: () => fake({ key: "local" }),
    close: nothing,
  }),
  pdfImport: fake({ active: false, cancel: () => false }),
  printing: fake({ close: nothing }),
  serverMedia: fake({ clear: () => [], context: nothing }),
  vba: fake({ reset: nothing, close: nothing }),
  workspaceActions: fake({ needsRecovery: async () => false }),
  workspaceFiles: fake({ close: nothing }),
};

/** Only as much of a service as the test needs. */
export function fake<Service>(part: Partial<NoInfer<Service>>): Service {
  return part as Service;
}

export const text = (content: string): DocumentModel => ({ kind: "text", text: content });

export const documentOf = (title: string): DocumentContent => ({
  kind: "document",
  doc: { type: "doc" },
  title,
});

export const workbook: WorkbookContent = { kind: "workbook", sheets: [{ name: "Sheet1" }] };

/** A package format whose files are the model's JSON. */
function jsonFormat<Model extends DocumentModel>(blank: Model): KindFormat<Model> {
  return {
    blank: () => blank,
    check: (model) => model,
    isUnchanged: (source, edited) => source === edited,
    read: (archive) => ({
      model: JSON.parse(Buffer.from(archive).toString()) as Model,
      editable: true,
    }),
    write: (model) => Buffer.from(JSON.stringify(model)),
    renewsSource: true,
  };
}

const fakeFormats: StoreFormats = {
  document: jsonFormat(documentOf("")),
  workbook: jsonFormat(workbook),
  packages: fake<OfficePackages>({
    readAside: async () => new Map(),
    normalizeStrictOffice: (bytes) => ({ bytes, files: new Map(), strict: false }),
  }),
  readers: fake({}),
};
