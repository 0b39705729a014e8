// The Enums of the libraries that macros know, each with its members and their values.

import { paperSizes } from "../../../core/model/paper";

/**
 * These are also the keys of enumDefinitions, so another library needs an entry there before the
 * types agree. officeEnumLibrary in constants.ts compares the same names by hand and has to be
 * extended with them. Its officeConstantName knows the libraries by the prefixes wd, xl and vb.
 */
export type OfficeLibrary = "vba" | "word" | "excel";

/**
 * Maps the name of an Enum, in its usual capitals, to its member list in the format that
 * definedValues reads. constants.ts turns each entry into a type and files its members under
 * library and member name. Two Enums of one library should therefore not give the same member
 * different values: the later would win there, although each type keeps its own.
 */
type Definitions = Readonly<Record<string, string>>;

/** Members without a value count on from the one before; the first is 0. */
export const enumDefinitions: Readonly<Record<OfficeLibrary, Definitions>> = {
  vba: {
    VbVarType:
      "vbEmpty 0, vbNull 1, vbInteger 2, vbLong 3, vbLongLong 20, vbSingle 4, vbDouble 5, " +
      "vbCurrency 6, vbDate 7, vbString 8, vbObject 9, vbError 10, vbBoolean 11, vbVariant 12, " +
      "vbDataObject 13, vbDecimal 14, vbByte 17, vbUserDefinedType 36, vbArray 8192",
    VbMsgBoxStyle:
      "vbOKOnly 0, vbOKCancel 1, vbAbortRetryIgnore 2, vbYesNoCancel 3, vbYesNo 4, " +
      "vbRetryCancel 5, vbCritical 16, vbQuestion 32, vbExclamation 48, vbInformation 64, " +
      "vbDefaultButton1 0, vbDefaultButton2 256, vbDefaultButton3 512, vbDefaultButton4 768, " +
      "vbApplicationModal 0, vbSystemModal 4096, vbMsgBoxHelpButton 16384, vbMsgBoxRight 524288, " +
      "vbMsgBoxRtlReading 1048576, vbMsgBoxSetForeground 65536",
    VbMsgBoxResult: "vbOK 1, vbCancel, vbAbort, vbRetry, vbIgnore, vbYes, vbNo",
    VbFileAttribute:
      "vbNormal 0, vbReadOnly 1, vbHidden 2, vbSystem 4, vbVolume 8, vbDirectory 16, " +
      "vbArchive 32, vbAlias 64",
    VbStrConv:
      "vbUpperCase 1, vbLowerCase 2, vbProperCase 3, vbWide 4, vbNarrow 8, vbKatakana 16, " +
      "vbHiragana 32, vbUnicode 64, vbFromUnicode 128",
    VbDayOfWeek:
      "vbUseSystemDayOfWeek, vbSunday, vbMonday, vbTuesday, vbWednesday, vbThursday, vbFriday, " +
      "vbSaturday",
    VbFirstWeekOfYear: "vbUseSystem, vbFirstJan1, vbFirstFourDays, vbFirstFullWeek",
    VbIMEStatus:
      "vbIMENoOp 0, vbIMEModeNoControl 0, vbIMEOn 1, vbIMEModeOn 1, vbIMEOff 2, vbIMEModeOff 2, " +
      "vbIMEDisable 3, vbIMEModeDisable 3, vbIMEHiragana 4, vbIMEModeHiragana 4, " +
      "vbIMEKatakanaDbl 5, vbIMEModeKatakana 5, vbIMEKatakanaSng 6, vbIMEModeKatakanaHalf 6, " +
      "vbIMEAlphaDbl 7, vbIMEModeAlphaFull 7, vbIMEAlphaSng 8, vbIMEModeAlpha 8, " +
      "vbIMEModeHangulFull 9, vbIMEModeHangul 10",
    VbAppWinStyle:
      "vbHide 0, vbNormalFocus 1, vbMinimizedFocus 2, vbMaximizedFocus 3, vbNormalNoFocus 4, " +
      "vbMinimizedNoFocus 6",
    VbCompareMethod: "vbBinaryCompare, vbTextCompare, vbDatabaseCompare",
    VbCalendar: "vbCalGreg, vbCalHijri",
    VbDateTimeFormat: "vbGeneralDate, vbLongDate, vbShortDate, vbLongTime, vbShortTime",
    VbTriState: "vbUseDefault -2, vbTrue -1, vbFalse 0",
    VbCallType: "VbMethod 1, VbGet 2, VbLet 4, VbSet 8",
    VbQueryClose:
      "vbAppWindows 2, vbFormMDIForm 4, vbFormCode 1, vbFormControlMenu 0, vbAppTaskManager 3",
    FormShowConstants: "vbModeless, vbModal",
  },
  word: {
    WdUnits:
      "wdCell 12, wdCharacter 1, wdCharacterFormatting 13, wdColumn 9, wdItem 16, wdLine 5, " +
      "wdParagraph 4, wdParagraphFormatting 14, wdRow 10, wdScreen 7, wdSection 8, wdSentence 3, " +
      "wdStory 6, wdTable 15, wdWindow 11, wdWord 2",
    WdPaperSize:
      "wdPaper10x14, wdPaper11x17, wdPaperLetter, wdPaperLetterSmall, wdPaperLegal, " +
      "wdPaperExecutive, wdPaperA3, wdPaperA4, wdPaperA4Small, wdPaperA5, wdPaperB4, wdPaperB5, " +
      "wdPaperCSheet, wdPaperDSheet, wdPaperESheet, wdPaperFanfoldLegalGerman, " +
      "wdPaperFanfoldStdGerman, wdPaperFanfoldUS, wdPaperFolio, wdPaperLedger, wdPaperNote, " +
      "wdPaperQuarto, wdPaperStatement, wdPaperTabloid, wdPaperEnvelope9, wdPaperEnvelope10, " +
      "wdPaperEnvelope11, wdPaperEnvelope12, wdPaperEnvelope14, wdPaperEnvelopeB4, " +
      "wdPaperEnvelopeB5, wdPaperEnvelopeB6, wdPaperEnvelopeC3, wdPaperEnvelopeC4, " +
      "wdPaperEnvelopeC5, wdPaperEnvelopeC6, wdPaperEnvelopeC65, wdPaperEnvelopeDL, " +
      "wdPaperEnvelopeItaly, wdPaperEnvelopeMonarch, wdPaperEnvelopePersonal, wdPaperCustom",
    WdOrientation: "wdOrientPortrait, wdOrientLandscape",
    WdCollapseDirection: "wdCollapseEnd, wdCollapseStart",
    WdConstants:
      "wdAutoPosition 0, wdBackward -1073741823, wdCreatorCode 1297307460, wdFirst 1, " +
      "wdForward 1073741823, wdToggle 9999998, wdUndefined 9999999",
    WdFindWrap: "wdFindStop, wdFindContinue, wdFindAsk",
    WdReplace: "wdReplaceNone, wdReplaceOne, wdReplaceAll",
  },
  excel: {
    XlPaperSize: paperSizes.map(({ name, excelCode }) => `xlPaper${name} ${excelCode}`).join(", "),
    XlPageOrientation: "xlPortrait 1, xlLandscape 2",
    XlAutoFillType:
      "xlFillDefault, xlFillCopy, xlFillSeries, xlFillFormats, xlFillValues, xlFillDays, " +
      "xlFillWeekdays, xlFillMonths, xlFillYears, xlLinearTrend, xlGrowthTrend, xlFlashFill",
    XlDataSeriesType: "xlDataSeriesLinear -4132, xlGrowth 2, xlChronological 3, xlAutoFill 4",
    XlDataSeriesDate: "xlDay 1, xlWeekday 2, xlMonth 3, xlYear 4",
    XlRowCol: "xlRows 1, xlColumns 2",
    XlOrder: "xlDownThenOver 1, xlOverThenDown 2",
  },
};

