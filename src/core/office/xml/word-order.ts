// The order in which Word wants the properties of paragraphs and text. It calls a file
// damaged when they stand in another one.

export const paragraphOrder = (
  "pStyle keepNext keepLines pageBreakBefore framePr widowControl numPr suppressLineNumbers pBdr " +
  "shd tabs suppressAutoHyphens kinsoku wordWrap overflowPunct topLinePunct autoSpaceDE " +
  "autoSpaceDN bidi adjustRightInd snapToGrid spacing ind contextualSpacing mirrorIndents " +
  "suppressOverlap jc textDirection textAlignment textboxTightWrap outlineLvl divId cnfStyle rPr " +
  "sectPr pPrChange"
).split(" ");

export const runOrder = (
  "rStyle rFonts b bCs i iCs caps smallCaps strike dstrike outline shadow emboss imprint noProof " +
  "snapToGrid vanish webHidden color spacing w kern position sz szCs highlight u effect bdr shd " +
  "fitText vertAlign rtl cs em lang eastAsianLayout specVanish oMath ligatures rPrChange"
).split(" ");
