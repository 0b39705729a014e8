// The application's own fonts, Liberation 2.1.5 in `assets/fonts`, as wide as the
// usual Office fonts. A file is served only when it is exactly the one in the manifest.

import manifest from "../../../assets/fonts/liberation-2.1.5/manifest.json" with { type: "json" };

type FontFile = {
  readonly file: string;
  readonly bytes: number;
  readonly sha256: string;
};

/** Without the licence, which the manifest names too. */
export const officeFontFiles: readonly FontFile[] = manifest.filter(({ file }) =>
  file.endsWith(".ttf"),
);

/** The font faces for a page that finds the files under `base`. */
export function officeFontCss(base = "./fonts/"): string {
  return officeFontFiles.map(({ file }) => fontFace(file, base)).join("\n");
}

/** "LiberationSerif-BoldItalic.ttf" is the bold italic face of "Tamwick Liberation Serif". */
function fontFace(file: string, base: string): string {
  const [, family, face] = /^Liberation(\w+)-(\w+)\.ttf$/.exec(file)!;
  const weight = face.includes("Bold") ? 700 : 400;
  const style = face.includes("Italic") ? "italic" : "normal";
  const source = `url("${base}${file}") format("truetype")`;
  // Text waits for its font: in another one its lines would break elsewhere.
  return `@font-face{font-family:"Tamwick Liberation ${family}";src:${source};font-weight:${weight};font-style:${style};font-display:block}`;
}
