// A field for a local date and time, or for a day alone.

import { inThisCentury } from "./local-time";

/** A year of more digits would be no date for the rest of the application. */
const latest = "9999-12-31T23:59";

type TimeFieldProps = {
  caption: string;
  /** As `localDateTimeValue` writes it, or empty. */
  value: string;
  onChange: (value: string) => void;
  /** Only the day is shown and chosen. Its hour stays, in case it counts again. */
  isDay?: boolean;
  min?: string | undefined;
  required?: boolean;
  readOnly?: boolean;
};

export function TimeField({ caption, value, onChange, isDay, min, ...field }: TimeFieldProps) {
  const shown = (time: string) => (isDay ? time.slice(0, 10) : time);
  /** Once the year is whole. Before that, the first digits of 2026 are those of another one. */
  const complete = () => {
    const whole = inThisCentury(value);
    if (whole !== value && !field.readOnly) onChange(whole);
  };
  return (
    <label>
      {caption}
      <input
        type={isDay ? "date" : "datetime-local"}
        value={shown(value)}
        min={min && shown(min)}
        max={shown(latest)}
        onChange={({ target: { value: entered } }) =>
          onChange(isDay && entered ? `${entered}${value.slice(10) || "T00:00"}` : entered)
        }
        onBlur={complete}
        onKeyDown={({ key }) => key === "Enter" && complete()}
        {...field}
      />
    </label>
  );
}
