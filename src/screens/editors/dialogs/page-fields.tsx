// The fields for paper, margins, header and footer, which documents and worksheets have in
// common.

import { paperSizes, type PaperName } from "../../../core/model/paper";
import { ChoiceField, NumberField, TextField, type Choices } from "./form-fields";

const papers: Choices<PaperName> = paperSizes.map(({ name }) => [name, name]);
const sides = ["top", "right", "bottom", "left"] as const;

type Side = (typeof sides)[number];

type PaperFieldProps = { label: string; value: string; onChange: (paper: PaperName) => void };

export function PaperField({ value, ...field }: PaperFieldProps) {
  return <ChoiceField caption="Paper" choices={papers} value={value as PaperName} {...field} />;
}

type MarginFieldsProps = {
  unit: string; // how captions write "inches"
  label?: (side: Side) => string;
  /** True when left out: the browser asks for a number. */
  required?: boolean;
  value: Record<Side, number>;
  onChange: (margin: Partial<Record<Side, number>>) => void;
};

export function MarginFields(props: MarginFieldsProps) {
  const { unit, label, required = true, value, onChange } = props;
  return sides.map((side) => (
    <NumberField
      key={side}
      caption={`${side[0]!.toUpperCase()}${side.slice(1)} margin (${unit})`}
      label={label?.(side)}
      min={0.25}
      max={2}
      step={0.05}
      required={required}
      value={value[side]}
      onChange={(margin) => onChange({ [side]: margin })}
    />
  ));
}

type Headers = { header: string; footer: string };

type HeaderFieldsProps = {
  label?: string; // of the header
  maxLength: number;
  value: Headers;
  onChange: (changes: Partial<Headers>) => void;
};

export function HeaderFields({ label, maxLength, value, onChange }: HeaderFieldsProps) {
  return (
    <>
      <TextField
        caption="Header"
        label={label}
        maxLength={maxLength}
        value={value.header}
        onChange={(header) => onChange({ header })}
      />
      <TextField
        caption="Footer"
        maxLength={maxLength}
        value={value.footer}
        onChange={(footer) => onChange({ footer })}
      />
    </>
  );
}
