// Every control of the document ribbon with its rules: when it is shown, enabled and
// pressed, what it shows and what it does. A read-only document shows all of them;
// those without `isEditable` work.

import type { ChainedCommands } from "@tiptap/core";
import { isInTable } from "@tiptap/pm/tables";
import { redoDepth, undoDepth } from "@tiptap/pm/history";
import {
  BetweenHorizontalEnd,
  BetweenVerticalEnd,
  Bold,
  CheckCheck,
  FilePlus,
  Image,
  Italic,
  Link,
  List,
  ListOrdered,
  ListX,
  MessageSquarePlus,
  Minus,
  MoveHorizontal,
  PanelRight,
  Redo2,
  RemoveFormatting,
  RotateCcw,
  Scaling,
  SeparatorHorizontal,
  Strikethrough,
  Subscript,
  Superscript,
  TableCellsMerge,
  TableCellsSplit,
  TableColumnsSplit,
  TableRowsSplit,
  TextAlignCenter,
  TextAlignEnd,
  TextAlignJustify,
  TextAlignStart,
  Underline,
  Undo2,
  UserPen,
  ZoomOut,
  type LucideIcon,
} from "lucide-react";
import type { DocumentReview } from "../../../../documents/model/review-state";
import type { RibbonTable } from "../../ribbon/editor-ribbon";
import { openAndSave, printControls } from "../../ribbon/file-controls";
import { macrosRibbonGroup } from "../../ribbon/macros-ribbon-group";
import type { RibbonControl } from "../../ribbon/ribbon-control";
import { openCommentDialog } from "../comments/open-comment-dialog";
import { openExportDocument } from "../dialogs/export-document-dialog";
import { openInsertLink } from "../dialogs/insert-link-dialog";
import { openInsertTable } from "../dialogs/insert-table-dialog";
import { openPageSetup } from "../dialogs/page-setup-dialog";
import { openParagraph } from "../dialogs/paragraph-dialog";
import { openPictureProperties } from "../dialogs/picture-properties-dialog";
import { openMergeField, openReviewAuthor } from "../dialogs/short-entries";
import { openTableProperties } from "../dialogs/table-properties";
import { clearFormatting } from "../edits/clear-formatting";
import { edit } from "../edits/edit";
import { insertBlock } from "../edits/insert-block";
import { insertPicture } from "../edits/insert-picture";
import { setParagraphStyle } from "../edits/set-paragraph-style";
import { toggleList } from "../edits/toggle-list";
import { showFind } from "../find/show-find";
import { macroEditor } from "../macros/macro-editor";
import { changeReview, reviewOf } from "../model/review";
import type { OpenDocument } from "../open-document";
import { effectiveZoom } from "../pages/page-zoom";
import { openCitation, openNote } from "../references/reference-dialogs";
import { selectNextChange } from "../selection/next-change";
import { resolveTrackedChanges } from "../tracking/resolve-changes";
import { createMergedDocuments } from "./merged-documents";
import {
  alignText,
  fontFamily,
  fontOptions,
  fontSizeOptions,
  fontSizeValue,
  formatOf,
  hasChanges,
  inShort,
  isEditable,
  largestZoom,
  layoutOf,
  leastZoom,
  lineSpacing,
  lineSpacingOptions,
  paragraphStyles,
  reviewDisplays,
  setLineSpacing,
  setSpellCheck,
  setZoom,
} from "./rules";

/**
 * Describes the ribbon as data: tabs hold groups, and groups hold controls or rows of them. One
 * table serves whichever document is open, so its rules receive the document as an argument and
 * look up its state when they are called. Text edits start a chain with `edit` and take effect at
 * `run`, review settings go through `changeReview`, and accepting or rejecting goes through
 * `resolve`. The functions at the end build controls that differ only in name, icon and command,
 * and as function declarations they can be used in the table above them.
 */
export type TabName =
  | "File"
  | "Home"
  | "Insert"
  | "Layout"
  | "References"
  | "Mailings"
  | "Review"
  | "View"
  | "Developer";

/**
 * The general control, bound to the document of this editor, as the functions at the end return
 * it.
 */
type Control = RibbonControl<OpenDocument>;

/**
 * Evaluated once, when the module loads. Calls such as `toggle` or `openAndSave` run at that
 * moment, so what depends on a document has to stay inside the functions they return. Groups whose
 * controls are nested arrays are laid out in rows, and a `shown` rule on a group hides it as a
 * whole.
 */
