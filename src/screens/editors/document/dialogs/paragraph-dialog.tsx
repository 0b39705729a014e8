// Line spacing, space, indents and pagination of paragraphs. Lengths are in points.

import { useState } from "react";
import {
  isInPoints,
  paragraphLineSpacing,
  validateParagraphLineSpacing,
  type LineRule,
} from "../../../../documents/model/line-spacing";
import type { ParagraphAttributes } from "../../../../documents/model/rich-document";
import { FormDialog, type Refusal } from "../../dialogs/form-dialog";
import { CheckField, ChoiceField, NumberField, type Choices } from "../../dialogs/form-fields";
import { setParagraphs } from "../edits/set-paragraphs";
import type { OpenDocument } from "../open-document";
import { selectionFormat } from "../selection/selection-format";
import { applyFromDialog, closeDialog } from "./apply-from-dialog";

const rules: Choices<LineRule> = [
  ["single", "Single"],
  ["oneAndHalf", "1.5 lines"],
  ["double", "Double"],
  ["atLeast", "At least"],
  ["exact", "Exactly"],
  ["multiple", "Multiple"],
];

/** Each with its caption, and what a paragraph has that sets none. */
const lengths = [
  ["spaceBefore", "Before (pt)", 0],
  ["spaceAfter", "After (pt)", 6],
  ["indentLeft", "Left indent (pt)", 0],
  ["indentRight", "Right indent (pt)", 0],
  ["indentFirst", "First line indent (pt)", 0],
] as const;

/**
 * Built like the lengths above: name, caption, and what the box shows while the paragraph sets
 * nothing. Showing a value doesn't set it, so widow control can appear ticked while its setting is
 * still null.
 */
const pagination = [
  ["pageBreakBefore", "Start on a new page", false],
  ["keepNext", "Keep with next paragraph", false],
  ["keepLines", "Keep paragraph lines together", false],
  ["widowControl", "Prevent widow and orphan lines", true],
] as const;

/**
 * The names come from the two tables, so a row added there also becomes part of this type, of the
 * fields and of what `settingsOf` reads. It has to be a name that `ParagraphAttributes` knows.
 */
type Settings = Pick<
  ParagraphAttributes,
  (typeof lengths)[number][0] | (typeof pagination)[number][0]
>;

type ParagraphDialogProps = {
  value: ParagraphAttributes;
  onApply: (attrs: ParagraphAttributes) => Refusal;
  onClose: () => void;
};

