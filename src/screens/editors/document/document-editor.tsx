// The screen of one open document. Everything in it is a part of its own that reads
// the open document; this frame only gives them their places.

import { memo, useEffect, useLayoutEffect, useState } from "react";
import { paragraphLineCss } from "../../../documents/model/line-spacing";
import { documentListCss } from "../../../documents/model/list-style";
import { pageBreakCss } from "../../../documents/model/page-breaks";
import { blockSizesCss, documentTextCss } from "../../../documents/model/text-look";
import { failureMessage } from "../../failure-message";
import { QuietPanel } from "../../look/quiet-panel";
import { zezavavRequest } from "../../zezavav-request";
import type { DocumentEditorProps } from "../editor-props";
import "./document-editor.css";
import { documentParts } from "./document-parts";
import "./document-text.css";
import { DocumentContext, OpenDocument, useDocument } from "./open-document";
import "./review/review-marks.css";

export function DocumentEditor(props: DocumentEditorProps) {
  // The window keeps one editor for each file.
  const [opened] = useState(() => openDocument(props));

  useLayoutEffect(() => {
    if (opened instanceof OpenDocument) opened.props = props;
  });

  useEffect(() => () => void (opened instanceof OpenDocument && opened.editor.destroy()), [opened]);

  if (!(opened instanceof OpenDocument)) return <QuietPanel>{opened.problem}</QuietPanel>;
  return <DocumentScreen document={opened} />;
}

/** A document that doesn't open is never shown as an empty one. */
function openDocument(props: DocumentEditorProps): OpenDocument | { problem: string } {
  try {
    return new OpenDocument(props);
  } catch (failure) {
    return { problem: `This document can’t be shown. ${failureMessage(failure)}` };
  }
}

/** The rules that the page shares with print. */
const textCss = [
  documentListCss(".document-content"),
  documentTextCss(".document-content"),
  blockSizesCss(".document-content"),
  paragraphLineCss,
  pageBreakCss(".document-content"),
].join("\n");

/** Not drawn again for new properties: its parts know what they depend on. */
const DocumentScreen = memo(function DocumentScreen({ document }: { document: OpenDocument }) {
  const { Ribbon, Page, ReviewPanel, StatusBar } = documentParts;

  useEffect(() => {
    void zezavavRequest("canCheckSpelling").then((canCheckSpelling) => {
      if (!canCheckSpelling) document.setView({ canCheckSpelling });
    });
  }, [document]);

  return (
    <DocumentContext value={document}>
      <style>{textCss}</style>
      {Ribbon && <Ribbon />}
      <div className="document-work">
        <Page />
        {ReviewPanel && <SidePanel Panel={ReviewPanel} />}
      </div>
      {StatusBar && <StatusBar />}
      <OpenDialog />
    </DocumentContext>
  );
});

function SidePanel({ Panel }: { Panel: React.ComponentType }) {
  return useDocument(({ view }) => view.reviewPanel) && <Panel />;
}

function OpenDialog() {
  return useDocument(({ view }) => view.dialog, Object.is);
}
