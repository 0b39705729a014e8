// The line below the page.

import { numberLanguage } from "../../../core/model/user-language";
import { useDocument } from "./open-document";
import "./status-bar.css";

export function StatusBar() {
  const words = useDocument(({ summary }) => summary.words);
  const paper = useDocument(({ editor }) => editor.state.doc.attrs.pageLayout.paper as string);
  const zoom = useDocument(({ view }) => view.zoom);
  return (
    <footer className="status-bar" tabIndex={-1} role="group" aria-label="Status">
      <span>{words.toLocaleString(numberLanguage)} words</span>
      <span>{paper}</span>
      <span>{zoom}%</span>
    </footer>
  );
}
