// What the controls of the ribbon ask of the open document, and what they do to it in
// more than one place.

import type { FullLayout } from "../../../../documents/model/layout";
import { isInPoints, paragraphLineSpacing } from "../../../../documents/model/line-spacing";
import type { Alignment } from "../../../../documents/model/rich-document";
import { codeFont, codeSize, headingSizes } from "../../../../documents/model/text-look";
import type { RibbonOption } from "../../ribbon/ribbon-fields";
import { setParagraphs } from "../edits/set-paragraphs";
import type { OpenDocument } from "../open-document";
import { selectionFormat, type SelectionFormat } from "../selection/selection-format";

export function isEditable({ props }: OpenDocument): boolean {
  return props.session.editable;
}

export function formatOf({ editor }: OpenDocument): SelectionFormat {
  return selectionFormat(editor.state);
}

export function layoutOf({ editor }: OpenDocument): FullLayout {
  return editor.state.doc.attrs.pageLayout;
}

// ── Text ─────────────────────────────────────────────────────────────────────

export function fontFamily(document: OpenDocument): string {
  const { textStyle, marks, around } = formatOf(document);
  const isCode = marks.has("code") || around.has("codeBlock");
  const usual = isCode ? codeFont : layoutOf(document).defaultFont;
  return textStyle.fontFamily || usual || "Arial";
}

const commonFonts = ["Arial", "Calibri", "Georgia", "Times New Roman", "Verdana", "Courier New"];

export function fontOptions(document: OpenDocument): RibbonOption[] {
  const known = [fontFamily(document), layoutOf(document).defaultFont, ...commonFonts];
  return [...new Set(known)].flatMap((font) => (font ? { value: font, text: font } : []));
}

const commonSizes = [
  6, 7, 8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 28, 32, 36, 40, 48, 64, 72, 96,
];

/** In points, also where the text gives it in pixels. */
function fontSize(document: OpenDocument): number {
  const { textStyle, headingLevel, around } = formatOf(document);
  const { fontSize: size } = textStyle;
  if (!size && headingLevel) return headingSizes[headingLevel - 1]!;
  if (!size && around.has("codeBlock")) return codeSize;
  if (!size) return layoutOf(document).defaultSize ?? 12;
  return Number.parseFloat(size) * (size.endsWith("px") ? 0.75 : 1);
}

export function fontSizeValue(document: OpenDocument): string {
  return `${fontSize(document)}pt`;
}

export function fontSizeOptions(document: OpenDocument): RibbonOption[] {
  return ascending([fontSize(document), ...commonSizes]).map((size) => ({
    value: `${size}pt`,
    text: inShort(size),
  }));
}

/** As people read it: files have 259/240 lines and 2 cm in inches. */
export function inShort(number: number): string {
  return `${Number(number.toFixed(2))}`;
}

function ascending(numbers: number[]): number[] {
  return [...new Set(numbers)].sort((a, b) => a - b);
}

// ── Paragraphs ───────────────────────────────────────────────────────────────

/** The multiple, or "custom" where the spacing is in points. */
export function lineSpacing(document: OpenDocument): string {
  const { rule, multiple } = paragraphLineSpacing(formatOf(document).block);
  return isInPoints(rule) ? "custom" : `${multiple}`;
}

export function lineSpacingOptions(document: OpenDocument): RibbonOption[] {
  const { multiple } = paragraphLineSpacing(formatOf(document).block);
  const custom = { value: "custom", text: "Line spacing options…" };
  // Nobody can choose what is chosen already, so then a second one opens the options.
  const isCustom = lineSpacing(document) === "custom";
  return [
    ...(isCustom
      ? [
          { ...custom, hidden: true },
          { ...custom, value: "options" },
        ]
      : [custom]),
    ...ascending([multiple, 1, 1.15, 1.5, 2, 2.5, 3]).map((lines) => ({
      value: `${lines}`,
      text: `${inShort(lines)} spacing`,
    })),
  ];
}

export function setLineSpacing({ editor }: OpenDocument, lines: number): void {
  editor.view.focus();
  setParagraphs(editor, { lineRule: "multiple", lineSpacing: null, lineHeight: lines });
}

export function alignText({ editor }: OpenDocument, textAlign: Alignment): void {
  editor.view.focus();
  setParagraphs(editor, { textAlign });
}

export const paragraphStyles: RibbonOption[] = [
  { value: "0", text: "Normal" },
  ...[1, 2, 3, 4, 5, 6].map((level) => ({ value: `${level}`, text: `Heading ${level}` })),
];

// ── Review ───────────────────────────────────────────────────────────────────

export const reviewDisplays: RibbonOption[] = [
  { value: "markup", text: "All markup" },
  { value: "final", text: "Final text" },
  { value: "original", text: "Original text" },
];

export function hasChanges({ summary }: OpenDocument): boolean {
  return summary.revisions.length > 0;
}

export function setSpellCheck(document: OpenDocument, spellCheck: boolean): void {
  const { editor } = document;
  const { editorProps } = editor.options;
  const attributes = { ...editorProps.attributes, spellcheck: `${spellCheck}` };
  editor.setOptions({ editorProps: { ...editorProps, attributes } });
  document.setView({ spellCheck });
}

// ── View ─────────────────────────────────────────────────────────────────────

export const leastZoom = 50; // percent
export const largestZoom = 180;

/** A chosen zoom ends "Fit width". */
export function setZoom(document: OpenDocument, percent: number): void {
  const zoom = Math.min(Math.max(percent, leastZoom), largestZoom);
  document.setView({ zoom, fitWidth: false });
}
