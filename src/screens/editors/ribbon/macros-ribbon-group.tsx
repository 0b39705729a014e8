// The way to the macros of an open file. The editor tells how macros reach its content and
// how their results come back into it.

import type { ReactNode } from "react";
import type { DocumentView } from "../../../core/model/document-session";
import type { FileMacros, MacroEditor } from "../../library/macros/file-macros";
import type { RibbonFile } from "./ribbon-control";

type MacroFile = RibbonFile & {
  props: { session: DocumentView };
  showDialog(dialog: ReactNode): void;
};

export type MacroFileEditor = MacroEditor & {
  /** The keyboard goes back to the content, unless another file shows now. */
  closeDialog(restoreFocus: boolean): void;
};

type EditorOf<File> = (file: File) => MacroFileEditor;

/** What was typed in the panel stays with the file while its tab lives. */
const macrosOfFiles = new WeakMap<object, FileMacros>();

export function macrosRibbonGroup<File extends MacroFile>(editorOf: EditorOf<File>) {
  return {
    caption: "Code",
    controls: [
      {
        button: "Macros",
        enabled: ({ props }: File) => props.session.editable,
        does: (file: File) => openMacros(file, editorOf),
      },
    ],
  };
}

async function openMacros<File extends MacroFile>(file: File, editorOf: EditorOf<File>) {
  // Most people never open it.
  const { FileMacros, MacrosPanel } = await import("../../library/macros/macros-panel");
  const editor = editorOf(file);
  const macros = macrosOfFiles.get(file) ?? new FileMacros(editor);
  macrosOfFiles.set(file, macros);
  file.showDialog(
    <MacrosPanel
      macros={macros}
      onClose={(restoreFocus = true) => editor.closeDialog(restoreFocus)}
    />,
  );
}
