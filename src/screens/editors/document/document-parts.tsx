// The parts around the text. Each is one line here and reads the open document.

import type { ComponentType } from "react";
import { EditingSurface } from "./editing-surface";
import { reviewOf } from "./model/to-model";
import { useDocument } from "./open-document";
import { PageNotes } from "./references/page-notes";
import { DocumentRibbon } from "./ribbon/document-ribbon";
import { DocumentReviewPanel } from "./review/document-review-panel";
import { StatusBar } from "./status-bar";

export const documentParts: {
  Ribbon?: ComponentType;
  Page: ComponentType;
  ReviewPanel?: ComponentType; // shown while the view says so
  StatusBar?: ComponentType;
} = {
  Ribbon: DocumentRibbon,
  ReviewPanel: DocumentReviewPanel,
  StatusBar,
  Page,
};

function Page() {
  const display = useDocument(({ editor }) => reviewOf(editor.state.doc).display);
  return (
    <div className={`document-scroll review-display-${display}`}>
      <article className="document-page">
        <EditingSurface />
        <PageNotes />
      </article>
    </div>
  );
}
