// Reads the text of an RTF file with simple formatting, tables and lists. What can't come
// out as it was meant makes it refuse the whole file; looks that no copy keeps are dropped.

import type { BlockNode, ParagraphNode } from "../../../documents/model/rich-document";
import { withoutTextControls } from "../../../documents/model/text-controls";
import { changesNotice, hiddenTextNotice, type ImportedDocument } from "../converted-copy";
import { RtfFonts } from "./read/fonts";
import { outsideGroups, plainText, type GroupState } from "./read/group-state";
import { InlineText } from "./read/inline-text";
import { rtfListState } from "./read/list-state";
import { withMark, type Marks } from "./read/marks";
import { characterWords, scanRtf, symbolCharacters, type RtfListener } from "./read/scan-rtf";
import { RtfTables } from "./read/table-rows";

const mebibyte = 1024 * 1024;
const largestFile = 10 * mebibyte;
const mostUndecoded = 4 * mebibyte; // bytes of text in one font
const longestFallback = 8;

/** They refuse the file wherever they stand. */
const unsafeWords = new Set(["object", "objdata", "pict", "bin", "field", "filetbl"]);

/** Groups that hold no text of the document's body. */
const otherDestinations = new Set([
  "colortbl",
  "stylesheet",
  "info",
  "header",
  "headerl",
  "headerr",
  "headerf",
  "footer",
  "footerl",
  "footerr",
  "footerf",
  "footnote",
  "xe",
  "tc",
  "tcn",
  "generator",
  "themedata",
  "colorschememapping",
  "datastore",
]);

/** "\*" before one of these changes nothing. Before any other word it hides the group. */
const optionalProperties = new Set([
  "cs",
  "s",
  "ts",
  "ds",
  "f",
  "fs",
  "cf",
  "cb",
  "highlight",
  "lang",
  "langfe",
  "langnp",
  "langfenp",
  "b",
  "i",
  "ul",
  "strike",
  "super",
  "sub",
  "ulnone",
  "nosupersub",
  "plain",
]);

const unsupportedTableWords = new Set([
  "nestcell",
  "nestrow",
  "nesttableprops",
  "tposx",
  "tposy",
  "tposnegx",
  "tposnegy",
  "trftsWidthB",
  "trftsWidthA",
]);

/** What a tracked change can delete besides characters. */
const breaks = new Set(["par", "line", "page", "sect", "column"]);

