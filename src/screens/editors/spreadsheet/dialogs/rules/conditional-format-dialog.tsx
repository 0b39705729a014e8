// Lets the look of cells follow their values.

import { useState } from "react";
import { dataRange } from "../../../../../formula/cell-address";
import type {
  ConditionalFormatRule,
  IconSetName,
  VisualThreshold,
} from "../../../../../workbook/model/data-rules";
import { defaultIconThresholds } from "../../../../../workbook/rules/icon-sets";
import { FormDialog } from "../../../dialogs/form-dialog";
import { CheckField, ChoiceField, type Choices } from "../../../dialogs/form-fields";
import type { SheetValues } from "../../values/sheet-values";
import { ColorField } from "./color-field";
import {
  allOperators,
  comparisonOf,
  ConditionEditor,
  firstCondition,
  type ConditionDraft,
} from "./condition-editor";
import type { DataFeatureDialogProps } from "./data-features-dialog";
import { ExistingRules } from "./existing-rules";
import { IconSetFields, type IconSetDraft } from "./icon-set-fields";
import { firstRuleFormula, readableFormula, RuleFormulaField } from "./rule-formula-field";
import { withReadLimits } from "./limits";
import { RuleRangeField } from "./rule-range-field";
import { ThresholdField, type ThresholdPlace } from "./threshold-field";

type RuleType = "comparison" | "formula" | "dataBar" | "colorScale" | "colorScale3" | "iconSet";

type FormatDraft = {
  type: RuleType;
  condition: ConditionDraft;
  formula: string;
  fill: string; // also the colour of bars, and of a scale's lowest values
  color: string;
  bold: boolean;
  midpointColor: string;
  maximumColor: string;
  thresholds: Record<ThresholdPlace, VisualThreshold>;
  icons: IconSetDraft;
};

const types: Choices<RuleType> = [
  ["comparison", "Cell value"],
  ["formula", "Custom formula"],
  ["dataBar", "Data bars"],
  ["colorScale", "Two-color scale"],
  ["colorScale3", "Three-color scale"],
  ["iconSet", "Icon sets"],
];

const firstIcons: IconSetName = "3Arrows";

const firstFormat: Omit<FormatDraft, "formula"> = {
  type: "comparison",
  condition: firstCondition,
  fill: "#fff2cc",
  color: "#17233b",
  bold: false,
  midpointColor: "#ffeb84",
  maximumColor: "#63be7b",
  thresholds: {
    minimum: { type: "min" },
    midpoint: { type: "percentile", value: 50 },
    maximum: { type: "max" },
  },
  icons: {
    iconSet: firstIcons,
    reverse: false,
    showValue: true,
    thresholds: defaultIconThresholds(firstIcons),
  },
};

export function ConditionalFormatDialog(props: DataFeatureDialogProps) {
  const { values, range, onApply, onClose } = props;
  const [ref, setRef] = useState(range);
  const [draft, setDraft] = useState<FormatDraft>(() => ({
    ...firstFormat,
    formula: firstRuleFormula(range),
  }));
  const edit = (changes: Partial<FormatDraft>) => setDraft({ ...draft, ...changes });
  const { type } = draft;

  return (
    <FormDialog
      title="Conditional formatting"
      action="Add rule"
      onApply={() =>
        onApply("conditionalFormats", (rules = []) => [...rules, ruleOf(ref, draft, values)])
      }
      onClose={onClose}
      below={
        <ExistingRules
          rules={values.sheet.conditionalFormats}
          values={values}
          onChange={(change) => onApply("conditionalFormats", change)}
        />
      }
    >
      <div className="field-grid">
        <RuleRangeField value={ref} onChange={setRef} />
        <ChoiceField
          caption="Rule type"
          choices={types}
          value={type}
          onChange={(type) => edit({ type })}
        />
      </div>
      {type === "comparison" && (
        <ConditionEditor
          operators={allOperators}
          value={draft.condition}
          onChange={(condition) => edit({ condition })}
        />
      )}
      {type === "formula" && (
        <RuleFormulaField value={draft.formula} onChange={(formula) => edit({ formula })} />
      )}
      {type === "iconSet" ? (
        <IconSetFields value={draft.icons} onChange={(icons) => edit({ icons })} />
      ) : (
        <ColorFields draft={draft} onChange={edit} />
      )}
      {thresholdPlaces[type].map((place) => (
        <ThresholdField
          key={place}
          place={place}
          value={draft.thresholds[place]}
          onChange={(threshold) =>
            edit({ thresholds: { ...draft.thresholds, [place]: threshold } })
          }
        />
      ))}
    </FormDialog>
  );
}

const thresholdPlaces: Record<RuleType, ThresholdPlace[]> = {
  comparison: [],
  formula: [],
  dataBar: ["minimum", "maximum"],
  colorScale: ["minimum", "maximum"],
  colorScale3: ["minimum", "midpoint", "maximum"],
  iconSet: [],
};

type ColorFieldsProps = {
  draft: FormatDraft;
  onChange: (changes: Partial<FormatDraft>) => void;
};

function ColorFields({ draft, onChange }: ColorFieldsProps) {
  const { type, fill, color, bold, midpointColor, maximumColor } = draft;
  const isScale = type === "colorScale" || type === "colorScale3";
  const isPlain = type === "comparison" || type === "formula";
  return (
    <div className="color-fields">
      <ColorField
        caption={isScale ? "Minimum color" : "Fill color"}
        value={fill}
        onChange={(fill) => onChange({ fill })}
      />
      {type === "colorScale3" && (
        <ColorField
          caption="Midpoint color"
          value={midpointColor}
          onChange={(midpointColor) => onChange({ midpointColor })}
        />
      )}
      {isScale && (
        <ColorField
          caption="Maximum color"
          value={maximumColor}
          onChange={(maximumColor) => onChange({ maximumColor })}
        />
      )}
      {isPlain && (
        <>
          <ColorField
            caption="Text color"
            value={color}
            onChange={(color) => onChange({ color })}
          />
          <CheckField caption="Bold" value={bold} onChange={(bold) => onChange({ bold })} />
        </>
      )}
    </div>
  );
}

function ruleOf(ref: string, draft: FormatDraft, values: SheetValues): ConditionalFormatRule {
  const { type, fill, color, bold, midpointColor, maximumColor, icons } = draft;
  const thresholds = thresholdPlaces[type].map((place) =>
    withoutIdleValue(draft.thresholds[place]),
  );
  switch (type) {
    case "comparison":
      return {
        ref,
        ...withReadLimits(comparisonOf(draft.condition), values, dataRange(ref)),
        format: { fill, color, bold },
      };
    case "formula":
      return {
        ref,
        kind: type,
        formula: readableFormula(draft.formula),
        format: { fill, color, bold },
      };
    case "dataBar":
      return { ref, kind: type, colors: [fill], thresholds };
    case "colorScale":
      return { ref, kind: type, colors: [fill, maximumColor], thresholds };
    case "colorScale3":
      return {
        ref,
        kind: "colorScale",
        colors: [fill, midpointColor, maximumColor],
        thresholds,
      };
    case "iconSet":
      return { ref, kind: type, ...icons };
  }
}

/** The lowest and the highest value need none, but a typed one is kept for later. */
function withoutIdleValue({ type, value }: VisualThreshold): VisualThreshold {
  return type === "min" || type === "max" ? { type } : { type, value: value! };
}
