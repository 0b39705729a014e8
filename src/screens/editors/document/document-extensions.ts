// Everything that the document editor is made of, in its order.

import type { Extensions } from "@tiptap/core";
import { TableKit } from "@tiptap/extension-table";
import { TextAlign } from "@tiptap/extension-text-align";
import { StarterKit } from "@tiptap/starter-kit";
import type { RichDocument } from "../../../documents/model/rich-document";
import { FormatText } from "./edits/format-text";
import { UndoSteps } from "./edits/undo-steps";
import { Entry } from "./entry/entry";
import { ModelGuard } from "./entry/model-guard";
import { CellArrows } from "./keys/cell-arrows";
import { EnterKey } from "./keys/enter-key";
import { EscapeKey } from "./keys/escape-key";
import { JoinKeys } from "./keys/join-keys";
import { SelectLines } from "./keys/select-lines";
import { StyleKeys } from "./keys/style-keys";
import { TabKey } from "./keys/tab-key";
import { TextEnds } from "./keys/text-ends";
import { TypeBehind } from "./keys/type-behind";
import { EndlessWords } from "./pages/endless-words";
import { LongText } from "./pages/long-text";
import { TamwickDocumentLineMetrics } from "./pages/page-lines";
import { Heading, Paragraph } from "./pages/text-block-view";
import { Endnote, Footnote, NoteNumbers } from "./references/note-views";
import { Bibliography, TableOfContents } from "./references/reference-blocks";
import { DrawnMarks } from "./schema/drawn-marks";
import { DocumentNode } from "./schema/document-node";
import { Code, Link, Strike, Subscript, Superscript } from "./schema/marks";
import { EmptyLook } from "./schema/empty-look";
import { PageBreak } from "./schema/page-break";
import { ParagraphMetrics, paragraphTypes } from "./schema/paragraph-metrics";
import { Picture } from "./schema/picture";
import { Citation } from "./schema/references";
import { Comment, Deletion, Insertion } from "./schema/review-marks";
import { Table, TableCell, TableHeader } from "./schema/tables";
import { CodeBlock, ListItem, OrderedList } from "./schema/text-blocks";
import { textStyle } from "./schema/text-style";
import { CaretInLine } from "./selection/caret-in-line";
import { DropInPlace } from "./selection/drop-in-place";
import { LighterChanges } from "./selection/lighter-changes";
import { RoomToWrite } from "./selection/room-to-write";
import { ScrollWhileSelecting } from "./selection/scroll-while-selecting";
import { SelectAnew } from "./selection/select-anew";
import { WholeTables } from "./selection/whole-tables";
import { TamwickReview } from "./tracking/track-changes";

export type EditorServices = {
  /** Shows a sentence in the window's message line. */
  report: (message: string) => void;
  latestModel: () => RichDocument;
};

export function documentExtensions({ report, latestModel }: EditorServices): Extensions {
  return [
    DocumentNode,
    StarterKit.configure({
      document: false,
      paragraph: false,
      heading: false,
      trailingNode: false,
      code: false,
      codeBlock: false,
      link: false,
      listItem: false,
      listKeymap: false,
      orderedList: false,
      strike: false,
    }),
    Paragraph,
    Heading,
    ListItem,
    OrderedList,
    CodeBlock,
    Code,
    Strike,
    Link,
    TableKit.configure({ table: false, tableCell: false, tableHeader: false }),
    Table,
    TableCell,
    TableHeader,
    ...textStyle,
    TextAlign.configure({ types: paragraphTypes }),
    Picture,
    PageBreak,
    Endnote,
    Footnote,
    NoteNumbers,
    Citation,
    TableOfContents,
    Bibliography,
    Superscript,
    Subscript,
    FormatText,
    ParagraphMetrics,
    EmptyLook,
    TamwickDocumentLineMetrics.configure({ report }),
    EndlessWords,
    LongText,
    Insertion,
    Deletion,
    Comment,
    DrawnMarks,
    TamwickReview.configure({ report }),
    Entry.configure({ report }),
    EnterKey,
    EscapeKey,
    JoinKeys,
    SelectLines,
    StyleKeys,
    CellArrows,
    TextEnds,
    TabKey,
    TypeBehind,
    RoomToWrite,
    ScrollWhileSelecting,
    SelectAnew,
    WholeTables,
    DropInPlace,
    CaretInLine,
    UndoSteps,
    ModelGuard.configure({ report, latestModel }),
    LighterChanges, // after the guard, which may refuse a change
  ];
}
