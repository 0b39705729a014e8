// The parts around the text. Each is one line here and reads the open document.

import type { ComponentType } from "react";
import { EditingSurface } from "./editing-surface";
import { DocumentRibbon } from "./ribbon/document-ribbon";
import { StatusBar } from "./status-bar";

export const documentParts: {
  Ribbon?: ComponentType;
  Page: ComponentType;
  ReviewPanel?: ComponentType; // shown while the view says so
  StatusBar?: ComponentType;
} = {
  Ribbon: DocumentRibbon,
  StatusBar,
  Page: () => (
    <div className="document-scroll">
      <article className="document-page">
        <EditingSurface />
      </article>
    </div>
  ),
};
