import { TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";

/** Writes at the cursor as if it had been typed. Nothing where no text is selected or can be. */
export function typeText(view: EditorView, text: string): boolean {
  const { selection, tr } = view.state;
  if (!(selection instanceof TextSelection)) return false;
  const { from, to } = selection;
  const insert = () => tr.insertText(text).scrollIntoView();
  const isHandled = view.someProp("handleTextInput", (handle) =>
    handle(view, from, to, text, insert),
  );
  if (!isHandled) view.dispatch(insert());
  return true;
}
