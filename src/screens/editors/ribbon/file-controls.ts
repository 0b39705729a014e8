// The controls by which every editor opens, saves and prints its file.

import { Eye, FolderOpen, Save, SavePen, type LucideIcon } from "lucide-react";
import type { DocumentModel } from "../../../core/model/document-model";
import type { EditorProps, PrintMode } from "../editor-props";
import type { RibbonControl } from "./ribbon-control";

/** Without `onChange`, which takes the models of one editor only. */
type OfficeFile = { props: Omit<EditorProps<DocumentModel>, "onChange" | "onUnfinished"> };

/** `kind` begins the names of the formats: DOCX, and DOCM with macros. */
export function openAndSave(kind: "DOC" | "XLS"): RibbonControl<OfficeFile>[] {
  return [
    { button: "Open file", icon: FolderOpen, does: ({ props }) => props.onOpen() },
    {
      button: ({ props }) => `Save ${kind}${props.session.macrosPreserved ? "M" : "X"}`,
      icon: Save,
      enabled: isEditable,
      does: ({ props }) => props.onSave(false),
    },
    {
      button: "Save as…",
      icon: SavePen,
      enabled: isEditable,
      does: ({ props }) => props.onSave(true),
    },
  ];
}

export function printControls<File extends OfficeFile>(
  print: (file: File, mode: PrintMode) => unknown,
): RibbonControl<File>[] {
  const control = (button: string, mode: PrintMode, icon?: LucideIcon): RibbonControl<File> => ({
    button,
    icon,
    enabled: isEditable,
    does: (file) => print(file, mode),
  });
  return [
    control("Print preview", "preview", Eye),
    control("Print…", "print"),
    control("Export PDF…", "pdf"),
  ];
}

function isEditable({ props }: OfficeFile): boolean {
  return props.session.editable;
}
