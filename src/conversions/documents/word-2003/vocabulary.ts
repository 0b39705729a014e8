// The words of Word 2003 XML, and how they differ from those of later Word packages. Both
// list elements and attributes by their later names.

export const word2003 = "http://schemas.microsoft.com/office/word/2003/wordml";
/** Where Word 2003 tells other programs how its pages are divided. */
export const hints = "http://schemas.microsoft.com/office/word/2003/auxHint";

/** All that passes from one to the other. */
export const knownElements: ReadonlySet<string> = new Set(
  `body p pPr pStyle r rPr rStyle t tab br cr noProof softHyphen noBreakHyphen
  b i bCs iCs u strike dstrike caps smallCaps color highlight rFonts sz szCs vertAlign lang kern
  spacing ind jc keepNext keepLines pageBreakBefore widowControl contextualSpacing outlineLvl
  bidi rtl snapToGrid
  tbl tblPr tblW tblLayout tblGrid gridCol tblBorders top left bottom right insideH insideV start
  end tblCellMar tblInd tblHeader tr trPr trHeight tc tcPr tcW gridSpan vMerge hMerge tcMar vAlign
  noWrap tcFitText shd
  sectPr pgSz pgMar pgNumType cols col docGrid type
  styles style name basedOn next aliases autoRedefine`.split(/\s+/),
);

/** Content that a converted copy would lose. */
export const lostElements: ReadonlySet<string> = new Set(
  `binData docSuppData pict object oleObject subDoc altChunk instrText fldChar fldSimple hlink
  hyperlink listPr numPr bookmarkStart bookmarkEnd annotation documentProtection`.split(/\s+/),
);

/** What styles say about themselves and not about text. */
export const styleMetadata: ReadonlySet<string> = new Set(
  "rsid qFormat uiPriority semiHidden unhideWhenUsed link".split(" "),
);

/** Elements that are either on or off. */
export const switches: ReadonlySet<string> = new Set(
  `b i bCs iCs strike dstrike caps smallCaps keepNext keepLines pageBreakBefore widowControl
  contextualSpacing tblHeader noWrap tcFitText bidi rtl snapToGrid`.split(/\s+/),
);

/** Attributes that measure in characters or lines, or leave the measure to the program. */
export const unmeasured: ReadonlySet<string> = new Set(
  `beforeLines afterLines beforeAutospacing afterAutospacing firstLineChars hangingChars leftChars
  rightChars`.split(/\s+/),
);

export const elementNames = twoWays({
  vMerge: "vmerge",
  hMerge: "hmerge",
  szCs: "sz-cs",
  bCs: "b-cs",
  iCs: "i-cs",
});

export const attributeNames = twoWays({
  hAnsi: "h-ansi",
  eastAsia: "fareast",
  lineRule: "line-rule",
  beforeLines: "before-lines",
  afterLines: "after-lines",
  beforeAutospacing: "before-autospacing",
  afterAutospacing: "after-autospacing",
  firstLine: "first-line",
  firstLineChars: "first-line-chars",
  hangingChars: "hanging-chars",
  leftChars: "left-chars",
  rightChars: "right-chars",
  hRule: "h-rule",
  linePitch: "line-pitch",
  charSpace: "char-space",
});

type Names = { to2003: ReadonlyMap<string, string>; from2003: ReadonlyMap<string, string> };

function twoWays(pairs: Record<string, string>): Names {
  const entries = Object.entries(pairs);
  return {
    to2003: new Map(entries),
    from2003: new Map(entries.map(([later, earlier]) => [earlier, later])),
  };
}
