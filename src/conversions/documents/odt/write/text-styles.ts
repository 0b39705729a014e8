// Writes runs of text and gathers the styles that they need: one for each look.

import { escapeAttribute } from "../../../../core/office/xml/write-xml";
import { isDocumentLink } from "../../../../documents/model/mark-rules";
import type { InlineNode, Mark, TextNode } from "../../../../documents/model/rich-document";
import { fromMarks, type OdtRunProperties } from "../run-properties";
import { writeOdtText } from "./odt-text";

const mostStyles = 10_000;

/** Other programs keep three looks for a run, one for each family of scripts. */
const scripts = [
  {
    suffix: "asian",
    letters:
      /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Script=Bopomofo}\p{Script=Yi}\u3000-\u303f\uff00-\uffef]/u,
  },
  {
    suffix: "complex",
    letters:
      /[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}\p{Script=Devanagari}\p{Script=Bengali}\p{Script=Gurmukhi}\p{Script=Gujarati}\p{Script=Oriya}\p{Script=Tamil}\p{Script=Telugu}\p{Script=Kannada}\p{Script=Malayalam}\p{Script=Sinhala}\p{Script=Thai}\p{Script=Lao}\p{Script=Tibetan}\p{Script=Myanmar}\p{Script=Khmer}\p{Script=Mongolian}]/u,
  },
];

export function odtStyleWriter() {
  const names = new Map<string, string>(); // of the styles, by their attributes

  function styleOf({ text, marks = [] }: TextNode): string | undefined {
    const attributes = lookOf(text, marks);
    if (attributes === "") return undefined;
    const known = names.get(attributes);
    if (known) return known;
    if (names.size === mostStyles) throw new Error("Too many OpenDocument styles.");
    const name = `TamwickText${names.size + 1}`;
    names.set(attributes, name);
    return name;
  }

  function run(node: TextNode): string {
    const style = styleOf(node);
    const text = writeOdtText(node.text);
    const span = style ? `<text:span text:style-name="${style}">${text}</text:span>` : text;
    const href = node.marks?.find((mark) => mark.type === "link")?.attrs.href;
    return href && isDocumentLink(href)
      ? `<text:a xlink:type="simple" xlink:href="${escapeAttribute(href)}">${span}</text:a>`
      : span;
  }

  return {
    /** The content of a paragraph or heading. Notes and citations stay behind. */
    inlines(nodes: readonly InlineNode[] = []): string {
      return nodes
        .map((node) => {
          if (node.type === "hardBreak") return "<text:line-break/>";
          return node.type === "text" ? run(node) : "";
        })
        .join("");
    },

    /** All styles, once everything is written. Those of paragraphs and tables go first. */
    definitions(others = ""): string {
      const styles = [...names].map(
        ([attributes, name]) =>
          `<style:style style:name="${name}" style:family="text"><style:text-properties ${attributes}/></style:style>`,
      );
      return `<office:automatic-styles>${others}${styles.join("")}</office:automatic-styles>`;
    },
  };
}

function lookOf(text: string, marks: readonly Mark[]): string {
  if (marks.length === 0) return "";
  const run = fromMarks(marks);
  const attributes = [
    run.bold && `fo:font-weight="bold"`,
    run.italic && `fo:font-style="italic"`,
    run.underline && `style:text-underline-style="solid"`,
    run.strike && `style:text-line-through-style="solid"`,
    run.position && `style:text-position="${run.position === "subscript" ? "sub" : "super"} 58%"`,
    run.fontFamily && `fo:font-family="${escapeAttribute(run.fontFamily)}"`,
    run.fontSize && `fo:font-size="${run.fontSize}"`,
    run.backgroundColor && `fo:background-color="${run.backgroundColor}"`,
    run.colorAutomatic
      ? `style:use-window-font-color="true"`
      : run.color && `fo:color="${run.color}"`,
    ...scripts
      .filter(({ letters }) => letters.test(text))
      .flatMap(({ suffix }) => lookOfScript(run, suffix)),
  ];
  return attributes.filter(Boolean).join(" ");
}

function lookOfScript(run: OdtRunProperties, suffix: string) {
  return [
    run.bold && `style:font-weight-${suffix}="bold"`,
    run.italic && `style:font-style-${suffix}="italic"`,
    run.fontFamily && `style:font-family-${suffix}="${escapeAttribute(run.fontFamily)}"`,
    run.fontSize && `style:font-size-${suffix}="${run.fontSize}"`,
  ];
}
