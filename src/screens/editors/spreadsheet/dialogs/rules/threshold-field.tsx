// Where the bars or colours of a conditional format begin, change or end.

import type { VisualThreshold } from "../../../../../workbook/model/data-rules";
import { ChoiceField, NumberField, type Choices } from "../../../dialogs/form-fields";

export type ThresholdPlace = "minimum" | "midpoint" | "maximum";

type ThresholdFieldProps = {
  place: ThresholdPlace;
  value: VisualThreshold;
  onChange: (threshold: VisualThreshold) => void;
};

type ThresholdType = VisualThreshold["type"];

export const numberTypes: Choices<Exclude<ThresholdType, "min" | "max">> = [
  ["num", "Number"],
  ["percent", "Percent"],
  ["percentile", "Percentile"],
];

const places: Record<ThresholdPlace, { word: string; types: Choices<ThresholdType> }> = {
  minimum: { word: "Minimum", types: [["min", "Lowest value"], ...numberTypes] },
  midpoint: { word: "Midpoint", types: numberTypes },
  maximum: { word: "Maximum", types: [["max", "Highest value"], ...numberTypes] },
};

export function ThresholdField({ place, value: threshold, onChange }: ThresholdFieldProps) {
  const { word, types } = places[place];
  const { type, value = 50 } = threshold;
  return (
    <div className="threshold">
      <ChoiceField
        caption={`${word} type`}
        label={`${word} threshold type`}
        choices={types}
        value={type}
        onChange={(type) => onChange({ type, value })}
      />
      {type !== "min" && type !== "max" && (
        <NumberField
          caption={`${word} value`}
          label={`${word} threshold value`}
          required={false}
          value={value}
          onChange={(value) => onChange({ type, value })}
        />
      )}
    </div>
  );
}
