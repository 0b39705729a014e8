import { expect, test } from "vitest";
import { decodeBase64 } from "../../model/pictures/base64";
import { smallPng } from "../../testing/pictures";
import { p, phrases, r, readWord, w, type WordParts } from "./testing/read-word";

const bytes = decodeBase64(smallPng.slice(smallPng.indexOf(",") + 1));
const parts: WordParts = {
  links: {
    picture: ["image", "media/image1.png"],
    text: ["image", "../notes.txt"],
    outside: ["image", "https://example.org/a.png"],
    page: ["hyperlink", "https://example.org/"],
  },
  files: { "word/media/image1.png": bytes, "notes.txt": "a" },
};

type Look = {
  extent?: string;
  blip?: string;
  turn?: string;
  crop?: string;
  more?: string;
  shape?: string;
  beside?: string;
};

function drawing({
  extent = `cx="19050" cy="9525"`,
  blip = `r:embed="picture"`,
  turn = "",
  crop = "",
  more = "",
  shape = `<a:prstGeom prst="rect"/><a:ln><a:noFill/></a:ln>`,
  beside = "",
}: Look = {}) {
  const picture = `<pic:pic><pic:blipFill><a:blip ${blip}/>${crop}</pic:blipFill><pic:spPr><a:xfrm ${turn}/>${shape}</pic:spPr></pic:pic>${beside}`;
  return (
    `<w:drawing><wp:inline><wp:extent ${extent}/><wp:docPr id="1" name="a" descr="two pixels">${more}</wp:docPr>` +
    `<a:graphic><a:graphicData>${picture}</a:graphicData></a:graphic></wp:inline></w:drawing>`
  );
}
const run = (content: string) => `<w:r>${content}</w:r>`;

test.each([
  [undefined, {}],
  ["center", { textAlign: "center" }],
  ["end", { textAlign: "right" }],
])("a picture alone in a paragraph with the alignment %s", (alignment, expected) => {
  const { blocks, issues } = readWord(p(run(drawing()), alignment && w("jc", alignment)), parts);
  expect(issues).toEqual([]);
  const attrs = { src: smallPng, width: 2, height: 1, alt: "two pixels", ...expected };
  expect(blocks).toEqual([{ type: "image", attrs }]);
});

test("a picture stands where its paragraph's style puts it", () => {
  const styles = `<w:style w:styleId="Figure"><w:pPr>${w("jc", "center")}</w:pPr></w:style>`;
  const { blocks, issues } = readWord(p(run(drawing()), w("pStyle", "Figure")), {
    ...parts,
    styles,
  });
  expect(issues).toEqual([]);
  expect(blocks[0].attrs).toMatchObject({ textAlign: "center" });
});

test("a picture may be 8,000 pixels wide", () => {
  const extent = `cx="76200000" cy="9525"`;
  expect(phrases(p(run(drawing({ extent }))), parts)).toEqual([]);
});

const mixed = "pictures mixed with paragraph text or review annotations";
const changed = "floating, cropped or transformed pictures";
const unsupported = "unsupported or oversized pictures";
const alone = (look: Look) => p(run(drawing(look)));

test.each([
  [mixed, "text", p(run(drawing()) + r("a"))],
  [mixed, "another picture", p(run(drawing() + drawing()))],
  [mixed, "a page break", p(run(drawing() + `<w:br w:type="page"/>`))],
  [mixed, "a tab", p(run(w("tab") + drawing()))],
  [mixed, "a field", p(run(drawing()) + `<w:fldSimple w:instr="PAGE"/>`)],
  [mixed, "a link around it", p(`<w:hyperlink r:id="page">${run(drawing())}</w:hyperlink>`)],
  [mixed, "a link on it", alone({ more: `<a:hlinkClick r:id="page"/>` })],
  [mixed, "a comment", p(`<w:commentRangeStart w:id="0"/>${run(drawing())}`)],
  [changed, "floating", p(run(drawing().replaceAll("wp:inline", "wp:anchor")))],
  [changed, "cropped", alone({ crop: `<a:srcRect l="1000"/>` })],
  [changed, "turned", alone({ turn: `rot="5400000"` })],
  [changed, "round", alone({ shape: `<a:prstGeom prst="ellipse"/>` })],
  [changed, "framed", alone({ shape: "<a:ln><a:solidFill/></a:ln>" })],
  [changed, "with a shadow", alone({ shape: "<a:effectLst><a:outerShdw/></a:effectLst>" })],
  [changed, "with an arrow over it", alone({ beside: "<x:arrow/>" })],
  ["linked pictures", "outside", alone({ blip: `r:embed="outside"` })],
  ["linked pictures", "inside and outside", alone({ blip: `r:embed="picture" r:link="outside"` })],
  [unsupported, "a text", alone({ blip: `r:embed="text"` })],
  [unsupported, "over 8,000 pixels", alone({ extent: `cx="76200001" cy="9525"` })],
  ["unsupported picture alignment", "justified", p(run(drawing()), w("jc", "both"))],
])("%s: %s", (phrase, _, body) => {
  const found = phrases(body, parts);
  expect(found[0]).toBe(phrase);
  // The file keeps a picture that the document has no place for.
  expect(found.at(-1)).toBe("additional Word content: image1.png");
});