export function readRtfDocument(bytes: Uint8Array): ImportedDocument {
  const file = bytes.length <= largestFile ? Buffer.from(bytes).toString("latin1") : "";
  if (!/^\{\\rtf1(?!\w)/.test(file)) throw new Error("Invalid or oversized RTF document.");
  const reader = new RtfReader();
  scanRtf(file, reader);
  return reader.finish();
}

class RtfReader implements RtfListener {
  #group: GroupState = { ...outsideGroups };
  readonly #outerGroups: GroupState[] = [];
  #undecoded = ""; // one character for each byte
  #fallback = 0; // units to drop, as a character before them says the same

  readonly #fonts = new RtfFonts();
  readonly #lists = rtfListState();
  readonly #tables = new RtfTables();
  readonly #inline = new InlineText();
  readonly #body: BlockNode[] = [];
  /** What was left out, in sentences for the user. */
  readonly #notices = new Set<string>();

  finish(): ImportedDocument {
    if (this.#tables.isInRow) throw new Error("Incomplete RTF document or table.");
    this.#endTable();
    this.#endFilledParagraph();
    if (this.#body.length === 0) this.#body.push({ type: "paragraph" });
    const doc = this.#lists.finish({ type: "doc", content: this.#body });
    return this.#notices.size > 0 ? { doc, warning: [...this.#notices].join(" ") } : { doc };
  }

  openGroup(): void {
    this.#endText();
    this.#outerGroups.push(this.#group);
    this.#group = { ...this.#group, optional: false };
  }

  closeGroup(): void {
    this.#endText();
    this.#group = this.#outerGroups.pop()!;
  }

  #endText(): void {
    this.#decode();
    if (this.#fallback > 0)
      throw new Error(
        "Incomplete RTF Unicode fallback before a group boundary. The original is unchanged.",
      );
  }

  text(bytes: string): void {
    const group = this.#group;
    if (group.listCapture) {
      for (let i = 0; i < bytes.length; i += 1) this.#lists.byte(bytes.charCodeAt(i), group);
      return;
    }
    if (group.skip) return;
    const dropped = Math.min(this.#fallback, bytes.length);
    this.#fallback -= dropped;
    if (dropped === bytes.length) return;
    if (group.optional) throw new Error("Invalid RTF optional control.");
    if (group.deleted || this.#isHidden(bytes)) return;
    this.#undecoded += dropped > 0 ? bytes.slice(dropped) : bytes;
    if (this.#undecoded.length > mostUndecoded) throw new Error("RTF encoded text exceeds 4 MiB.");
  }

  symbol(character: string): void {
    this.#decode();
    if (this.#isFallback()) return;
    if (character === "*") this.#group.optional = true;
    // Some editors end every paragraph with a backslash before the line end.
    else if (character === "\r" || character === "\n") this.control("par", undefined);
    else this.#addText(symbolCharacters.get(character) ?? "");
  }

  control(word: string, given: number | undefined): void {
    this.#decode();
    if (unsafeWords.has(word.toLowerCase()))
      throw new Error(
        "This RTF contains objects, pictures or fields that cannot be imported safely. The original is unchanged.",
      );
    if (this.#isFallback()) return;

    const group = this.#group;
    const parameter = given ?? 1;
    const hasText = this.#inline.hasBegun || this.#tables.isInRow || this.#tables.hasRows;
    if (this.#lists.control(word, parameter, given !== undefined, group, hasText)) return;
    if (/^(revised|deleted)$/.test(word) && given !== 0 && !group.skip)
      this.#notices.add(changesNotice);
    if (group.optional) {
      group.optional = false;
      if (!optionalProperties.has(word)) {
        group.skip = true;
        group.fontTable = false;
      }
    }
    if (word === "fonttbl") {
      if (hasText) throw new Error("RTF font tables must precede document text.");
      group.fontTable = true;
      group.skip = true;
    } else if (otherDestinations.has(word)) {
      group.fontTable = false;
      group.skip = true;
    } else if (group.fontTable) this.#fonts.define(word, parameter, group);
    if (!group.skip) this.#apply(word, parameter);
  }

  /** Whether what was just read stands for a character that is there already. */
  #isFallback(): boolean {
    if (this.#fallback === 0) return false;
    this.#fallback -= 1;
    return true;
  }

  #apply(word: string, parameter: number): void {
    const group = this.#group;
    if (this.#fonts.choose(word, parameter, group)) return;
    if (unsupportedTableWords.has(word) || (word === "itap" && parameter > 1))
      throw new Error("Nested, floating or offset RTF tables are not implemented yet.");
    if (this.#tables.look(word, parameter)) return;
    const character = characterWords.get(word);
    if (character) return this.#addText(character);
    if (group.deleted && breaks.has(word)) return;

    switch (word) {
      case "b":
      case "i":
      case "ul":
      case "strike":
        group.marks = withMark(group.marks, word, parameter !== 0);
        return;
      case "super":
      case "sub":
        group.marks = withMark(withoutPosition(group.marks), word, parameter !== 0);
        return;
      case "ulnone":
        group.marks = withMark(group.marks, "ul", false);
        return;
      case "nosupersub":
        group.marks = withoutPosition(group.marks);
        return;
      case "deleted":
        group.deleted = parameter !== 0;
        return;
      case "v":
        group.hidden = parameter !== 0;
        return;
      case "plain":
        Object.assign(group, plainText);
        return;
      case "uc":
        if (parameter < 0 || parameter > longestFallback)
          throw new Error("Invalid RTF Unicode fallback length.");
        group.uc = parameter;
        return;
      case "u":
        if (parameter < -32_768 || parameter > 65_535)
          throw new Error("Invalid RTF Unicode code unit.");
        this.#addText(String.fromCharCode(parameter));
        this.#fallback = group.uc;
        return;
      case "line":
        this.#beginContent();
        this.#inline.addBreak();
        return;
      case "par":
        this.#beginContent();
        this.#endParagraph();
        return;
      case "sect":
      case "column":
        this.#beginContent();
        this.#endFilledParagraph();
        return;
      case "page":
        if (this.#tables.isInRow)
          throw new Error("Page breaks within RTF cells are not implemented yet.");
        this.#endTable();
        this.#endFilledParagraph();
        this.#body.push({ type: "pageBreak" });
        return;
      case "intbl":
        if (parameter !== 0 && !this.#tables.isInRow)
          throw new Error("RTF table row definitions after cell content are not implemented yet.");
        return;
      case "trowd":
        if (!this.#tables.isInRow) this.#endFilledParagraph();
        this.#tables.startRow();
        return;
      case "cell":
        this.#tables.checkCellEnd();
        if (this.#tables.isCellEmpty) this.#endParagraph();
        else this.#endFilledParagraph();
        this.#tables.endCell();
        return;
      case "row":
        this.#tables.endRow(!this.#inline.isEmpty);
    }
  }

  /** Text is decoded where its font ends, at the latest. */
  #decode(): void {
    if (this.#undecoded === "") return;
    const text = this.#fonts.decode(this.#undecoded, this.#group.font);
    this.#undecoded = "";
    this.#addText(text);
  }

  #addText(text: string): void {
    const group = this.#group;
    const shown = withoutTextControls(text);
    if (shown === "" || group.skip || group.deleted || this.#isHidden(shown)) return;
    this.#beginContent();
    this.#inline.add(shown, group.marks);
  }

  #isHidden(text: string): boolean {
    if (this.#group.hidden && text.trim() !== "") this.#notices.add(hiddenTextNotice);
    return this.#group.hidden;
  }

  /** What stands behind a table's last row isn't part of it. */
  #beginContent(): void {
    if (!this.#tables.isInRow) this.#endTable();
  }

  #endTable(): void {
    const table = this.#tables.takeTable();
    if (table) this.#body.push(table);
  }

  #endFilledParagraph(): void {
    if (!this.#inline.isEmpty) this.#endParagraph();
  }

  #endParagraph(): void {
    const content = this.#inline.take();
    const paragraph: ParagraphNode = { type: "paragraph", ...(content.length > 0 && { content }) };
    this.#lists.capture(paragraph, this.#group);
    if (this.#tables.isInRow) this.#tables.addParagraph(paragraph);
    else this.#body.push(paragraph);
  }
}

function withoutPosition(marks: Marks): Marks {
  return withMark(withMark(marks, "super", false), "sub", false);
}
