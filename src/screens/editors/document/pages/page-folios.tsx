// The numbers at the ends of the pages.

import { useLayoutEffect, useRef, useState } from "react";
import { paperSize } from "../../../../core/model/paper";
import { sameValue } from "../../../../core/model/same-value";
import type { FullLayout } from "../../../../documents/model/layout";
import { paperPixels } from "../../../../documents/model/paper-pixels";
import { reviewOf } from "../model/review";
import { useDocument, useOpenDocument, type OpenDocument } from "../open-document";
import { PageEnds } from "./page-ends";
import { effectiveZoom, pixelsPerInch } from "./page-zoom";
import { numberAboveEnd } from "./sheet";

/** In a long document, not everything is laid out all the time. */
export function PageFolios({ isLong }: { isLong: boolean }) {
  const { editor } = useOpenDocument();
  const look = useDocument(pageLook);
  const [numbers, setNumbers] = useState<readonly number[]>([0]);
  const overlay = useRef<HTMLDivElement>(null);
  const ends = useRef<PageEnds>(undefined);

  useLayoutEffect(() => {
    const page = overlay.current!.parentElement!;
    const following = new PageEnds(page, editor, (tops) =>
      setNumbers((before) => (sameValue(before, tops) ? before : tops)),
    );
    ends.current = following;
    return () => following.end();
  }, [editor]);

  useLayoutEffect(() => ends.current!.change({ ...look, isLong }), [look, isLong]);

  // Notes behind the text may make the last page longer here.
  const lastTop = `calc(100% - ${numberAboveEnd(look.sheet)}px)`;
  return (
    <div ref={overlay} className="page-folios" role="group" aria-label="Page numbers">
      {numbers.map((top, index) => (
        <span
          key={index}
          role="img"
          aria-label={`Page ${index + 1}`}
          style={{ top: index < numbers.length - 1 ? top : lastTop }}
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
    textHeight: paperPixels(doc.attrs.pageLayout).textHeight,
    top: layout.top * pixelsPerInch,
    bottom: layout.bottom * pixelsPerInch,
  };
  return { sheet, zoom: effectiveZoom(document), layout, display: reviewOf(doc).display };
}
