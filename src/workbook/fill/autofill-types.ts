// The ways in which AutoFill continues cells, in the order of lists. Macros know each
// by its place.

export const autoFillTypes = [
  { key: "default", label: "Automatic" },
  { key: "copy", label: "Copy cells" },
  { key: "series", label: "Extend series" },
  { key: "formats", label: "Formats only" },
  { key: "values", label: "Fill without formatting" },
  { key: "days", label: "Days" },
  { key: "weekdays", label: "Weekdays" },
  { key: "months", label: "Months" },
  { key: "years", label: "Years" },
  { key: "linear", label: "Linear trend" },
  { key: "growth", label: "Growth trend" },
  { key: "flash", label: "Flash Fill" },
] as const;

export type AutoFillType = (typeof autoFillTypes)[number]["key"];
