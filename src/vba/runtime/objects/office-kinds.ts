// The Office types that declarations, TypeOf and interfaces name, with the kinds of
// objects that satisfy each.

const wordRanges = ["wordRange", "documentRange", "paragraphRange", "wordCommentRange"];
/**
 * Shared by the plain "range" entry and the excel one, so a kind added here counts for both names.
 */
const cellRanges = ["range", "dimension", "sheetDimensions"];

type OfficeType = {
  readonly kinds: readonly string[];
  readonly typeName: string;
};

/**
 * Each row starts with the lower-case name to look up, then the name as VBA spells it, then one or
 * more kinds. An unqualified name accepts the kinds of both libraries: "font" takes "wordFont" as
 * well as "format".
 */
const plain: readonly (readonly [name: string, typeName: string, ...kinds: string[]])[] = [
  ["name", "Name", "excelName"],
  ["names", "Names", "excelNames"],
  ["range", "Range", ...cellRanges, ...wordRanges],
  ["comment", "Comment", "wordComment"],
  ["comments", "Comments", "wordComments"],
  ["words", "Words", "wordWords"],
  ["sentences", "Sentences", "wordSentences"],
  ["characters", "Characters", "wordCharacters"],
  ["worksheet", "Worksheet", "sheet"],
  ["worksheets", "Worksheets", "sheets"],
  ["workbook", "Workbook", "workbook"],
  ["application", "Application", "application"],
  ["document", "Document", "document"],
  ["selection", "Selection", "wordSelection"],
  ["paragraph", "Paragraph", "paragraph"],
  ["paragraphs", "Paragraphs", "paragraphs"],
  ["paragraphformat", "ParagraphFormat", "wordParagraphFormat"],
  ["pagesetup", "PageSetup", "sheetPageSetup", "wordPageSetup"],
  ["textcolumns", "TextColumns", "wordTextColumns"],
  ["font", "Font", "wordFont", "format"],
];

/** The names that a library qualifies, and the kinds that are left of some of them. */
const qualified: Record<string, Record<string, readonly string[] | undefined>> = {
  excel: {
    name: undefined,
    names: undefined,
    range: cellRanges,
    worksheet: undefined,
    worksheets: undefined,
    workbook: undefined,
    application: undefined,
    font: ["format"],
    pagesetup: ["sheetPageSetup"],
  },
  word: {
    words: undefined,
    sentences: undefined,
    characters: undefined,
    comment: undefined,
    comments: undefined,
    range: wordRanges,
    application: undefined,
    document: undefined,
    selection: undefined,
    paragraph: undefined,
    paragraphs: undefined,
    paragraphformat: undefined,
    font: ["wordFont"],
    pagesetup: ["wordPageSetup"],
    textcolumns: undefined,
  },
};

/**
 * Enters the plain names first, since the qualified ones are derived from them.
 */
function allTypes(): Map<string, OfficeType> {
  const types = new Map<string, OfficeType>();
  for (const [name, typeName, ...kinds] of plain) types.set(name, { typeName, kinds });
  for (const [library, names] of Object.entries(qualified))
    for (const [name, kinds] of Object.entries(names)) {
      // Every name under a library must also have a row in `plain`, because the type name is taken
      // from there.
      const type = types.get(name)!;
      // A list of kinds replaces the plain one but keeps the type name: "word.font" is still
      // "Font", with "wordFont" alone. Where the list is undefined, both names share one type
      // object.
      types.set(`${library}.${name}`, kinds ? { ...type, kinds } : type);
    }
  return types;
}

/**
 * Built once, when the module loads. The names in it are lower case, and nothing here converts a
 * name before a lookup.
 */
export const officeKinds: ReadonlyMap<string, OfficeType> = allTypes();
