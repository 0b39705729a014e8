// Width, borders, cell margins and columns of a table.

import { useState } from "react";
import type {
  CellMargins,
  TableAttributes,
  TableWidth,
} from "../../../../documents/model/rich-document";
import { documentCellMargins, sides } from "../../../../documents/tables/cell-margins";
import { documentTableGridFromProportions } from "../../../../documents/tables/column-widths";
import { sum, validateDocumentTableFormat } from "../../../../documents/tables/table-format";
import { FormDialog, type Refusal } from "../../dialogs/form-dialog";
import {
  CheckField,
  ChoiceField,
  FieldGroup,
  NumberField,
  type Choices,
} from "../../dialogs/form-fields";

const widthKinds: Choices<TableWidth["kind"]> = [
  ["auto", "Automatic (stored column grid)"],
  ["percent", "Percentage of page"],
  ["points", "Inches"],
];

const borderModes: Choices<NonNullable<TableAttributes["wordTableBorderMode"]>> = [
  ["none", "None"],
  ["single-auto", "Half-point grid (automatic color)"],
  ["single-black", "Half-point black grid"],
];

type TablePropertiesDialogProps = {
  /** The table's own, with the widths that its columns have now. */
  attrs: TableAttributes;
  /** The widths that they would have without any. */
  defaultGrid: number[]; // twips
  onApply: (attrs: TableAttributes) => Refusal;
  onClose: () => void;
};

export function TablePropertiesDialog(props: TablePropertiesDialogProps) {
  const { attrs, defaultGrid, onApply, onClose } = props;
  const grid = attrs.wordTableGrid ?? defaultGrid;
  const [width, setWidth] = useState(() => shownWidth(attrs.wordTableWidth));
  const [borders, setBorders] = useState(attrs.wordTableBorderMode ?? "single-auto");
  const [autoFit, setAutoFit] = useState(attrs.wordTableAutoFit !== false);
  const [margins, setMargins] = useState(() => documentCellMargins(attrs));
  const [proportions, setProportions] = useState(() => percentages(grid));

  function apply() {
    const total = width.kind === "points" ? Math.round(width.value * 1440) : sum(grid);
    return onApply(
      validateDocumentTableFormat({
        wordTableGrid: documentTableGridFromProportions(proportions, total),
        wordTableWidth: storedWidth(width),
        wordTableBorderMode: borders,
        wordTableAutoFit: autoFit,
        ...changedMargins(attrs, margins),
      }),
    );
  }

  return (
    <FormDialog
      title="Table properties"
      action="Apply table properties"
      onApply={apply}
      onClose={onClose}
    >
      <div className="field-grid">
        <ChoiceField
          caption="Table width"
          label="Table width type"
          choices={widthKinds}
          value={width.kind}
          onChange={(kind) => setWidth({ kind, value: kind === "points" ? 6 : 100 })}
        />
        {width.kind !== "auto" && (
          <NumberField
            key={width.kind}
            label="Table width value"
            {...(width.kind === "points"
              ? { caption: "Width in inches", min: 1 / 1440, max: 20 }
              : { caption: "Width in percent", min: 0.02, max: 100, step: 0.02 })}
            value={width.value}
            onChange={(value) => setWidth({ ...width, value })}
          />
        )}
      </div>
      <ChoiceField
        caption="Borders"
        label="Table borders"
        choices={borderModes}
        value={borders}
        onChange={setBorders}
      />
      <CheckField
        caption="Resize columns to content"
        label="Resize table columns to content"
        value={autoFit}
        onChange={setAutoFit}
      />
      <FieldGroup
        caption="Cell margins (points)"
        hint="These defaults apply to cells without individual margin settings."
      >
        {sides.map((side) => (
          <NumberField
            key={side}
            caption={side[0]!.toUpperCase() + side.slice(1)}
            label={`Table cell ${side} margin`}
            min={0}
            max={720}
            step={0.05}
            value={margins[side]}
            onChange={(margin) => setMargins({ ...margins, [side]: margin })}
          />
        ))}
      </FieldGroup>
      <FieldGroup
        caption="Column proportions"
        hint="Use larger numbers for wider columns. These values are scaled to the table width."
      >
        {proportions.map((proportion, i) => (
          <NumberField
            key={i}
            caption={`Column ${i + 1}`}
            label={`Table column ${i + 1} proportion`}
            min={0.000_001}
            max={1_000_000}
            value={proportion}
            onChange={(value) => setProportions(proportions.with(i, value))}
          />
        ))}
      </FieldGroup>
      <button
        type="button"
        onClick={() => setProportions(proportions.map(() => 100 / proportions.length))}
      >
        Equal column widths
      </button>
    </FormDialog>
  );
}

/** In inches where the table's own is in points. */
function shownWidth(width: TableWidth | null | undefined): TableWidth {
  const { kind, value } = width ?? { kind: "percent", value: 100 };
  return { kind, value: kind === "points" ? value / 72 : value || 100 };
}

function storedWidth({ kind, value }: TableWidth): TableWidth {
  switch (kind) {
    case "auto":
      return { kind, value: 0 };
    case "percent":
      return { kind, value };
    case "points":
      return { kind, value: Math.round(value * 1440) / 20 };
  }
}

function percentages(grid: readonly number[]): number[] {
  const total = sum(grid);
  return grid.map((width) => Number(((width / total) * 100).toPrecision(12)));
}

/** Nothing when they are as before: the table may set fewer than all four. */
function changedMargins(attrs: TableAttributes, margins: Required<CellMargins>): TableAttributes {
  const before = documentCellMargins(attrs);
  const isChanged = sides.some((side) => margins[side] !== before[side]);
  return isChanged ? { wordTableMargins: margins } : {};
}
