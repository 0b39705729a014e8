// What new files can start from: the built-in templates, those that the user saved from open
// files, and Office templates in the same folder. The folder is looked at afresh each time, so
// that files put there by hand show up, but what hasn't changed is not read again.

import type { Stats } from "node:fs";
import { readdir } from "node:fs/promises";
import path from "node:path";
import { atomicFile } from "../../core/files/atomic-file";
import { modelJson } from "../../core/files/model-json";
import { entryAt } from "../../core/files/entry-at";
import { explained } from "../../core/files/explained";
import { makeFolder } from "../../core/files/make-folder";
import { quietly } from "../../core/files/quietly";
import { isSameFile } from "../../core/files/read-regular-file";
import { safePath } from "../../core/files/safe-path";
import type { DocumentModel } from "../../core/model/document-model";
import type { TemplateEntry, TemplateList } from "../../core/model/template";
import { userLanguage } from "../../core/model/user-language";
import type { TemplateLibrary as Library } from "../../core/services/content";
import { takeTurns } from "../../workspace/turns";
import { readPersonalTemplate, templateName, type PersonalTemplate } from "./personal-template";
import { builtInTemplate, builtInTemplates } from "./template-catalog";

const folderName = "Templates"; // in the workspace
const personalSuffix = ".tamwick-template.json";
const mostPersonal = 1_000; // Office templates among them
const largestOfficeTemplate = 10 * 1024 * 1024; // bytes

const officeTemplate = /\.(?:dot|dotx|dotm|(?<excel>xlt|xltx|xltm))$/i;
const personalId = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;

/** Throws a sentence for the user. */
type CheckModel = (model: DocumentModel) => unknown;

/** What was read of a file, and which one that was. Nothing where it is no template. */
type KnownFile = { file: Stats; entry: TemplateEntry | undefined };

type Turn = ReturnType<typeof takeTurns>;

/** Whatever is wrong with the user's folder: the built-in templates work. */
export class TemplateLibrary implements Library {
  readonly #workspace: string;
  readonly #folder: string;
  readonly #checkModel: CheckModel;
  /** By their names. */
  readonly #known = new Map<string, KnownFile>();

  constructor(workspace: string, checkModel: CheckModel) {
    this.#workspace = workspace;
    this.#folder = path.join(workspace, folderName);
    this.#checkModel = checkModel;
    // Listing and saving say what is wrong with the folder.
    quietly(() => makeFolder(this.#folder));
  }

  async list(): Promise<TemplateList> {
    const entries = builtInTemplates();
    const all = await this.#names().catch(() => undefined);
    if (!all) return { entries, warnings: 1 };
    const names = all.slice(0, mostPersonal);
    const own: TemplateEntry[] = [];
    const yourTurn = takeTurns();
    for (const name of names) {
      const entry = await this.#entry(name, yourTurn);
      if (entry) own.push(entry);
      await yourTurn();
    }
    own.sort((one, other) => byName.compare(one.name, other.name));
    return { entries: [...entries, ...own], warnings: names.length - own.length };
  }

  fileTemplatePath(id: string): string {
    const [, name = ""] = /^file:([^/]+)$/.exec(id) ?? [];
    if (!officeTemplate.test(name)) throw new Error("Invalid Office template.");
    return safePath(this.#workspace, `${folderName}/${name}`);
  }

  get(id: string): { name: string; model: DocumentModel } {
    if (typeof id !== "string") throw new Error("Choose a template.");
    if (!id.startsWith("personal:")) return builtInTemplate(id);
    const template = this.#personal(id.slice("personal:".length));
    this.#checkModel(template.model);
    return template;
  }

  async save(given: string, model: DocumentModel): Promise<string> {
    const name = templateName(given);
    this.#checkModel(model);
    try {
      this.#assertUsableFolder();
      if (await this.#isFull()) throw new Error("The personal template library is full.");
      const id = crypto.randomUUID();
      const start = JSON.stringify({ version: 1, id, name }).slice(0, -1);
      const json = [Buffer.from(`${start},"model":`), ...modelJson(model), Buffer.from("}")];
      atomicFile(this.#file(id), json);
      return `personal:${id}`;
    } catch (error) {
      throw explained(error, "Your open file is unchanged.");
    }
  }

  #personal(id: string): PersonalTemplate {
    return readPersonalTemplate(this.#file(id), id);
  }

  #file(id: string): string {
    if (!personalId.test(id)) throw new Error("Invalid personal template.");
    return safePath(this.#workspace, `${folderName}/${id}${personalSuffix}`);
  }

  /** Those of all files that look like templates. None while there is no folder. */
  async #names(): Promise<string[]> {
    if (!entryAt(this.#folder)) return [];
    const names = await readdir(safePath(this.#workspace, folderName));
    return names.filter((name) => name.endsWith(personalSuffix) || officeTemplate.test(name));
  }

  /** Nothing for a file that is no template. */
  async #entry(name: string, yourTurn: Turn): Promise<TemplateEntry | undefined> {
    const file = this.#found(name);
    if (!file) return undefined;
    const known = this.#known.get(name);
    if (known && isSameFile(known.file, file)) return known.entry;
    const entry = await this.#read(name, file, yourTurn).catch(() => undefined);
    this.#known.set(name, { file, entry });
    return entry;
  }

  #found(name: string): Stats | undefined {
    try {
      return entryAt(safePath(this.#workspace, `${folderName}/${name}`));
    } catch {
      return undefined; // not every name is one that the workspace takes
    }
  }

  async #read(name: string, file: Stats, yourTurn: Turn): Promise<TemplateEntry> {
    if (officeTemplate.test(name)) return officeEntry(name, file);
    const template = this.#personal(name.slice(0, -personalSuffix.length));
    await yourTurn(); // a long model takes its time to be read, and again to be checked
    this.#checkModel(template.model);
    return personalEntry(template);
  }

  async #isFull(): Promise<boolean> {
    // There can't be more templates than files, and those needn't be read to be counted.
    if ((await this.#names()).length < mostPersonal) return false;
    const { entries } = await this.list();
    return entries.filter(({ source }) => source === "personal").length >= mostPersonal;
  }

  #assertUsableFolder() {
    const folder = entryAt(this.#folder);
    if (!folder || folder.isDirectory()) return;
    const what = folder.isSymbolicLink() ? "a link" : "a file";
    throw new Error(
      `“${folderName}” in your Tamwick folder is ${what}. Rename it, and your templates can be saved in a folder of that name.`,
    );
  }
}

const byName = new Intl.Collator(userLanguage, { numeric: true });

function personalEntry({ id, name, model }: PersonalTemplate): TemplateEntry {
  return {
    id: `personal:${id}`,
    name,
    description: "Your saved template",
    kind: model.kind,
    source: "personal",
  };
}

function officeEntry(filename: string, file: Stats): TemplateEntry {
  if (!file.isFile() || file.size > largestOfficeTemplate)
    throw new Error("This template is not a regular supported file.");
  const isExcel = officeTemplate.exec(filename)!.groups!.excel !== undefined;
  return {
    id: `file:${filename}`,
    name: path.parse(filename).name,
    description: isExcel ? "Excel template" : "Word template",
    kind: isExcel ? "workbook" : "document",
    source: "personal",
  };
}
