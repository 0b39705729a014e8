// Macros of open files: run, brought in and out as source files, and saved as an
// edited copy of the file that holds them.

import { existsSync } from "node:fs";
import path from "node:path";
import type { Zezavav } from "../app/zezavav";
import { broadcast } from "../app/status";
import type { MacroCommands } from "../bridge/commands";
import { isOneFile } from "../files/is-one-file";
import { readRegularFile } from "../files/read-regular-file";
import { sha256 } from "../files/sha256";
import type { DocumentModel } from "../model/document-model";
import type { DocumentView } from "../model/document-session";
import { chooseFile, chooseFiles } from "./chosen-files";
import { chooseTarget } from "./choose-target";
import type { Handlers } from "./handlers";
import { asSaveJob, kindFolder } from "./save-file";
import { keepTypedMacros, typedMacros } from "./typed-macros";

const largestSource = 512 * 1024; // bytes

const classHeader = "VERSION 1.0 CLASS\nBEGIN\n  MultiUse = -1  'True\nEND\n";

export const macroCommands: Handlers<MacroCommands> = {
  async vbaInspect({ services, store }, { id, ...source }) {
    const found = await services.vba.inspect(id, source);
    const typed = typedMacros(store, store.session(id));
    return typed ? { ...found, typed } : found;
  },
  vbaKeepTyped: ({ store }, { id, typed }) => keepTypedMacros(store, store.session(id), typed),
  vbaRun: ({ services }, { id, ...run }) => services.vba.run(id, run),
  vbaApply: ({ services }, { id, token }) => services.vba.apply(id, token),
  vbaCancel: ({ services }, { id }) => services.vba.cancel(id),
  vbaReset: ({ services }, { id }) => services.vba.reset(id),

  async vbaImport(zezavav) {
    const { readVbaSourceFile } = zezavav.services.vbaSourceFiles;
    const filter = { name: "UTF-8 VBA source", extensions: ["bas"] };
    const file = await chooseFile(zezavav, "Open Tamwick VBA source", filter);
    return file ? { source: readVbaSourceFile(file) } : null;
  },

  async vbaProjectImport(zezavav) {
    const { readVbaProjectSources } = zezavav.services.vbaSourceFiles;
    const filter = { name: "UTF-8 VBA modules and classes", extensions: ["bas", "cls"] };
    const files = await chooseFiles(zezavav, "Open Tamwick VBA project sources", filter);
    return files ? { modules: readVbaProjectSources(files) } : null;
  },

  async vbaExport(zezavav, { source, type, moduleName = "TamwickMacro" }) {
    const { writeVbaSourceFile } = zezavav.services.vbaSourceFiles;
    if (
      typeof source !== "string" ||
      source.includes("\0") ||
      Buffer.byteLength(source) > largestSource
    )
      throw new Error("Use UTF-8 VBA source up to 512 KiB.");
    if (!/^[A-Za-z_][A-Za-z0-9_]{0,254}$/.test(moduleName))
      throw new Error("Use a valid VBA module name.");
    const classModule = type === "class";
    const extension = classModule ? "cls" : "bas";
    const { store } = zezavav;
    const target = await chooseTarget(zezavav, {
      title: "Save Tamwick VBA source",
      path: path.join(store.workspace, "Macros", `${moduleName}.${extension}`),
      filter: { name: "UTF-8 VBA source", extension },
      refusal: `Use .${extension} for this module.`,
    });
    if (!target) return null;
    return writeVbaSourceFile(target, classModule ? asClassModule(source, moduleName) : source, {
      classModule,
      commitCopy: (file, bytes) =>
        store.commitCopy(file, bytes, { maxPreviousBytes: largestSource }),
    });
  },

  vbaProjectSaveCopy(zezavav, { id, changes, model }) {
    return asSaveJob(zezavav, id, "Wait for this file to finish saving.", () =>
      saveProjectCopy(zezavav, id, changes, model),
    );
  },
};

/** The text of an exported class, as other programs write and read it. */
function asClassModule(source: string, name: string): string {
  const isNamed = /^Attribute VB_Name\s*=/im.test(source);
  return `${classHeader}${isNamed ? "" : `Attribute VB_Name = "${name}"\n`}${source}`;
}

async function saveProjectCopy(
  zezavav: Zezavav,
  id: string,
  changes: unknown[],
  latest: DocumentModel | undefined,
): Promise<DocumentView | null> {
  const { services, store } = zezavav;
  const { vba } = services;
  const { archive, snapshot, model } = await vba.prepareSourceCopy(id, changes, { model: latest });
  const target = await chooseProjectCopy(zezavav, id);
  if (!target) return null;

  const expectedHash = existsSync(target) ? sha256(readRegularFile(target)) : null;
  vba.assertSourceCopyCurrent(id, snapshot);
  const bytes = await store.serialize(id, model, { macroArchive: archive });
  vba.assertSourceCopyCurrent(id, snapshot);
  store.commitCopy(target, bytes, { expectedHash });
  const copy = await store.open(target);
  broadcast(zezavav);
  return copy;
}

async function chooseProjectCopy(zezavav: Zezavav, id: string): Promise<string | undefined> {
  const { store } = zezavav;
  const session = store.session(id);
  const extension = store.view(session).extension.slice(1);
  const folder = session.path
    ? path.dirname(session.path)
    : path.join(store.workspace, kindFolder(session.model));
  const chosen = await chooseTarget(zezavav, {
    title: "Save edited VBA project copy",
    path: path.join(folder, `${path.parse(session.name).name} - VBA copy.${extension}`),
    filter: { name: `${extension.toUpperCase()} file`, extension },
    refusal: `Use .${extension} for this copy.`,
  });
  if (!chosen) return undefined;
  const target = path.resolve(chosen);
  const isOpen = [...store.sessions.values()].some(
    ({ path: open }) =>
      open && (open.toLowerCase() === target.toLowerCase() || isOneFile(open, target)),
  );
  if (isOpen) throw new Error("Choose a separate file for the edited VBA copy.");
  return target;
}
