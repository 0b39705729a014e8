// Mathematical formulas within a line of text, as people type them: (a+b)/2, x^2, √(n). Without
// the signs between their parts, a half would read as 12.

import {
  child,
  childrenNamed,
  elements,
  givenAttribute,
  textContent,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";

export const mathNamespace = "http://schemas.openxmlformats.org/officeDocument/2006/math";

/** What an element of a formula shows, in order: signs, and the elements between them. */
export function formulaPieces(element: XmlElement): (string | XmlElement)[] {
  const properties = child(element, mathNamespace, `${element.local}Pr`);
  const sign = (name: string, usual: string) =>
    givenAttribute(child(properties, mathNamespace, name), mathNamespace, "val") ?? usual;
  const part = (name: string, before = "") => {
    const found = child(element, mathNamespace, name);
    return found && shownParts(found).length > 0 ? [before, ...grouped(found)] : [];
  };
  const parts = (name: string) => childrenNamed(element, mathNamespace, name);

  switch (element.local) {
    case "f":
      return [...part("num"), "/", ...part("den")];
    case "sSub":
    case "sSup":
    case "sSubSup":
    case "sPre":
      return [...part("e"), ...part("sub", "_"), ...part("sup", "^")];
    case "limLow":
      return [...part("e"), ...part("lim", "_")];
    case "limUpp":
      return [...part("e"), ...part("lim", "^")];
    case "nary":
      return [sign("chr", "∫"), ...part("sub", "_"), ...part("sup", "^"), ...part("e", " ")];
    case "rad":
      return [...part("deg", "root "), ...part("e", "√")];
    case "func":
      return [...parts("fName"), ...part("e", " ")];
    case "acc":
      return [...part("e"), sign("chr", "\u0302")];
    case "bar":
      return [...part("e"), "\u0305"];
    case "d":
      return [
        sign("begChr", "("),
        ...between(parts("e"), sign("sepChr", "|")),
        sign("endChr", ")"),
      ];
    case "mr":
      return between(parts("e"), ", ");
    case "m":
      return ["[", ...between(parts("mr"), "; "), "]"];
    case "eqArr":
      return between(parts("e"), "; ");
    default:
      return apart(shownParts(element));
  }
}

const shownParts = (element: XmlElement) =>
  elements(element).filter(({ local }) => !local.endsWith("Pr"));

const endings = new Set(["f", "sSub", "sSup", "sSubSup", "sPre"]);

/** Or 3 and a half would read as 31/2, and a square times 3 as ^23. */
function apart(parts: readonly XmlElement[]): (string | XmlElement)[] {
  return parts.flatMap((part, at) => {
    const last = parts[at - 1];
    return last && (part.local === "f" || endings.has(last.local)) ? [" ", part] : [part];
  });
}

function between(parts: readonly XmlElement[], sign: string): (string | XmlElement)[] {
  return parts.flatMap((part, at) => (at === 0 ? [part] : [sign, part]));
}

/** In brackets, unless it is a single number, a word, or has some already. */
function grouped(part: XmlElement): (string | XmlElement)[] {
  const [only, ...others] = shownParts(part);
  const isOne =
    others.length === 0 &&
    (only?.local === "d" || (only?.local === "r" && /^(\p{L}+|[\d.,]+)$/u.test(textContent(only))));
  return isOne ? [part] : ["(", part, ")"];
}
