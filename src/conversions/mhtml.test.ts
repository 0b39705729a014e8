/*
 * Feeds handmade messages to the reader and checks either the page that comes back or the sentence
 * of the refusal. A message is described as an array of lines, joined by CRLF and turned into
 * bytes as latin1, so "\x94" in a line is the byte 0x94. The helpers that build multipart, nested
 * and encoded messages return such arrays too, so one can be wrapped in another. The last test
 * goes the other way, from the writer back into the reader, and pins the layout and the size limit
 * of the written file.
 */
import { expect, test } from "vitest";
import { readMhtml, writeMhtml } from "./mhtml";

/** Lines of a message whose characters are its bytes. */
const message = (...lines: string[]) => Buffer.from(lines.join("\r\n"), "latin1");
const read = (...lines: string[]) => Buffer.from(readMhtml(message(...lines))).toString();

const html = "Content-Type: text/html";
/**
 * The header is folded after its semicolon and the closing line ends in a space, so each test that
 * uses this also needs unfolding and the trimming of boundary lines.
 */
const multipart = (inner: string[], boundary = "b") => [
  `Content-Type: multipart/related;\r\n\tboundary="${boundary}"`,
  "",
  "Read this with a browser.",
  `--${boundary}`,
  ...inner,
  `--${boundary}-- `,
  "",
];

test("takes the first page out of its message", () => {
  const picture = ["Content-Type: image/png", "", "PNG", "--b"];
  const attachment = [html, "Content-Disposition: ATTACHMENT; filename=a", "", "no", "--b"];
  // Byte 93 is a curly quote in Windows-1252. The "=" after "line" joins it to the next row, where
  // "=3D" gives the equals sign that stays.
  const page = [
    `${html}; x=1; Charset = "Windows-1252"`,
    "Content-Transfer-Encoding: Quoted-Printable",
    "",
    "<p>=93one line=",
    "=3D\x94",
    "=", // ends in a break that belongs to the boundary
  ];
  expect(read(...multipart([...picture, ...attachment, ...page, "--b", html, "", "no"]))).toBe(
    "<p>“one line=”\r\n",
  );
});

test.each([
  ["UTF-8 without being told", [html, "", "Ã©"], "é"],
  ["UTF-16", [`${html}; charset=utf-16le`, "", "\xff\xfe\xe9\0"], "é"],
  ["base64", [html, "Content-Transfer-Encoding: base64", "", "PHA+", " YQ=="], "<p>a"],
  ["line feeds alone", [`${html}\n\n<p>\na`], "<p>\na"],
])("reads %s", (_, lines, page) => {
  expect(read(...lines)).toBe(page);
});

/**
 * Each level has its own boundary, b1 innermost, so an outer level doesn't end at the lines of an
 * inner one.
 */
const nested = (depth: number): string[] =>
  depth === 0 ? [html, "", "deep"] : multipart(nested(depth - 1), `b${depth}`);
const encoded = (encoding: string, body: string) => [
  html,
  `Content-Transfer-Encoding: ${encoding}`,
  "",
  body,
];

// The 100 extra delimiters make 101 parts, one too many, and the slice cuts off the closing line.
test.each([
  ["Invalid single-file web document headers.", [html]],
  ["Invalid single-file web document headers.", [`${html};${" ".repeat(16_384)}`, "", ""]],
  ["Invalid MIME header.", ["", "", "<p>"]],
  ["Duplicate MIME header.", [html, html.toUpperCase(), "", ""]],
  ["Invalid MIME boundary.", ["Content-Type: multipart/mixed", "", ""]],
  ["Invalid MIME boundary.", multipart([html, "", ""], "b".repeat(71))],
  ["Incomplete or oversized MIME document.", multipart([html, "", "a"]).slice(0, -2)],
  ["Incomplete or oversized MIME document.", multipart([...Array(100).fill("--b"), html, "", ""])],
  ["This single-file web document is too complex.", nested(5)],
  ["Unsupported web document text encoding.", [`${html}; charset=iso-8859-2`, "", ""]],
  ["Unsupported MIME text encoding.", encoded("x-uuencode", "")],
  ["Invalid MIME base64.", encoded("base64", "PHA")],
  ["Invalid MIME base64.", encoded("base64", "PH=+")],
  ["Invalid MIME quoted-printable.", encoded("quoted-printable", "=4")],
  ["The letters of this web page can’t be read. Save the page as UTF-8", [html, "", "\xff"]],
  ["This single-file web document has no supported HTML body.", ["Content-Type: a/b", "", ""]],
])("refuses: %s", (sentence, lines) => {
  expect(() => read(...lines)).toThrow(sentence);
});

test("reads parts down to the fourth level", () => {
  expect(read(...nested(4))).toBe("deep");
});

test("writes what it reads", () => {
  const page = `<p>${"é".repeat(40)}`;
  const file = Buffer.from(writeMhtml(page)).toString();
  expect(Buffer.from(readMhtml(writeMhtml(page))).toString()).toBe(page);
  // The page has 3 + 40 × 2 = 83 bytes, which become 112 base64 characters: a line of 76 and one
  // of 36.
  expect(file.split("\r\n").slice(4)).toEqual([
    "",
    expect.stringMatching(/^.{76}$/),
    expect.stringMatching(/^.{36}$/),
    "",
  ]);
  expect(Buffer.from(writeMhtml("")).toString()).toMatch(/html\r\n\r\n\r\n$/);
  const largest = Buffer.alloc(7 * 1024 * 1024, " ");
  expect(writeMhtml(largest).length).toBeLessThan(10 * 1024 * 1024);
  expect(() => writeMhtml(Buffer.concat([largest, largest.subarray(0, 1)]))).toThrow(
    "Export a single-file web document up to 7 MiB.",
  );
});
