// The application's own fonts, Liberation 2.1.5 in `assets/fonts`, as wide as the
// usual Office fonts. A file is served only when it is exactly the one named here.

export type FontFile = {
  readonly file: string;
  readonly bytes: number;
  readonly sha256: string;
};

export const officeFontFiles: readonly FontFile[] = [
  {
    file: "LiberationSerif-Regular.ttf",
    bytes: 393576,
    sha256: "29d12439831b7f59194efec85872f24f54eff05738933f9a860220d2abff88ba",
  },
  {
    file: "LiberationSerif-Bold.ttf",
    bytes: 370096,
    sha256: "446a4421f297698427170fd7db20e59169a4188baaaf940e9bea58af6341a723",
  },
  {
    file: "LiberationSerif-Italic.ttf",
    bytes: 375632,
    sha256: "c1830c433ab41379f1139fac388989d37c9f08c81e1bd643efdcc7946db30753",
  },
  {
    file: "LiberationSerif-BoldItalic.ttf",
    bytes: 376772,
    sha256: "36dd6965be8915f6d7efb259757f1f7546a7c6f72c53a20bbe4ae7092f2cd558",
  },
  {
    file: "LiberationSans-Regular.ttf",
    bytes: 410712,
    sha256: "8d91388f1d3604b3b8ae0e3ee2d140e50cd6122f9214514f4aca772540a4076d",
  },
  {
    file: "LiberationSans-Bold.ttf",
    bytes: 414456,
    sha256: "ba0e0dc3f7aca5b0afbc31e800531ee43be3aa79ae35b2ef1f6470a9547765c4",
  },
  {
    file: "LiberationSans-Italic.ttf",
    bytes: 415816,
    sha256: "01f559e5c501d3d5777647c6a92b3ff37a4523bcf4f3b6e97ae052af567618b1",
  },
  {
    file: "LiberationSans-BoldItalic.ttf",
    bytes: 408996,
    sha256: "15c1068175252e4adee6d3721bf74064ffe437f679d9dbaeacd03fa7711a041b",
  },
  {
    file: "LiberationMono-Regular.ttf",
    bytes: 319508,
    sha256: "6b3809450cf6253b36d157198dc15004a5fbade9abad5543c377feb7bb29139c",
  },
  {
    file: "LiberationMono-Bold.ttf",
    bytes: 307996,
    sha256: "29534b0aad22fa386843365da6f04102df8d6a076e06a2a5ce270f83dd1bf351",
  },
  {
    file: "LiberationMono-Italic.ttf",
    bytes: 281536,
    sha256: "b35c3fc2f2d607782bcac01367f419a4a36d0fc48b2115ce6d17498343c3086e",
  },
  {
    file: "LiberationMono-BoldItalic.ttf",
    bytes: 284068,
    sha256: "f9f61b3d7f06f2f3f79faa961d77395cf35ade72cdec8521d7e60397194774da",
  },
];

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
