// How macros reach the open document.

import type { DocNode, RichDocument } from "../../../../documents/model/rich-document";
import type { MacroFileEditor } from "../../ribbon/macros-ribbon-group";
import { closeDialog } from "../dialogs/apply-from-dialog";
import { toRecord } from "../model/records";
import type { OpenDocument } from "../open-document";
import { applyMacro } from "./apply-macro";
import { editorToWordRange } from "./macro-selection";

export function macroEditor(document: OpenDocument): MacroFileEditor {
  const { editor } = document;
  return {
    session: () => document.props.session,
    model: () => document.model,
    handOver: () => document.props.handOver(),
    showCopy: document.props.onProjectCopy,
    markUnsaved: () => document.props.onChange(document.model),
    context() {
      const { doc, selection } = editor.state;
      const wordSelection = editorToWordRange(toRecord(doc) as DocNode, selection);
      return wordSelection ? { wordSelection } : {};
    },
    apply(model, macro) {
      if (editor.isDestroyed) return;
      const before = editor.state.doc;
      applyMacro(editor, model as RichDocument, macro);
      // The main process has a draft now, also of a result that looks the same.
      if (macro.changed && editor.state.doc === before) document.props.onChange(document.model);
    },
    closeDialog(restoreFocus) {
      if (restoreFocus) closeDialog(document);
      else document.showDialog(null);
    },
  };
}
