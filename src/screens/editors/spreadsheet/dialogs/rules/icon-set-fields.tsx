// Which icons a conditional format shows, and from where on each of them.

import { worksheetIcon, worksheetIconDataUrl } from "../../../../../workbook/look/worksheet-icons";
import type { IconSetName, VisualThreshold } from "../../../../../workbook/model/data-rules";
import { defaultIconThresholds, worksheetIconSets } from "../../../../../workbook/rules/icon-sets";
import { CheckField, ChoiceField, NumberField, type Choices } from "../../../dialogs/form-fields";
import { numberTypes } from "./threshold-field";

export type IconSetDraft = {
  iconSet: IconSetName;
  reverse: boolean;
  showValue: boolean;
  thresholds: VisualThreshold[]; // the first one is where the cells begin
};

type IconSetFieldsProps = { value: IconSetDraft; onChange: (icons: IconSetDraft) => void };

const iconSets: Choices<IconSetName> = [...worksheetIconSets];

const comparisons: Choices<"gte" | "gt"> = [
  ["gte", "At least"],
  ["gt", "Greater than"],
];

export function IconSetFields({ value: icons, onChange }: IconSetFieldsProps) {
  const { iconSet, reverse, showValue, thresholds } = icons;
  return (
    <>
      <div className="icon-style">
        <ChoiceField
          caption="Icon style"
          choices={iconSets}
          value={iconSet}
          onChange={(iconSet) =>
            onChange({ ...icons, iconSet, thresholds: defaultIconThresholds(iconSet) })
          }
        />
        <div className="icon-preview" role="group" aria-label="Icon preview">
          {thresholds.map((_, level) => (
            <img
              key={level}
              src={worksheetIconDataUrl(worksheetIcon(icons, level))}
              width={20}
              height={20}
              alt={`Level ${level + 1}`}
            />
          ))}
        </div>
      </div>
      <div className="icon-options">
        <CheckField
          caption="Reverse icon order"
          value={reverse}
          onChange={(reverse) => onChange({ ...icons, reverse })}
        />
        <CheckField
          caption="Show values with icons"
          value={showValue}
          onChange={(showValue) => onChange({ ...icons, showValue })}
        />
      </div>
      {thresholds.slice(1).map((threshold, at) => (
        <LevelFields
          key={`${iconSet} ${at}`}
          level={at + 2}
          value={threshold}
          onChange={(threshold) =>
            onChange({ ...icons, thresholds: thresholds.with(at + 1, threshold) })
          }
        />
      ))}
    </>
  );
}

type LevelFieldsProps = {
  level: number;
  value: VisualThreshold;
  onChange: (threshold: VisualThreshold) => void;
};

function LevelFields({ level, value: threshold, onChange }: LevelFieldsProps) {
  const type = threshold.type as (typeof numberTypes)[number][0];
  const { gte, ...limit } = threshold;
  return (
    <div className="icon-level">
      <ChoiceField
        caption={`Level ${level}`}
        label={`Icon ${level} comparison`}
        choices={comparisons}
        value={gte === false ? "gt" : "gte"}
        onChange={(comparison) => onChange(comparison === "gt" ? { ...limit, gte: false } : limit)}
      />
      <NumberField
        caption="Threshold"
        label={`Icon ${level} threshold`}
        required={false}
        value={threshold.value!}
        onChange={(value) => onChange({ ...threshold, value })}
      />
      <ChoiceField
        caption="Type"
        label={`Icon ${level} threshold type`}
        choices={numberTypes}
        value={type}
        onChange={(type) => onChange({ ...threshold, type })}
      />
    </div>
  );
}
