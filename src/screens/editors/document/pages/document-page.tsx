// The document on its paper, as it will print: with the margins, fonts, header, footer
// and notes of the page setup, and the page numbers when it asks for them.

import { useEffect, useLayoutEffect, useRef, type RefObject, type UIEvent } from "react";
import { documentColumnStyle } from "../../../../documents/model/columns";
import type { FullLayout } from "../../../../documents/model/layout";
import { OfficeFonts } from "../../office-fonts";
import { EditingSurface } from "../editing-surface";
import { reviewOf } from "../model/review";
import { useDocument, useOpenDocument, type OpenDocument } from "../open-document";
import { PageNotes } from "../references/page-notes";
import { askForMenu, pressBesideText } from "../selection/reach-across-page";
import "./document-page.css";
import { forgetLayout } from "./long-text";
import { PageFolios } from "./page-folios";
import { sheetStyle } from "./page-style";
import { effectiveZoom, pixelsPerInch } from "./page-zoom";

export function DocumentPage() {
  const { editor } = useOpenDocument();
  const display = useDocument(({ editor }) => reviewOf(editor.state.doc).display);
  const scrollArea = useRef<HTMLDivElement>(null);
  useFittingWidth(scrollArea);
  const keepPlace = useSteadyView(scrollArea);
  return (
    <div
      ref={scrollArea}
      className={`document-scroll review-display-${display}`}
      onMouseDown={(event) => pressBesideText(editor.view, event)}
      onContextMenu={(event) => askForMenu(editor.view, event)}
      onScroll={keepPlace}
    >
      <OfficeFonts />
      <Sheet />
    </div>
  );
}

function Sheet() {
  const layout = useDocument(layoutOf);
  const zoom = useDocument(effectiveZoom);
  const { header, footer, top, bottom, pageNumbers } = layout;
  const hasColumns = (layout.columns ?? 1) > 1;
  const text = useRef<HTMLDivElement>(null);
  const hadColumns = useRef(hasColumns);

  useLayoutEffect(() => {
    if (hadColumns.current && !hasColumns) forgetLayout(text.current!);
    hadColumns.current = hasColumns;
  }, [hasColumns]);

  return (
    <article className="document-page" style={{ ...sheetStyle(layout), zoom }}>
      {header && (
        <div className="document-header-text" style={{ height: top * pixelsPerInch }}>
          {header}
        </div>
      )}
      <div
        ref={text}
        className={hasColumns ? "in-columns" : undefined}
        style={hasColumns ? documentColumnStyle(layout) : undefined}
      >
        <EditingSurface />
      </div>
      <PageNotes />
      {footer && (
        <div className="document-footer-text" style={{ height: bottom * pixelsPerInch }}>
          {footer}
        </div>
      )}
      {pageNumbers && <PageFolios />}
    </article>
  );
}

function layoutOf({ editor }: OpenDocument): FullLayout {
  return editor.state.doc.attrs.pageLayout;
}

/** Keeps the view told how wide the page may be. Full screen begins with a fitting page. */
function useFittingWidth(scrollArea: RefObject<HTMLElement | null>) {
  const document = useOpenDocument();
  const isFullScreen = useDocument(({ props }) => props.fullScreen ?? false);

  useEffect(() => {
    if (isFullScreen) document.setView({ fitWidth: true });
  }, [document, isFullScreen]);

  useEffect(() => {
    const area = scrollArea.current!;
    const sizes = new ResizeObserver(() => {
      const { clientWidth } = area;
      if (clientWidth === 0) return; // in a tab that is hidden now
      if (clientWidth !== document.view.scrollWidth) document.setView({ scrollWidth: clientWidth });
    });
    sizes.observe(area);
    return () => sizes.disconnect();
  }, [document, scrollArea]);
}

/** The text in view stays there at another zoom. Needs to know of each scroll. */
function useSteadyView(scrollArea: RefObject<HTMLElement | null>) {
  const zoom = useDocument(effectiveZoom);
  const drawn = useRef({ zoom, top: 0 });

  useLayoutEffect(() => {
    const top = (drawn.current.top * zoom) / drawn.current.zoom;
    drawn.current = { zoom, top };
    scrollArea.current!.scrollTop = top;
  }, [scrollArea, zoom]);

  return ({ currentTarget: area }: UIEvent) => {
    const isShown = area.clientHeight > 0; // the last scroll may be told when another file is in front
    if (isShown) drawn.current.top = area.scrollTop;
  };
}