export const ribbonTabs: RibbonTable<OpenDocument, TabName> = {
  File: [
    {
      caption: "Document",
      controls: [
        { button: "New document", icon: FilePlus, does: ({ props }) => props.onNew() },
        ...openAndSave("DOC"),
      ],
    },
    {
      caption: "Print",
      controls: printControls(({ props }, mode) => props.onPrint(mode)),
    },
    {
      caption: "Export",
      controls: [{ button: "Export document…", enabled: isEditable, does: openExportDocument }],
    },
    {
      controls: [
        { hint: ({ props }) => props.session.path || "Choose where to save this document." },
      ],
    },
  ],

  Home: [
    {
      layout: "icons",
      controls: [
        [
          {
            button: "Undo",
            icon: Undo2,
            // The depth counts the steps in the history, and 0 means that there is nothing to take
            // back.
            enabled: (document) => isEditable(document) && undoDepth(document.editor.state) > 0,
            does: (document) => edit(document).undo().run(),
          },
        ],
        [
          {
            button: "Redo",
            icon: Redo2,
            // A new edit after an undo empties this side of the history, which disables the button
            // again.
            enabled: (document) => isEditable(document) && redoDepth(document.editor.state) > 0,
            does: (document) => edit(document).redo().run(),
          },
        ],
      ],
    },
    {
      caption: "Font",
      layout: "icons",
      controls: [
        [
          {
            list: "Document font",
            holds: "name",
            enabled: isEditable,
            value: fontFamily,
            options: fontOptions,
            // The commands are only collected in the chain; without `run` nothing would be
            // changed.
            chosen: (document, font) => edit(document).setFontFamily(font).run(),
          },
          {
            list: "Document font size",
            holds: "number",
            enabled: isEditable,
            value: fontSizeValue,
            options: fontSizeOptions,
            chosen: (document, size) => edit(document).setFontSize(size).run(),
          },
          {
            color: "Document text color",
            caption: "Text",
            colors: "text",
            enabled: isEditable,
            // `||` and not `??`, so an empty color falls back as well. The fallback only fills the
            // field and is not written to the text until a color is chosen.
            value: (document) => formatOf(document).textStyle.color || "#17233b",
            // The automatic color is switched off in the same step as the color is set. The mark
            // also carries other text formatting, which setMark keeps, since it merges the new
            // attributes into those already there.
            chosen: (document, color) =>
              edit(document).setMark("textStyle", { colorAutomatic: false, color }).run(),
          },
        ],
        [
          toggle("Bold", Bold, "bold"),
          toggle("Italic", Italic, "italic"),
          toggle("Underline", Underline, "underline"),
          toggle("Strikethrough", Strikethrough, "strike"),
          toggle("Superscript", Superscript, "superscript", "subscript"),
          toggle("Subscript", Subscript, "subscript", "superscript"),
          {
            color: "Document highlight color",
            caption: "Highlight",
            colors: "ground",
            enabled: isEditable,
            // As with the text color, the fallback is a suggestion in the field and says nothing
            // about the text having a highlight.
            value: (document) => formatOf(document).textStyle.backgroundColor || "#fff4a8",
            chosen: (document, color) => edit(document).setBackgroundColor(color).run(),
          },
        ],
      ],
    },
    {
      caption: "Paragraph",
      layout: "icons",
      controls: [
        [
          align("left", TextAlignStart),
          align("center", TextAlignCenter),
          align("right", TextAlignEnd),
          align("justify", TextAlignJustify),
          {
            button: "Bullets",
            icon: List,
            enabled: isEditable,
            // Asks for the list by the name of its node among what surrounds the selection, not
            // for a mark on the text.
            pressed: (document) => formatOf(document).around.has("bulletList"),
            does: (document) => toggleList(document, "bulletList"),
          },
          {
            button: "Numbering",
            icon: ListOrdered,
            enabled: isEditable,
            pressed: (document) => formatOf(document).around.has("orderedList"),
            does: (document) => toggleList(document, "orderedList"),
          },
        ],
        [
          {
            list: "Line spacing",
            enabled: isEditable,
            value: lineSpacing,
            options: lineSpacingOptions,
            // "1.5" becomes 1.5 and is applied. A value that is no number gives NaN, and an empty
            // one gives 0; both count as false and open the paragraph dialog, where the spacing
            // can be entered.
            chosen: (document, lines) =>
              Number(lines) ? setLineSpacing(document, Number(lines)) : openParagraph(document),
          },
        ],
      ],
    },
    {
      layout: "icons",
      controls: [
        [
          {
            list: "Paragraph style",
            caption: "Style",
            enabled: isEditable,
            // A list works with strings, so the level is turned into one here and back into a
            // number when a style is chosen: 2 is shown as "2" and set as 2.
            value: (document) => `${formatOf(document).headingLevel}`,
            // The styles are the same for each document, but `options` has to be a function.
            options: () => paragraphStyles,
            chosen: (document, level) => setParagraphStyle(document, Number(level)),
          },
        ],
        [
          {
            button: "Clear formatting",
            icon: RemoveFormatting,
            enabled: isEditable,
            does: clearFormatting,
          },
        ],
      ],
    },
  ],

  Insert: [
    {
      caption: "Content",
      controls: [
        { button: "Table", enabled: isEditable, does: openInsertTable },
        { button: "Picture", icon: Image, enabled: isEditable, does: insertPicture },
        { button: "Link", icon: Link, enabled: isEditable, does: openInsertLink },
        {
          button: "Page break",
          icon: SeparatorHorizontal,
          enabled: isEditable,
          // Blocks are inserted through the editor itself and need nothing else from the document.
          does: ({ editor }) => insertBlock(editor, "pageBreak"),
        },
        {
          button: "Horizontal line",
          icon: Minus,
          enabled: isEditable,
          does: ({ editor }) => insertBlock(editor, "horizontalRule"),
        },
      ],
    },
    {
      caption: "Picture",
      // The rule stands on the group, so its caption goes away with the button when no picture is
      // selected.
      shown: (document) => formatOf(document).picture !== undefined,
      controls: [
        {
          button: "Picture size and description",
          icon: Scaling,
          enabled: isEditable,
          does: openPictureProperties,
        },
      ],
    },
    {
      caption: "Table",
      layout: "lines",
      // The surroundings are what counts, so a caret in a cell is enough and the table need not be
      // selected.
      shown: (document) => formatOf(document).around.has("table"),
      controls: [
        {
          button: "Table properties",
          tall: true,
          // Unavailable while changes are tracked. The setting is read from the document's root,
          // where "Track text changes" writes it, so switching that off enables the button again.
          enabled: (document) =>
            isEditable(document) && !reviewOf(document.editor.state.doc).enabled,
          does: openTableProperties,
        },
        tableCommand("Add row", BetweenHorizontalEnd, (chain) => chain.addRowAfter()),
        tableCommand("Add column", BetweenVerticalEnd, (chain) => chain.addColumnAfter()),
        tableCommand("Merge cells", TableCellsMerge, (chain) => chain.mergeCells()),
        tableCommand("Split cell", TableCellsSplit, (chain) => chain.splitCell()),
        tableCommand("Delete row", TableRowsSplit, (chain) => chain.deleteRow()),
        tableCommand("Delete column", TableColumnsSplit, (chain) => chain.deleteColumn()),
      ],
    },
  ],

  Layout: [
    {
      caption: "Paragraph",
      controls: [
        { button: "Paragraph spacing & indents", enabled: isEditable, does: openParagraph },
      ],
    },
    {
      caption: "Page",
      controls: [
        { button: "Page setup", enabled: isEditable, does: openPageSetup },
        { button: "Headers & footers", enabled: isEditable, does: openPageSetup },
      ],
    },
    {
      controls: [
        {
          // With paper "A4" and `landscape` false this begins "A4 · Portrait", followed by the top
          // margin as `inShort` writes it.
          hint: (document) => {
            const { paper, landscape, top } = layoutOf(document);
            return `${paper} · ${landscape ? "Landscape" : "Portrait"} · ${inShort(top)} in top margin`;
          },
        },
      ],
    },
  ],

  References: [
    {
      caption: "References",
      controls: [
        {
          button: "Table of contents",
          enabled: isEditable,
          // Inserted at once with three levels; no dialog asks for the number.
          does: ({ editor }) => insertBlock(editor, "tableOfContents", { levels: 3 }),
        },
        {
          button: "Footnote",
          enabled: isEditable,
          // Footnotes and endnotes share one dialog, and the second argument tells it which is
          // wanted.
          does: (document) => openNote(document, "footnote"),
        },
        {
          button: "Endnote",
          enabled: isEditable,
          does: (document) => openNote(document, "endnote"),
        },
        { button: "Citation", enabled: isEditable, does: (document) => openCitation(document) },
        {
          button: "Bibliography",
          enabled: isEditable,
          does: ({ editor }) => insertBlock(editor, "bibliography"),
        },
      ],
    },
  ],

  Mailings: [
    {
      caption: "Mail merge",
      controls: [
        { button: "Insert merge field", enabled: isEditable, does: openMergeField },
        {
          button: "Create merged documents…",
          // An imported document is excluded even when it can be edited.
          enabled: (document) => isEditable(document) && !document.props.session.imported,
          does: createMergedDocuments,
        },
      ],
    },
    {
      controls: [{ hint: () => "Use a CSV or TSV recipient file. Your template stays open." }],
    },
  ],

  Review: [
    {
      caption: "Proofing",
      layout: "lines",
      controls: [
        { button: "Find / replace", does: showFind },
        {
          check: "Spell check",
          // The user's wish and the ability to check are kept apart. With the wish on but no way
          // to check, the box is empty and disabled, and the wish itself is not changed.
          value: ({ view }) => view.spellCheck && view.canCheckSpelling,
          enabled: ({ view }) => view.canCheckSpelling,
          chosen: setSpellCheck,
        },
        {
          hint: () => "No dictionary is installed.",
          // The exact opposite of the rule that enables the check above, so this explanation
          // appears just when the box cannot be used.
          shown: ({ view }) => !view.canCheckSpelling,
        },
      ],
    },
    {
      caption: "Comments",
      layout: "lines",
      controls: [
        {
          button: "New comment",
          icon: MessageSquarePlus,
          // A comment belongs to a stretch of text, so a mere caret is not enough.
          enabled: (document) => isEditable(document) && !document.editor.state.selection.empty,
          // No comment is passed along, unlike for "reply" and "edit", which start from an
          // existing one.
          does: (document) => openCommentDialog(document, "new"),
        },
        {
          button: "Comments and changes",
          text: "Review pane",
          icon: PanelRight,
          pressed: ({ view }) => view.reviewPanel,
          // Reads the setting at the time of the click and turns it round. The panel's own close
          // button sets the same field to false, so both stay in step.
          does: (document) => document.setView({ reviewPanel: !document.view.reviewPanel }),
        },
      ],
    },
    {
      caption: "Tracking",
      layout: "lines",
      controls: [
        {
          check: "Track text changes",
          enabled: isEditable,
          value: ({ editor }) => reviewOf(editor.state.doc).enabled,
          // Only `enabled` is given, and the other settings are merged in from the document. The
          // comments stay the same array, by which setDocumentReview knows to keep the step out of
          // the undo history.
          chosen: ({ editor }, enabled) => changeReview(editor, { enabled }),
        },
        {
          list: "Review display",
          caption: "Show",
          enabled: isEditable,
          // The display is part of the document's review and not of the view, so choosing one
          // changes the document and needs it to be editable.
          value: ({ editor }) => reviewOf(editor.state.doc).display,
          options: () => reviewDisplays,
          // The list returns a plain string and the cast is not checked at run time, so the values
          // in `reviewDisplays` must be ones that the type allows.
          chosen: ({ editor }, display) =>
            changeReview(editor, { display: display as DocumentReview["display"] }),
        },
        {
          button: "Review author",
          icon: UserPen,
          tall: true,
          enabled: isEditable,
          does: openReviewAuthor,
        },
      ],
    },
    {
      caption: "Changes",
      layout: "lines",
      controls: [
        { button: "Next change", tall: true, enabled: hasChanges, does: selectNextChange },
        resolveSelected("Accept", "accept"),
        resolveSelected("Reject", "reject"),
        resolveAll("Accept all", "accept", CheckCheck),
        resolveAll("Reject all", "reject", ListX),
      ],
    },
  ],

  View: [
    {
      caption: "Window",
      controls: [
        { button: "Full Screen", does: ({ props }) => props.onFullScreen() },
        {
          button: "Fit width",
          icon: MoveHorizontal,
          // Offered in full screen only. Elsewhere the group has a single button.
          shown: ({ props }) => props.fullScreen,
          does: (document) => document.setView({ fitWidth: true }),
        },
      ],
    },
    {
      caption: "Zoom",
      controls: [
        {
          button: "Zoom out",
          icon: ZoomOut,
          // The limit itself is excluded: at the least zoom there is no step left, and the button
          // is disabled.
          enabled: ({ view }) => view.zoom > leastZoom,
          // Steps are ten points of the zoom that was set, so 100 becomes 90. The figure between
          // the buttons comes from `effectiveZoom`, a factor, which is multiplied and rounded:
          // 0.874 is shown as 87%.
          does: (document) => setZoom(document, document.view.zoom - 10),
        },
        { shows: (document) => `${Math.round(effectiveZoom(document) * 100)}%` },
        {
          button: "Zoom in",
          // Mirrors the rule for zooming out, at the other end of the range.
          enabled: ({ view }) => view.zoom < largestZoom,
          does: (document) => setZoom(document, document.view.zoom + 10),
        },
        { button: "Reset zoom", icon: RotateCcw, does: (document) => setZoom(document, 100) },
      ],
    },
    { controls: [{ hint: () => "Page size and margins are saved in the DOCX file." }] },
  ],

  Developer: [macrosRibbonGroup(macroEditor)],
};

