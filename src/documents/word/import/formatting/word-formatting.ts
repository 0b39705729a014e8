// How text of a Word file looks: what the file says for all of its text, what its
// styles say, each on top of the one that it is based on, and what a paragraph or run
// says itself. The later of these wins, property by property.

import type { OfficeFiles } from "../../../../core/office/office-files";
import { NS } from "../../../../core/office/office-xml";
import {
  attribute,
  child,
  descendants,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import { stylesRoot } from "../../styles-root";
import { childValue, type ImportIssues } from "../word-values";
import { paragraphProperties, type ParagraphProperties } from "./paragraph-properties";
import { runProperties, type RunProperties } from "./run-properties";
import { readTheme } from "./theme";

type ResolvedStyle = { run: RunProperties; paragraph: ParagraphProperties };

export type WordFormatting = {
  styleMap: ReadonlyMap<string, XmlElement>;
  /** Where every run and paragraph starts. */
  base: ResolvedStyle;
  /** An unknown style says nothing. */
  style(id: string): ResolvedStyle;
  /** How a paragraph looks, and how its runs do where they say nothing themselves. */
  ofParagraph(paragraph: XmlElement): ResolvedStyle;
  /** How text begins in a paragraph that has none: like the mark at its end. */
  ofMark(paragraph: XmlElement): RunProperties;
  /** How a run looks, by its `rPr` and the look of its paragraph's runs. */
  ofRun(properties: XmlElement | undefined, around: RunProperties): RunProperties;
  /** What an `rPr` says itself. */
  runProperties(properties: XmlElement | undefined): RunProperties;
};

const nothing: ResolvedStyle = { run: {}, paragraph: {} };
const longestChain = 33; // of styles based on each other

export function wordFormatting(files: OfficeFiles, issues: ImportIssues): WordFormatting {
  const root = stylesRoot(files);
  const styles = root ? descendants(root, NS.word, "style") : [];
  const styleMap = new Map(styles.map((style) => [attribute(style, NS.word, "styleId"), style]));
  const sources = { issues, theme: readTheme(files) };
  const resolved = new Map<string, ResolvedStyle>();

  function resolve(id: string, above: readonly string[]): ResolvedStyle {
    const known = resolved.get(id);
    if (known) return known;
    if (above.includes(id) || above.length >= longestChain) {
      issues.add("circular document styles");
      return nothing;
    }
    const element = styleMap.get(id);
    if (!element) return nothing;
    const parent = resolve(childValue(element, "basedOn"), [...above, id]);
    const own = readLook(element);
    const style = overlay(parent, own);
    const level = /^heading([1-6])$/i.exec(id.replace(/\s/g, ""))?.[1];
    if (level && style.paragraph.level === undefined) style.paragraph.level = Number(level);
    resolved.set(id, style);
    return style;
  }

  function readLook(element: XmlElement | undefined): ResolvedStyle {
    return {
      run: runProperties(child(element, NS.word, "rPr"), sources),
      paragraph: paragraphProperties(child(element, NS.word, "pPr"), issues),
    };
  }

  const style = (id: string) => resolve(id, []);
  const base = overlay(documentDefaults(root, readLook), style(defaultStyleId(styles)));

  /** Most paragraphs share their style and say nothing themselves: they share the result too. */
  const starts = new Map<string, ResolvedStyle>();
  function startOf(styleId: string): ResolvedStyle {
    const known = starts.get(styleId);
    if (known) return known;
    const start = overlay(base, style(styleId));
    starts.set(styleId, start);
    return start;
  }

  function lookOf(paragraph: XmlElement): ResolvedStyle {
    const properties = child(paragraph, NS.word, "pPr");
    const start = startOf(childValue(properties, "pStyle"));
    if (!properties) return start;
    const own = paragraphProperties(properties, issues);
    return { run: start.run, paragraph: overlayParagraph(start.paragraph, own) };
  }

  /** Comments ask again for each of their runs. */
  const looks = new WeakMap<XmlElement, ResolvedStyle>();

  function ofParagraph(paragraph: XmlElement): ResolvedStyle {
    const look = looks.get(paragraph) ?? lookOf(paragraph);
    looks.set(paragraph, look);
    return look;
  }

  return {
    styleMap,
    base,
    style,
    ofParagraph,
    ofMark(paragraph) {
      const mark = child(child(paragraph, NS.word, "pPr"), NS.word, "rPr");
      // What only the mark has keeps no file read-only.
      const own = runProperties(mark, { ...sources, issues: new Set() });
      return { ...ofParagraph(paragraph).run, ...own };
    },
    ofRun(properties, around) {
      if (!properties) return around;
      const { run } = style(childValue(properties, "rStyle"));
      return { ...around, ...run, ...runProperties(properties, sources) };
    },
    runProperties: (properties) => runProperties(properties, sources),
  };
}

function overlay(below: ResolvedStyle, above: ResolvedStyle): ResolvedStyle {
  return {
    run: { ...below.run, ...above.run },
    paragraph: overlayParagraph(below.paragraph, above.paragraph),
  };
}

/** A list indents its items itself, whatever they inherited before they came into it. */
function overlayParagraph(
  below: ParagraphProperties,
  above: ParagraphProperties,
): ParagraphProperties {
  if (!above.numbering) return { ...below, ...above };
  const { indentLeft, indentFirst, ...others } = below;
  return { ...others, ...above };
}

export function defaultStyleId(styles: readonly XmlElement[]): string {
  const style = styles.find(
    (each) =>
      attribute(each, NS.word, "type") === "paragraph" &&
      attribute(each, NS.word, "default") === "1",
  );
  return style ? attribute(style, NS.word, "styleId") : "Normal";
}

/** Word starts elsewhere where a file has defaults, even empty ones. */
function documentDefaults(
  root: XmlElement | undefined,
  readLook: (element: XmlElement | undefined) => ResolvedStyle,
): ResolvedStyle {
  const defaults = root && descendants(root, NS.word, "docDefaults")[0];
  const forRuns = child(defaults, NS.word, "rPrDefault");
  const forParagraphs = child(defaults, NS.word, "pPrDefault");
  const start: ResolvedStyle = {
    run: forRuns
      ? { fontFamily: "Times New Roman", fontSize: "10pt" }
      : { fontFamily: "Arial", fontSize: "12pt" },
    paragraph: {
      spaceBefore: 0,
      spaceAfter: 0,
      lineHeight: 1,
      lineRule: "single",
      lineSpacing: null,
    },
  };
  return overlay(start, {
    run: readLook(forRuns).run,
    paragraph: readLook(forParagraphs).paragraph,
  });
}