/** Office constants that stand in none of the Enums. */
export const otherConstants =
  "xlErrNull 2000, xlErrDiv0 2007, xlErrValue 2015, xlErrRef 2023, xlErrName 2029, " +
  "xlErrNum 2036, xlErrNA 2042, xlUnderlineStyleSingle 2, xlUnderlineStyleNone -4142, " +
  "xlLinear -4132, wdMainTextStory 1, wdCommentsStory 4, wdColorAutomatic -16777216, wdMove 0, " +
  "wdExtend 1, wdUnderlineNone 0, wdUnderlineSingle 1, wdAlignParagraphLeft 0, " +
  "wdAlignParagraphCenter 1, wdAlignParagraphRight 2, wdAlignParagraphJustify 3, " +
  "wdLineSpaceSingle 0, wdLineSpace1pt5 1, wdLineSpaceDouble 2, wdLineSpaceAtLeast 3, " +
  "wdLineSpaceExactly 4, wdLineSpaceMultiple 5";

/**
 * The name keeps the capitals of the list, and the value is a plain number without a VBA type. The
 * callers add both: longs in constants.ts lowers the name and makes a Long, while numbers in
 * constant-modules.ts keeps both spellings and notes the kind.
 */
type DefinedValue = readonly [name: string, value: number];

/** A list such as `vbYes 6, vbNo`. */
export function definedValues(list: string): DefinedValue[] {
  // Starts one below zero, so a first member without a value gets 0: "wdOrientPortrait,
  // wdOrientLandscape" gives 0 and 1. It stands outside the callback because each member counts on
  // from the one before, and every call starts afresh, so no list affects another.
  let value = -1;
  // The separator is exactly a comma and one space. Lists broken over several strings must
  // therefore keep ", " at each break. Without the space, "vbLong 3,vbLongLong 20" would be one
  // item whose value is "3,vbLongLong", which Number turns into NaN. An empty list would still
  // give one member, with an empty name and the value 0.
  return list.split(", ").map((item) => {
    // An item without a space leaves written undefined, which marks a member that counts on. Names
    // cannot contain spaces, and anything behind a second space is dropped.
    const [name = "", written] = item.split(" ");
    // A written value also sets where counting goes on: "vbOK 1, vbCancel, vbAbort" gives 1, 2 and
    // 3. Values may fall, repeat or be negative, as with vbLongLong 20 followed by vbSingle 4,
    // because nothing here compares them. Number reads the minus sign of values such as -4132.
    value = written === undefined ? value + 1 : Number(written);
    return [name, value];
  });
}
