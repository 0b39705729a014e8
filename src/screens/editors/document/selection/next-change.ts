import type { OpenDocument } from "../open-document";
import { selectAnnotation } from "./select-annotation";
import { selectionFormat } from "./selection-format";

/** Selects the tracked change after the selected one, and the first after the last. */
export function selectNextChange({ editor, summary }: OpenDocument): void {
  const { revisions } = summary;
  const { change } = selectionFormat(editor.state);
  // A replaced word is two changes of one id.
  const here = revisions.findIndex(
    ({ type, id }) => type === change?.type.name && id === change.attrs.id,
  );
  const next = revisions[(here + 1) % revisions.length];
  if (next) selectAnnotation(editor, next.type, next.id);
}
