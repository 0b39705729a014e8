// The parts around the text. Each is one line here and reads the open document.

import type { ComponentType } from "react";
import { DocumentPage } from "./pages/document-page";
import { DocumentReviewPanel } from "./review/document-review-panel";
import { DocumentRibbon } from "./ribbon/document-ribbon";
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
  Page: DocumentPage,
};
