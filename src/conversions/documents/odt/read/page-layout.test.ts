import { expect, test } from "vitest";
import { readOdtDocument } from "../read-odt-document";
import { odtFile } from "../testing/odt-file";

const pageOf = (page: {
  size?: string;
  properties?: string;
  columns?: string;
  master?: string;
  running?: string;
  more?: string;
  body?: string;
  common?: string;
  automatic?: string;
  headerHeight?: string;
}) => {
  const { size = `fo:page-width="210mm" fo:page-height="297mm"`, properties = `fo:margin="1in"` } =
    page;
  const file = odtFile({
    pages: `<style:page-layout style:name="L"><style:page-layout-properties ${size} ${properties}>${page.columns ?? ""}</style:page-layout-properties>${page.headerHeight ? `<style:header-style><style:header-footer-properties fo:min-height="${page.headerHeight}"/></style:header-style>` : ""}</style:page-layout>`,
    masters: `<style:master-page style:name="M" style:page-layout-name="L" ${page.master ?? ""}>${page.running ?? ""}</style:master-page>${page.more ?? ""}`,
    body: page.body ?? "<text:p>a</text:p>",
    common: page.common,
    automatic: page.automatic,
  });
  const { layout, warning } = readOdtDocument(file);
  return { ...layout, ...(warning && { warning }) };
};

const footer = (...paragraphs: string[]) =>
  `<style:footer>${paragraphs.map((text) => `<text:p>${text}</text:p>`).join("")}</style:footer>`;
const number = `<text:page-number text:select-page="current">9</text:page-number>`;
const line = (color: string) =>
  `<style:column-sep style:style="solid" style:width="0.5pt" style:height="100%" style:vertical-align="middle" style:color="${color}"/>`;
const columns = (inner = "") =>
  `<style:columns fo:column-count="2" fo:column-gap="0.5in">${inner}</style:columns>`;
const naming = (master: string) =>
  `<style:style style:name="P" style:family="paragraph" style:master-page-name="${master}"/>`;
const second = `<style:master-page style:name="N" style:page-layout-name="L"/>`;
const named = `<text:p text:style-name="P">a</text:p>`;

test.each([
  [{}, { paper: "A4", landscape: false, top: 1, left: 1, footer: "", pageNumbers: false }],
  [{ size: `fo:page-width="11in" fo:page-height="8.5in"` }, { paper: "Letter", landscape: true }],
  [{ properties: `fo:margin="2cm" fo:margin-left="36pt"` }, { left: 0.5, right: 1134 / 1440 }],
  [{ columns: columns() }, { columns: 2, columnGap: 0.5, columnSeparator: false }],
  [{ columns: columns(line("#000000")) }, { columnSeparator: true }],
  [
    {
      running: `<style:header><text:p>a <text:span> b</text:span></text:p><text:p>c</text:p></style:header>`,
    },
    { header: "a b\nc" },
  ],
  [{ running: footer("a", number) }, { footer: "a", pageNumbers: true }],
  [{ running: footer(`Page ${number}`) }, { footer: "Page", pageNumbers: true }],
  [{ running: `<style:header style:display="false"><text:list/></style:header>` }, { header: "" }],
  [{ more: second, automatic: naming("M"), body: named }, { paper: "A4" }],
  [{ automatic: naming(""), body: named }, { paper: "A4" }],
  [
    // As LibreOffice writes it, with much that says nothing.
    {
      properties: `style:num-format="1" fo:margin="1in" fo:margin-top="0.5in" style:writing-mode="lr-tb" style:layout-grid-color="#c0c0c0" style:layout-grid-mode="none" style:footnote-max-height="0in" loext:margin-gutter="0in"`,
      columns: `<style:footnote-sep style:width="0.0071in"/>`,
      running: "<style:header><text:p>Top</text:p></style:header>",
      more: `<style:master-page style:name="Standard" style:page-layout-name="L"/>`,
      automatic: naming("M"),
      body: named,
      headerHeight: "0.4in",
    },
    { header: "Top", top: 0.9, bottom: 1 },
  ],
])("reads the page %j", (page, layout) => {
  const read = pageOf(page);
  expect(read).toMatchObject(layout);
  expect(read).not.toHaveProperty("warning");
});

const partOmitted = expect.stringContaining("have no counterpart here and were left out");

test.each([
  [{ size: `fo:page-width="210mm" fo:page-height="290mm"` }, { paper: "Letter", top: 1 }],
  [{ properties: `fo:margin="0.2in" fo:margin-left="2in"` }, { paper: "A4", left: 2, top: 1 }],
  [{ properties: `fo:margin="2in" fo:background-color="#ffffff"` }, { top: 2 }],
  [{ columns: columns(line("#333333")), running: footer("a") }, { footer: "a" }],
  [{ columns: columns("<style:column/>") }, { paper: "A4" }],
  [
    {
      master: `style:next-style-name="N"`,
      more: second,
      automatic: naming("M"),
      body: named,
    },
    { paper: "A4" },
  ],
  [
    {
      more: second,
      automatic: naming("M"),
      body: named + `<text:p text:style-name="Q"/>`,
      common: naming("N").replace(`"P"`, `"Q"`),
    },
    { paper: "A4" },
  ],
  [{ running: footer(number, "a") }, { footer: "", pageNumbers: false }],
  [{ running: footer(number, "Version 9") }, { footer: "", pageNumbers: false }],
  [{ running: footer(`${number} of Volume 9`) }, { footer: "", pageNumbers: false }],
  [{ running: footer(number).replaceAll("footer", "header") }, { header: "" }],
  [{ running: footer("a".repeat(501)) }, { footer: "" }],
  [{ running: footer(`<text:date>today</text:date>`) }, { footer: "" }],
])("keeps what it can of the page %.90j, and says so", (page, layout) => {
  expect(pageOf(page)).toMatchObject({ ...layout, warning: partOmitted });
});

test.each([{ more: second }, { automatic: naming("M"), common: naming("M") }])(
  "opens the text without the page %j",
  (page) => {
    expect(pageOf(page)).toEqual({
      warning:
        "This OpenDocument page layout is outside the supported single-page-style conversion. Its page settings were omitted; the original is unchanged.",
    });
  },
);

test("a file without page styles says nothing of its page", () => {
  const { layout, warning } = readOdtDocument(odtFile({ body: "<text:p>a</text:p>" }));
  expect([layout, warning]).toEqual([undefined, undefined]);
});
