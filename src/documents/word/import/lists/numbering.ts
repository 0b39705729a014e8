// Answers what a list paragraph of a Word file looks like: a bullet or a decimal
// number, and where its count begins. Other lists are refused with a phrase.

import type { OfficeFiles } from "../../../../core/office/office-files";
import { NS, parseOfficeXml } from "../../../../core/office/office-xml";
import {
  attribute,
  child,
  childrenNamed,
  elements,
  isElement,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import { largestListStart } from "../../../model/node-rules";
import { largestStart } from "../../../review/comment-structure";
import { indentation } from "../formatting/paragraph-properties";
import { childValue, isDecimalId, isWithin, wordValue, type ImportIssues } from "../word-values";
import type { WordListDefinition } from "./list-sequence";

/** Said of lists in the text too: the import of the text adds a phrase of its own behind it. */
const refusal = "unsupported or ambiguous Word comment numbering";
const usualBullets = ["•", "\uF0B7"]; // the second is the bullet of Word's symbol font
const levelChildren = new Set(["start", "numFmt", "lvlText", "lvlJc", "pPr", "rPr"]);

/**
 * The definition of a level of a list, or nothing where the model has no such list. Some
 * programs put all headings into a list that shows no numbers: these are in none.
 */
export type WordNumbering = (
  instance: string,
  level: number,
) => WordListDefinition | "none" | undefined;

type Allowed = { maximumStart?: number; bullets?: readonly string[] };

/**
 * Word processors give deeper levels other dots, rings and squares, the last two of them in
 * fonts of symbols. The text keeps them, comments wouldn't.
 */
export const allowedInText = {
  maximumStart: largestListStart,
  bullets: [...usualBullets, ..."◦▪●○■o\uF0A7"],
} satisfies Allowed;

export function wordCommentNumbering(
  files: OfficeFiles,
  issues: ImportIssues,
  { maximumStart = largestStart, bullets = usualBullets }: Allowed = {},
): WordNumbering {
  const { abstracts, instances } = readNumberingPart(files, issues);
  const known = new Map<string, ReturnType<WordNumbering>>();
  /** Definitions that share an identity have to agree on their levels. */
  const templates = new Map<string, string>();

  function resolve(instance: string, level: number): ReturnType<WordNumbering> {
    if (!isDecimalId(instance) || !isWithin(level, 0, 8)) return undefined;
    const list = instances.get(instance);
    const [abstractId, ...otherIds] = childrenNamed(list, NS.word, "abstractNumId");
    const abstract = abstracts.get(wordValue(abstractId));
    if (!list || !abstract || otherIds.length > 0) return undefined;
    if (showsNothing(abstract, level)) return "none";
    const template = levelTemplate(abstract, level, bullets);
    if (!template) return undefined;

    const identity = listIdentity(abstract);
    const place = `${level} ${identity}`;
    const written = JSON.stringify(template);
    if ((templates.get(place) ?? written) !== written) return undefined;
    templates.set(place, written);

    const override = startOverride(list, level);
    if (override === "unsupported") return undefined;
    const start = override ?? template.start;
    if (!isWithin(start, 1, maximumStart)) return undefined;
    const restart = override !== undefined;
    const ordered = template.format === "decimal";
    const indent = indentOfLevel(abstract, level);
    return { ordered, start, identity, instance, level, restart, indent };
  }

  return (instance, level) => {
    const place = `${level} ${instance}`;
    if (!known.has(place)) known.set(place, resolve(instance, level));
    const definition = known.get(place);
    if (!definition) issues.add(refusal);
    return definition;
  };
}

// ── The numbering part ───────────────────────────────────────────────────────

/** Elements by their id. One whose id occurs twice is ambiguous, and nothing stands there. */
type ById = Map<string, XmlElement | undefined>;

function readNumberingPart(files: OfficeFiles, issues: ImportIssues) {
  const abstracts: ById = new Map();
  const instances: ById = new Map();
  const bytes = files.get("word/numbering.xml");
  if (!bytes) return { abstracts, instances };

  const { root } = parseOfficeXml(bytes, "Word comment numbering");
  if (!isElement(root, NS.word, "numbering")) issues.add("invalid Word comment numbering part");
  let hasInstance = false;
  for (const element of elements(root)) {
    if (isElement(element, NS.word, "abstractNum")) {
      if (hasInstance) issues.add("invalid Word numbering definition order");
      record(abstracts, element, "abstractNumId");
    } else if (isElement(element, NS.word, "num")) {
      hasInstance = true;
      record(instances, element, "numId");
    }
  }
  return { abstracts, instances };
}

function record(found: ById, element: XmlElement, idName: string): void {
  const id = attribute(element, NS.word, idName);
  if (isDecimalId(id)) found.set(id, found.has(id) ? undefined : element);
}

// ── One level ────────────────────────────────────────────────────────────────

type LevelTemplate = { format: "decimal" | "bullet"; text: string; start: number };

function levelTemplate(
  abstract: XmlElement,
  level: number,
  bullets: readonly string[],
): LevelTemplate | undefined {
  const [definition, ...others] = ofLevel(abstract, "lvl", level);
  if (!definition || others.length > 0) return undefined;
  const format = childValue(definition, "numFmt");
  const text = childValue(definition, "lvlText");
  const isPlain =
    (format === "decimal" && text === `%${level + 1}.`) ||
    (format === "bullet" && bullets.includes(text));
  if (!isPlain || !hasOnlyKnownChildren(definition)) return undefined;
  if (!["", "left"].includes(childValue(definition, "lvlJc"))) return undefined;
  if (format === "bullet") return { format, text, start: 1 };
  return { format: "decimal", text, start: Number(childValue(definition, "start")) };
}

function indentOfLevel(abstract: XmlElement, level: number) {
  const [definition] = ofLevel(abstract, "lvl", level);
  return indentation(child(child(definition, NS.word, "pPr"), NS.word, "ind"));
}

/** Neither a number nor room for one. */
function showsNothing(abstract: XmlElement, level: number): boolean {
  const [definition] = ofLevel(abstract, "lvl", level);
  const indent = child(child(definition, NS.word, "pPr"), NS.word, "ind");
  return (
    childValue(definition, "numFmt") === "none" &&
    childValue(definition, "suff") === "nothing" &&
    ["", `%${level + 1}`].includes(childValue(definition, "lvlText")) &&
    !indent?.attributes.some(({ value }) => Number(value) !== 0)
  );
}

function ofLevel(parent: XmlElement, local: string, level: number): XmlElement[] {
  return childrenNamed(parent, NS.word, local).filter(
    (element) => attribute(element, NS.word, "ilvl") === String(level),
  );
}

function hasOnlyKnownChildren(definition: XmlElement): boolean {
  const names = elements(definition).map(({ namespace, local }) =>
    namespace === NS.word ? local : "",
  );
  return new Set(names).size === names.length && names.every((name) => levelChildren.has(name));
}

/** Word gives an `nsid` to lists that belong together, also across copies. */
function listIdentity(abstract: XmlElement): string {
  const nsid = childValue(abstract, "nsid");
  if (/^[0-9a-f]{8}$/i.test(nsid)) return `nsid:${nsid.toUpperCase()}`;
  return `abstract:${attribute(abstract, NS.word, "abstractNumId")}`;
}

function startOverride(list: XmlElement, level: number): number | "unsupported" | undefined {
  const overrides = ofLevel(list, "lvlOverride", level);
  if (overrides.length === 0) return undefined;
  const [start, ...others] = overrides.flatMap(elements);
  const isStart = isElement(start, NS.word, "startOverride") && others.length === 0;
  return isStart && overrides.length === 1 ? Number(wordValue(start)) : "unsupported";
}
