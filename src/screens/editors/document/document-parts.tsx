// The parts around the text. Each is one line here and reads the open document.

import type { ComponentType } from "react";
import { EditingSurface } from "./editing-surface";

export const documentParts: {
  Ribbon?: ComponentType;
  Page: ComponentType;
  ReviewPanel?: ComponentType; // shown while the view says so
  StatusBar?: ComponentType;
} = {
  Page: () => (
    <div className="document-scroll">
      <article className="document-page">
        <EditingSurface />
      </article>
    </div>
  ),
};
