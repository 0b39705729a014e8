// Mail merge: one document for each recipient of a list that the user chooses.

import path from "node:path";
import type { Zezavav } from "../app/zezavav";
import type { ExportCommands } from "../bridge/commands";
import { readRegularFile } from "../files/read-regular-file";
import type { DocumentView } from "../model/document-session";
import { chooseFile, examineFile } from "./chosen-files";
import { openDrafts } from "./open-drafts";

const mostRecipients = 25;
const largestRecipientFile = 1024 * 1024; // bytes

/** Nothing when the user cancelled. */
export async function mergeLetters(
  zezavav: Zezavav,
  { id, model: template }: ExportCommands["mailMerge"]["payload"],
): Promise<DocumentView[] | null> {
  const { services, shell, store, window } = zezavav;
  store.validate(id, template);
  const session = store.session(id);
  if (session.source || session.macros || template.kind !== "document")
    throw new Error("Use a native document template for mail merge.");

  const file = await chooseFile(zezavav, "Choose recipients", {
    name: "Recipient data",
    extensions: ["csv", "tsv"],
  });
  if (!file) return null;
  const expected = examineFile(file, largestRecipientFile, "Choose a recipient file up to 1 MiB.");
  const text = services.delimitedText.decodeDelimited(readRegularFile(file, { expected }));
  const delimiter = path.extname(file).toLowerCase() === ".tsv" ? "\t" : undefined;
  const [headings = [], ...rows] = services.delimitedText.parseDelimited(text, delimiter);
  if (rows.length > mostRecipients) throw new Error("Merge up to 25 recipients per batch.");
  const merged = services.documentTools.mergeDocument(template, headings, rows);
  for (const document of merged) store.validateModel(document);

  const answer = await shell.dialogs.ask({
    title: "Create merged documents",
    message: `Create ${merged.length} separate documents?`,
    detail: `Recipient columns: ${headings.join(", ")}. The original template and recipient file will remain unchanged.`,
    buttons: ["Create documents", "Cancel"],
    defaultButton: 1,
    cancelButton: 1,
    window,
  });
  if (answer !== 0) return null;
  const copySources = [...store.copySources(id), path.resolve(file)];
  const { name } = path.parse(session.name);
  return openDrafts(
    store,
    merged.map((model, index) => ({ model, name: `${name} ${index + 1}`, copySources })),
  );
}