// ── Controls of one kind ─────────────────────────────────────────────────────

function toggle(button: string, icon: LucideIcon, mark: string, instead?: string): Control {
  // `instead` names a mark that cannot stand together with this one. Superscript and subscript
  // name each other, and the rest leave it out.
  return {
    button,
    icon,
    enabled: isEditable,
    // Looks for the mark by its name in the schema, which can differ from the label:
    // "Strikethrough" is "strike".
    pressed: (document) => formatOf(document).marks.has(mark),
    does: (document) => {
      const chain = edit(document);
      // Both commands run in one chain and so in one transaction. On subscript text, Superscript
      // first removes the subscript and then sets its own mark, and one undo takes back both.
      (instead ? chain.unsetMark(instead) : chain).toggleMark(mark).run();
    },
  };
}

/**
 * `side` serves as the end of the label, as the value to compare with and as the value to set, so
 * the three cannot drift apart.
 */
function align(side: "left" | "center" | "right" | "justify", icon: LucideIcon): Control {
  return {
    button: `Align ${side}`,
    icon,
    enabled: isEditable,
    // A paragraph without an alignment of its own counts as left, so "Align left" is pressed in
    // plain text.
    pressed: (document) => (formatOf(document).block.textAlign ?? "left") === side,
    does: (document) => alignText(document, side),
  };
}

