// Makes an open file again from its draft, with the packages that a save of it
// needs. Everything is checked as if it came from outside, because days and
// crashes may lie between. A draft that is refused stays as it is.

import { isOriginalPath, mostOriginals, snapshotCopySources } from "../files/copy-destination";
import type { DocumentSession, SourcePackage } from "../model/document-session";
import { checkedJson } from "./checked-json";
import type { StoreFormats } from "./contract";
import { kindFormat } from "./kind-format";
import { macrosPreserved } from "./read-document";
import { sourceKind, type RecoveryDraft, type RecoveryDrafts } from "./recovery-drafts";

export function recoveredSession(
  draft: RecoveryDraft,
  drafts: RecoveryDrafts,
  formats: StoreFormats,
): DocumentSession {
  const { document, workbook } = formats;
  const checkDraft: typeof workbook.check = (model) =>
    workbook.checkDraft ? workbook.checkDraft(model) : workbook.check(model);
  checkedJson(draft.model, { document, workbook: { check: checkDraft } });
  checkPaths(draft);
  const { id, path, folder, sourcePath, copySources, name, hash, model } = draft;
  return {
    id,
    path,
    folder,
    sourcePath,
    copySources: copySources && snapshotCopySources(copySources),
    name,
    hash,
    model,
    editable: true,
    dirty: true,
    source: keptSource(draft, drafts, formats),
    ...keptMacros(draft, drafts, formats),
  };
}

function checkPaths({ path, sourcePath, copySources = [] }: RecoveryDraft) {
  if ([path, sourcePath].some((original) => original != null && !isOriginalPath(original)))
    throw new Error("Recovery original path is invalid. The draft is preserved.");
  try {
    const originals = new Set([sourcePath, ...snapshotCopySources(copySources)]);
    originals.delete(undefined);
    if (originals.size <= mostOriginals) return;
  } catch {
    // The sentence below says what matters here.
  }
  throw new Error("Recovery original paths are invalid. The draft is preserved.");
}

function keptSource(
  draft: RecoveryDraft,
  drafts: RecoveryDrafts,
  formats: StoreFormats,
): SourcePackage | undefined {
  const { id, model, sourceArchiveHash } = draft;
  if (!sourceArchiveHash || model.kind === "text") return undefined;
  const archive = drafts.readPackage(id, sourceKind(model.kind), sourceArchiveHash, {
    invalid: "Imported recovery source is invalid.",
    changed: "Imported recovery source changed. The recovery draft is preserved.",
  });
  const format = kindFormat(formats, model.kind);
  const source = format.read(archive);
  if (!source.editable || !source.preserveArchive)
    throw new Error("Imported recovery source cannot be edited safely.");
  format.checkEdit?.(source.model, model);
  return { archive, model: source.model };
}

function keptMacros(
  draft: RecoveryDraft,
  drafts: RecoveryDrafts,
  formats: StoreFormats,
): Partial<DocumentSession> {
  const { id, model, sourceMacroArchiveHash, sourceMacroExtension: extension = "" } = draft;
  if (!sourceMacroArchiveHash) return {};
  const archive = drafts.readPackage(id, "macro", sourceMacroArchiveHash, {
    invalid: "Macro recovery source is invalid.",
    changed: "Macro recovery source changed. The draft is preserved.",
  });
  const passive = formats.packages.normalizeMacroOffice(archive, extension);
  if (passive.kind !== model.kind || passive.extension !== draft.extension)
    throw new Error("Macro recovery format is inconsistent.");
  const { extension: saved } = passive;
  return { macros: { archive, extension }, extension: saved, reason: macrosPreserved };
}
