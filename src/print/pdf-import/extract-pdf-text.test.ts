/*
 * Builds small PDFs in memory, runs them through the real library and compares the lines that come
 * back, or the sentence of the refusal. Pieces are placed by coordinates, because spaces and
 * reading order are worked out from positions. The last two tests need no PDF: they hand finished
 * answers to the model and to the validation.
 */
import path from "node:path";
import { expect, test } from "vitest";
import { documentLayout } from "../../documents/model/layout";
import { validateRichDocument } from "../../documents/model/validate";
import { extractPdfText } from "./extract-pdf-text";
import { pdfTextModel, validatePdfText } from "./pdf-text";
import { helloText, smallPdf } from "./testing/small-pdf";

/**
 * `path.resolve` drops a closing slash, so it is added again. The folder is found from the working
 * directory.
 */
const characterMaps = `${path.resolve("node_modules/pdfjs-dist/cmaps")}/`;
const extract = (pdf: Uint8Array) => extractPdfText(pdf, { characterMaps });

/** Pieces of text, each at a place of its own. */
const pieces = (...placed: [x: number, y: number, text: string][]) =>
  `BT /F 10 Tf ${placed.map(([x, y, text]) => `1 0 0 1 ${x} ${y} Tm (${text}) Tj `).join("")}ET`;

test.each([
  ["a gap is a space", pieces([20, 200, "Hello"], [45, 200, "World"]), ["Hello World"]],
  ["letters set apart stay one word", pieces([20, 200, "Wo"], [35.3, 200, "rld"]), ["World"]],
  ["a column may be drawn first", pieces([120, 200, "5.00"], [20, 200, "3"]), ["5.00 3"]],
  ["each line is one", pieces([20, 200, "One"], [20, 180, "Two"]), ["One", "Two"]],
])("%s", async (_, content, lines) => {
  expect(await extract(smallPdf(content))).toEqual({ version: 1, pages: [lines] });
});

/** Of pieces such as "5.00@20". A to D are Arabic letters in the shapes that they have in words. */
function arabicPdf(placed: string) {
  // Code 65 is "A", so A to D get these four glyphs. The reader turns the shapes into plain
  // letters, which is why the expected lines hold those.
  const letters = "/uniFE8E/uniFEDF/uniFEAE/uniFEE3";
  const widths = "500 ".repeat(29); // from the first bracket to D
  const font = `/FirstChar 40/Widths[${widths}]/Encoding<</Differences[65${letters}]>>`;
  const drawn = placed.split(" ").map((piece) => {
    const [text, x] = piece.split("@") as [string, string];
    // Marked content keeps neighbouring pieces apart as items, so the reader has to order them
    // itself.
    return `/Span BMC ${pieces([Number(x), 200, text])} EMC `;
  });
  return smallPdf(drawn.join(""), { font });
}

// A letter is 5 wide (500/1000 of size 10), and a gap above 1.2 is a space. In the first case B
// ends at 60 and C begins at 63: a space. A and B touch, as do C and D. Read backwards, that gives
// D C, space, B A.
test.each([
  ["letter by letter", "A@50 B@55 C@63 D@68", "مر لا"],
  ["the row of a table", "5.00@20 3@60 C@90 D@95", "مر 3 5.00"],
  ["a number in two pieces", "5@20 .00@25 C@90 D@95", "مر 5.00"],
  ["a word in brackets", "\\(@45 C@50 D@55 \\)@60", "(مر)"],
  ["a word among others", "xyz@20 C@50 D@55 7@70", "xyz مر 7"],
  ["what was drawn from the right", "D@55 C@50 12@20", "مر 12"],
])("Arabic is read from the right: %s", async (_, placed, line) => {
  expect((await extract(arabicPdf(placed))).pages).toEqual([[line]]);
});

const locked = `/ID[<00><00>]/Encrypt<</Filter/Standard/V 1/R 2/P -4/O<${"11".repeat(32)}>/U<${"22".repeat(32)}>>>`;
/** Text beyond the page's edge doesn't count. The library holds back what follows until it is read. */
const tiny = "BT /F .001 Tf 20 200 Td";
/**
 * About 108,000 characters on some 2,000 lines stay below the limits for text and lines, so only
 * the length of a single line can refuse this.
 */
const longLine = `${tiny} (${"x".repeat(100_001)}) Tj${" 0 -1 Td (more) Tj".repeat(2_000)} ET`;

// The late beginning puts "%PDF-" at bytes 1,020 to 1,024, so its last character falls just
// outside the 1,024 bytes searched.
test.each([
  ["a scan", smallPdf("q Q", { pages: 2 }), "Scanned PDFs need OCR."],
  ["101 pages", smallPdf(helloText, { pages: 101 }), "exceeds the text import limit"],
  ["a line without end", smallPdf(longLine), "exceeds the text import limit"],
  ["a file with a password", smallPdf(helloText, { trailer: locked }), "Password-protected"],
  ["half a file", smallPdf().subarray(0, 300), "could not be read safely"],
  ["a late beginning", Buffer.concat([Buffer.alloc(1_020), smallPdf()]), "read safely"],
  ["an empty file", new Uint8Array(), "exceeds the text import limit"],
])("%s says what is wrong", async (_, pdf, sentence) => {
  await expect(extract(pdf)).rejects.toThrow(sentence);
});

test("a text becomes a document with its lines and pages", () => {
  const text = { version: 1, pages: [["One", "", "  two\tthree"], ["Four"]] };
  const model = pdfTextModel(text, documentLayout());
  validateRichDocument(model);
  // An empty line stays as a paragraph without content, and the break stands only between pages.
  expect(model.doc.content).toEqual([
    { type: "paragraph", content: [{ type: "text", text: "One" }] },
    { type: "paragraph" },
    { type: "paragraph", content: [{ type: "text", text: "  two\tthree" }] },
    { type: "pageBreak" },
    { type: "paragraph", content: [{ type: "text", text: "Four" }] },
  ]);
});

const lines = (count: number) => Array.from({ length: count }, () => "x");

// 2,400 and 2,401 lines make 4,801, one too many. The "é" case has 550,005 characters, but
// 1,100,005 bytes in UTF-8, which is above 1 MiB.
test.each([
  [{ version: 2, pages: [["x"]] }, "PDF_LIMIT"],
  [{ version: 1, pages: [] }, "PDF_LIMIT"],
  [{ version: 1, pages: [lines(2_400), lines(2_401)] }, "PDF_LIMIT"],
  [
    { version: 1, pages: [["é".repeat(100_000), ...lines(5)], Array(5).fill("é".repeat(90_000))] },
    "PDF_LIMIT",
  ],
  [{ version: 1, pages: [["half \ud83d"]] }, "PDF_INVALID"],
  [{ version: 1, pages: [["no\uFFFEletter"]] }, "PDF_INVALID"],
  [{ version: 1, pages: [[" \t"], [""]] }, "PDF_EMPTY"],
  [null, "PDF_LIMIT"],
])("an answer that breaks the rules is refused (%#)", (answer, code) => {
  expect(() => validatePdfText(answer)).toThrow(expect.objectContaining({ code }));
});
