// The numbers at the ends of the pages.

import { useLayoutEffect, useRef, useState } from "react";
import { paperSize } from "../../../../core/model/paper";
import { sameValue } from "../../../../core/model/same-value";
import type { FullLayout } from "../../../../documents/model/layout";
import { reviewOf } from "../model/review";
import { useDocument, useOpenDocument, type OpenDocument } from "../open-document";
import { numberAboveEnd, PageEnds, type PageNumber } from "./page-ends";
import { effectiveZoom, pixelsPerInch } from "./page-zoom";

export function PageFolios() {
  const document = useOpenDocument();
  const look = useDocument(pageLook);
  const [numbers, setNumbers] = useState<readonly PageNumber[]>([]);
  const overlay = useRef<HTMLDivElement>(null);
  const ends = useRef<PageEnds>(undefined);

  useLayoutEffect(() => {
    const following = new PageEnds(overlay.current!, document, (found) =>
      setNumbers((before) => (sameValue(before, found) ? before : found)),
    );
    ends.current = following;
    return () => following.end();
  }, [document]);

  useLayoutEffect(() => ends.current!.change(look), [look]);

  // Notes behind the text may make the last page longer here.
  const lastTop = `calc(100% - ${numberAboveEnd(look.sheet)}px)`;
  return (
    <div ref={overlay} className="page-folios" role="group" aria-label="Page numbers">
      {numbers.map(({ top, left }, index) => (
        <span
          key={index}
          role="img"
          aria-label={`Page ${index + 1}`}
          style={{
            top: index < numbers.length - 1 ? top : lastTop,
            ...(left && { left, right: "auto" }),
          }}
        >
          {index + 1}
        </span>
      ))}
    </div>
  );
}

/** Everything that can move the end of a page without an edit of the text. */
function pageLook(document: OpenDocument) {
  const { doc } = document.editor.state;
  const { header, footer, ...layout } = doc.attrs.pageLayout as FullLayout;
  const sheet = {
    height: paperSize(layout.paper, layout.landscape).height * pixelsPerInch,
    top: layout.top * pixelsPerInch,
    bottom: layout.bottom * pixelsPerInch,
  };
  return { sheet, zoom: effectiveZoom(document), layout, display: reviewOf(doc).display };
}
