// Ligature settings of text, named as Word files write them.

export const ligatureValues = [
  "none",
  "standard",
  "contextual",
  "historical",
  "discretional",
  "standardContextual",
  "standardHistorical",
  "contextualHistorical",
  "standardDiscretional",
  "contextualDiscretional",
  "historicalDiscretional",
  "standardContextualHistorical",
  "standardContextualDiscretional",
  "standardHistoricalDiscretional",
  "contextualHistoricalDiscretional",
  "all",
] as const;

export type LigatureSetting = (typeof ligatureValues)[number];

export function validateLigatures(value: unknown): LigatureSetting {
  if (!ligatureValues.includes(value as LigatureSetting))
    throw new Error("Unsupported Word ligature setting.");
  return value as LigatureSetting;
}

// The CSS words of `font-variant-ligatures`, each with the word that a setting's
// name contains when it is on.
const cssWords = [
  ["standard", "common-ligatures"],
  ["discretional", "discretionary-ligatures"],
  ["historical", "historical-ligatures"],
  ["contextual", "contextual"],
] as const;

/** The value of `font-variant-ligatures`, or nothing when there is no setting. */
export function ligatureCss(setting: unknown): string | undefined {
  if (setting == null) return undefined;
  const value = validateLigatures(setting);
  if (value === "none") return "none";
  const name = value.toLowerCase();
  return cssWords
    .map(([key, word]) => (name === "all" || name.includes(key) ? word : `no-${word}`))
    .join(" ");
}

const settingOfCss = new Map(ligatureValues.map((setting) => [ligatureCss(setting), setting]));

/** The setting that gives exactly this style text. */
export function ligatureFromCss(css: string): LigatureSetting | undefined {
  return settingOfCss.get(css);
}