function ParagraphDialog({ value, onApply, onClose }: ParagraphDialogProps) {
  // The line spacing is kept apart from the other settings because it always has a rule and an
  // amount, whereas each of the others may be null for "not set".
  const [line, setLine] = useState(() => lineOf(value));
  const [settings, setSettings] = useState(() => settingsOf(value));
  const edit = (changes: Settings) => setSettings((settings) => ({ ...settings, ...changes }));
  // Decides which unit `amount` is in: points if true, otherwise a multiple of the line height.
  const inPoints = isInPoints(line.rule);

  function apply() {
    // One amount goes to one of two attributes. "Exactly" with 14 gives a `lineSpacing` of 14 and
    // leaves `lineHeight` as it was, or 1.15 if there was none. "Multiple" with 1.3 gives a
    // `lineHeight` of 1.3 and sets `lineSpacing` to null, so that no points from an earlier rule
    // remain.
    const spacing = inPoints
      ? { lineHeight: value.lineHeight ?? 1.15, lineSpacing: line.amount }
      : { lineHeight: line.amount, lineSpacing: null };
    const attrs = { lineRule: line.rule, ...spacing, ...settings };
    // Its result isn't used: only by throwing can it stop the change, and then `onApply` isn't
    // reached.
    validateParagraphLineSpacing(attrs);
    return onApply(attrs);
  }

  // Fields show the table's fallback for a null setting, such as 6 points after, but only an edit
  // puts a number into `settings`. The first line indent alone may be negative, down to -144,
  // which makes it hang out to the left of the other lines.
  return (
    <FormDialog
      title="Paragraph spacing and indents"
      action="Apply paragraph settings"
      cancel={false}
      onApply={apply}
      onClose={onClose}
    >
      <div className="field-grid">
        <ChoiceField
          caption="Line spacing"
          label="Paragraph line spacing"
          choices={rules}
          value={line.rule}
          onChange={(rule) => setLine(changeRule(line, rule))}
        />
        {inPoints && (
          <NumberField
            key="points"
            caption="At (pt)"
            label="Line spacing points"
            min={0.05}
            max={1584}
            step={0.05}
            value={line.amount}
            onChange={(amount) => setLine({ ...line, amount })}
          />
        )}
        {line.rule === "multiple" && (
          <NumberField
            key="lines"
            caption="At (lines)"
            label="Line spacing multiple"
            min={0.1}
            max={10}
            step={0.01}
            value={line.amount}
            onChange={(amount) => setLine({ ...line, amount })}
          />
        )}
      </div>
      <div className="field-grid">
        {lengths.map(([name, caption, unset]) => (
          <NumberField
            key={name}
            caption={caption}
            min={name === "indentFirst" ? -144 : 0}
            max={720}
            step={0.5}
            value={settings[name] ?? unset}
            onChange={(length) => edit({ [name]: length })}
          />
        ))}
      </div>
      <div className="field-checks">
        {pagination.map(([name, caption, unset]) => (
          <CheckField
            key={name}
            caption={caption}
            value={settings[name] ?? unset}
            onChange={(isOn) => edit({ [name]: isOn })}
          />
        ))}
      </div>
      <p className="field-hint">
        Pagination controls are saved in DOCX. This preview uses a continuous editing page.
      </p>
    </FormDialog>
  );
}

// ── Line spacing ─────────────────────────────────────────────────────────────

type Line = { rule: LineRule; amount: number }; // points or lines, as the rule says

/**
 * Picks the one of the two amounts that fits the rule's unit. Given a rule without amounts, as
 * `changeRule` does, it yields the amount that `paragraphLineSpacing` has for that rule.
 */
function lineOf(value: ParagraphAttributes): Line {
  const { rule, multiple, points } = paragraphLineSpacing(value);
  return { rule, amount: isInPoints(rule) ? points : multiple };
}

/** A fixed rule brings its own amount. Others keep it, unless its unit changes. */
function changeRule({ rule: before, amount }: Line, rule: LineRule): Line {
  // From "At least" 14 to "Exactly" the 14 stays, as both are in points. From "Double" to
  // "Multiple" the amount stays too and becomes the starting point for editing. From "Exactly" 14
  // to "Multiple" it must not stay, or 14 points would turn into 14 lines.
  const isKept = rule === "multiple" ? !isInPoints(before) : isInPoints(rule) && isInPoints(before);
  return isKept ? { rule, amount } : lineOf({ lineRule: rule });
}

/** What is not set stays so, until somebody sets it: headings have spaces of their own. */
function settingsOf(value: ParagraphAttributes): Settings {
  // Each name gets an entry, and a missing one becomes null. Zero and false are values that
  // somebody set, so `??` lets them through.
  const names = [...lengths, ...pagination].map(([name]) => name);
  return Object.fromEntries(names.map((name) => [name, value[name] ?? null]));
}

// ── The document ─────────────────────────────────────────────────────────────

/** Starts from the first selected paragraph or heading, and sets all of them. */
export function openParagraph(document: OpenDocument): void {
  // The selection's format is read once, for the starting values. `setParagraphs` gets the editor
  // itself, and only on applying.
  const { editor } = document;
  document.showDialog(
    <ParagraphDialog
      value={selectionFormat(editor.state).block}
      onApply={(attrs) => applyFromDialog(document, () => setParagraphs(editor, attrs))}
      onClose={() => closeDialog(document)}
    />,
  );
}
