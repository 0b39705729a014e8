// New files from templates, and templates from open files.

import path from "node:path";
import type { TemplateCommands } from "../bridge/commands";
import { atomicFile } from "../files/atomic-file";
import { explained } from "../files/explained";
import type { DocumentModel } from "../model/document-model";
import { safeName } from "../model/text/safe-name";
import type { Services } from "../services/services";
import { chooseTarget } from "./choose-target";
import type { Handlers } from "./handlers";

export const templateCommands: Handlers<TemplateCommands> = {
  templates: ({ services }) => services.templateLibrary.list(),

  async newTemplate({ services, store }, { id }) {
    const templates = services.templateLibrary;
    if (id.startsWith("file:")) return store.open(templates.fileTemplatePath(id));
    const { model, name } = templates.get(id);
    return store.createFromModel(model, name);
  },

  saveTemplate({ services, store }, { id, model, name }) {
    const session = store.session(id);
    store.validate(id, model);
    if (session.source || session.macros)
      throw new Error(
        "Imported files retain their source archive. Create a new local document to save a template.",
      );
    return services.templateLibrary.save(name, model);
  },

  async exportTemplate(zezavav, { id, model, name = "Template" }) {
    const { services, store } = zezavav;
    const session = store.session(id);
    store.validate(id, model);
    const hasMacros = session.macros !== undefined;
    if (session.source && !hasMacros)
      throw new Error(
        "Imported files retain their source archive. Create a new local file to export a template.",
      );
    if (model.kind === "text") throw new Error("Choose a document or spreadsheet.");

    const extension = templateExtension(model.kind, hasMacros);
    const proposed = safeName(String(name), {
      replacement: "",
      longest: 100,
      otherwise: "Template",
    });
    const target = await chooseTarget(zezavav, {
      title: "Save Office template",
      path: path.join(store.workspace, "Templates", `${proposed}.${extension}`),
      filter: { name: `${extension.toUpperCase()} template`, extension },
      refusal: `Use .${extension} for this template.`,
    });
    if (!target) return null;
    store.assertSeparateCopy(id, target);
    const bytes = hasMacros
      ? await store.serialize(id, model, { macroTemplate: true })
      : await writeOfficeTemplate(services, model);
    try {
      atomicFile(target, bytes);
    } catch (error) {
      throw explained(error, "Your open file is unchanged.");
    }
    return { path: target };
  },
};

function templateExtension(kind: "document" | "workbook", hasMacros: boolean): string {
  if (kind === "document") return hasMacros ? "dotm" : "dotx";
  return hasMacros ? "xltm" : "xltx";
}

/** A DOTX or XLTX package of a model without a source. */
async function writeOfficeTemplate(services: Services, model: DocumentModel): Promise<Uint8Array> {
  const { officeTemplateKind } = services.officePackages;
  switch (model.kind) {
    case "document": {
      const { writeRichDocument } = services.documentTools;
      return officeTemplateKind(await writeRichDocument(model), "document", true).bytes;
    }
    case "workbook": {
      const { writeWorkbook } = services.workbookTools;
      return officeTemplateKind(writeWorkbook(model), "workbook", true).bytes;
    }
    case "text":
      throw new Error("Choose a document or spreadsheet template.");
  }
}