/**
 * `run` adds one command to the chain it is given and returns the chain. It must not start the
 * chain itself, since that is done once, below.
 */
function tableCommand(
  button: string,
  icon: LucideIcon,
  run: (chain: ChainedCommands) => ChainedCommands,
): Control {
  return {
    button,
    icon,
    // A selection may begin in a table and end below it.
    enabled: (document) => isEditable(document) && isInTable(document.editor.state),
    // Two different things are called `run` here: the first adds the command of this control, and
    // the second carries out the chain.
    does: (document) => run(edit(document)).run(),
  };
}

type Decision = "accept" | "reject";

/**
 * An `id` limits the work to the changes that carry it; without one the whole document is
 * resolved.
 */
function resolve({ editor }: OpenDocument, decision: Decision, id?: number) {
  // The click has taken the keyboard to the ribbon. The focus goes back to the text first, so the
  // user can type on after the change is resolved.
  editor.view.focus();
  resolveTrackedChanges(editor, decision, id);
}

/**
 * The label says which change is meant, while `text` is the short word: "Accept selected change"
 * and "Accept".
 */
function resolveSelected(text: string, decision: Decision): Control {
  return {
    button: `${text} selected change`,
    text,
    // This rule also guards the command below: without a change at the selection the id would be
    // undefined, which `resolve` takes to mean the whole document.
    enabled: (document) => isEditable(document) && formatOf(document).change !== undefined,
    // The id is used and not the selected range, so the change is resolved in full, including
    // parts of it that lie outside the selection.
    does: (document) => resolve(document, decision, formatOf(document).change?.attrs.id),
  };
}

/**
 * "Reject all" gives the label "Reject all changes", and the shorter form is passed as the text.
 */
function resolveAll(text: string, decision: Decision, icon: LucideIcon): Control {
  return {
    button: `${text} changes`,
    text,
    icon,
    // `hasChanges` alone would leave the button enabled in a read-only document, as it does for
    // "Next change", which only moves the selection.
    enabled: (document) => isEditable(document) && hasChanges(document),
    // Called without an id. The changes are resolved in a single transaction, so one undo brings
    // them back together.
    does: (document) => resolve(document, decision),
  };
}
