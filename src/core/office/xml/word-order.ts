// The order in which Word wants the elements within others. It calls a file damaged when
// they stand in another one, so whoever writes or adds some takes it from here.

type Words<Line extends string> = Line extends `${infer First} ${infer Rest}`
  ? First | Words<Rest>
  : Line;

const names = <const Lines extends string[]>(...lines: Lines) =>
  lines.flatMap((line) => line.split(" ")) as Words<Lines[number]>[];

const frame = names("top left start bottom right end");

/** By the element around them. */
export const wordOrder = {
  pPr: names(
    "pStyle keepNext keepLines pageBreakBefore framePr widowControl numPr suppressLineNumbers pBdr",
    "shd tabs suppressAutoHyphens kinsoku wordWrap overflowPunct topLinePunct autoSpaceDE",
    "autoSpaceDN bidi adjustRightInd snapToGrid spacing ind contextualSpacing mirrorIndents",
    "suppressOverlap jc textDirection textAlignment textboxTightWrap outlineLvl divId cnfStyle rPr",
    "sectPr pPrChange",
  ),
  rPr: names(
    "rStyle rFonts b bCs i iCs caps smallCaps strike dstrike outline shadow emboss imprint noProof",
    "snapToGrid vanish webHidden color spacing w kern position sz szCs highlight u effect bdr shd",
    "fitText vertAlign rtl cs em lang eastAsianLayout specVanish oMath ligatures rPrChange",
  ),
  sectPr: names(
    "headerReference footerReference footnotePr endnotePr type pgSz pgMar paperSrc pgBorders",
    "lnNumType pgNumType cols formProt vAlign noEndnote titlePg textDirection bidi rtlGutter docGrid",
    "printerSettings sectPrChange",
  ),
  numPr: names("ilvl numId numberingChange ins"),
  pBdr: names("top left bottom right between bar"),
  tblPr: names(
    "tblStyle tblpPr tblOverlap bidiVisual tblStyleRowBandSize tblStyleColBandSize tblW jc",
    "tblCellSpacing tblInd tblBorders shd tblLayout tblCellMar tblLook tblCaption tblDescription",
    "tblPrChange",
  ),
  tblBorders: [...frame, ...names("insideH insideV")],
  tblCellMar: frame,
  trPr: names("cantSplit tblHeader"),
  tcPr: names(
    "cnfStyle tcW gridSpan hMerge vMerge tcBorders shd noWrap tcMar textDirection tcFitText vAlign",
    "hideMark headers cellIns cellDel cellMerge tcPrChange",
  ),
  tcMar: frame,
  lvl: names(
    "start numFmt lvlRestart pStyle isLgl suff lvlText lvlPicBulletId legacy lvlJc pPr rPr",
  ),
  style: names(
    "name aliases basedOn next link autoRedefine hidden uiPriority semiHidden unhideWhenUsed qFormat",
    "locked personal personalCompose personalReply rsid pPr rPr tblPr trPr tcPr tblStylePr",
  ),
  footnotePr: names("pos numFmt numStart numRestart footnote"),
  endnotePr: names("pos numFmt numStart numRestart endnote"),
  settings: names(
    "writeProtection view zoom removePersonalInformation removeDateAndTime doNotDisplayPageBoundaries",
    "displayBackgroundShape printPostScriptOverText printFractionalCharacterWidth printFormsData",
    "embedTrueTypeFonts embedSystemFonts saveSubsetFonts saveFormsData mirrorMargins",
    "alignBordersAndEdges bordersDoNotSurroundHeader bordersDoNotSurroundFooter gutterAtTop",
    "hideSpellingErrors hideGrammaticalErrors activeWritingStyle proofState formsDesign",
    "attachedTemplate linkStyles stylePaneFormatFilter stylePaneSortMethod documentType mailMerge",
    "revisionView trackRevisions doNotTrackMoves doNotTrackFormatting documentProtection",
    "autoFormatOverride styleLockTheme styleLockQFSet defaultTabStop autoHyphenation",
    "consecutiveHyphenLimit hyphenationZone doNotHyphenateCaps showEnvelope summaryLength",
    "clickAndTypeStyle defaultTableStyle evenAndOddHeaders bookFoldRevPrinting bookFoldPrinting",
    "bookFoldPrintingSheets drawingGridHorizontalSpacing drawingGridVerticalSpacing",
    "displayHorizontalDrawingGridEvery displayVerticalDrawingGridEvery",
    "doNotUseMarginsForDrawingGridOrigin drawingGridHorizontalOrigin drawingGridVerticalOrigin",
    "doNotShadeFormData noPunctuationKerning characterSpacingControl printTwoOnOne",
    "strictFirstAndLastChars noLineBreaksAfter noLineBreaksBefore savePreviewPicture",
    "doNotValidateAgainstSchema saveInvalidXml ignoreMixedContent alwaysShowPlaceholderText",
    "doNotDemarcateInvalidXml saveXmlDataOnly useXSLTWhenSaving saveThroughXslt showXMLTags",
    "alwaysMergeEmptyNamespace updateFields hdrShapeDefaults footnotePr endnotePr compat docVars",
    "rsids mathPr attachedSchema themeFontLang clrSchemeMapping doNotIncludeSubdocsInStats",
    "doNotAutoCompressPictures forceUpgrade captions readModeInkLockDown smartTagType schemaLibrary",
    "shapeDefaults doNotEmbedSmartTags decimalSymbol listSeparator",
  ),
} satisfies Record<string, string[]>;
