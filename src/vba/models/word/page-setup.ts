// PageSetup and TextColumns of the document. Whatever a macro writes passes the check of the
// page setup dialog; what the page can't do fails before anything changes.

import { findPaper, type PaperName, type PaperSize } from "../../../core/model/paper";
import { documentColumns } from "../../../documents/model/columns";
import { documentLayout, type FullLayout } from "../../../documents/model/layout";
import { wordPaperCodes } from "../../language/declarations/constants";
import { coerceNumeric } from "../../runtime/values/conversions";
import { VbaError } from "../../runtime/values/failures";
import { longNumber, singleNumber } from "../../runtime/values/numbers";
import type { VbaValue } from "../../runtime/values/vba-value";
import { isRefusal } from "../macro-errors";
import { type Member, members, ownerMembers } from "../object-kinds";
import type { DocumentRun } from "./document-run";
import { wordObject, type WordObjectKind } from "./word-object";

const inch = 72; // points
const twip = 20; // of them make a point
const mostColumns = 45; // that a macro may ask for
const mostShownColumns = 3;

type SetupMember = Member<DocumentRun, object>;

export const pageSetupKind: WordObjectKind<"wordPageSetup"> = {
  members: members<DocumentRun, object>({
    ...ownerMembers,
    parent: { read: ({ document }) => document },
    textcolumns: { read: () => wordObject("wordTextColumns", {}) },
    papersize: setting(
      ({ paper }) => longNumber(wordPaperCodes[paper]),
      (value) => {
        const code = long(value);
        const found = Object.entries(wordPaperCodes).find(([, known]) => known === code);
        if (!found)
          throw unsupported(
            "This Word paper size is not supported by Tamwick yet. Choose a supported standard paper.",
          );
        return { paper: found[0] as PaperName };
      },
    ),
    orientation: setting(
      ({ landscape }) => longNumber(landscape ? 1 : 0),
      (value) => {
        const orientation = long(value);
        if (orientation !== 0 && orientation !== 1) throw new VbaError(5);
        return { landscape: orientation === 1 };
      },
    ),
    topmargin: margin("top"),
    rightmargin: margin("right"),
    bottommargin: margin("bottom"),
    leftmargin: margin("left"),
    pagewidth: paperSide("widthTwips", "heightTwips"),
    pageheight: paperSide("heightTwips", "widthTwips"),
  }),
  isSame: () => true,
  refusal: refusal("wordPageSetup", "PageSetup"),
};

export const textColumnsKind: WordObjectKind<"wordTextColumns"> = {
  members: members<DocumentRun, object>({
    ...ownerMembers,
    parent: { read: () => wordObject("wordPageSetup", {}) },
    count: setting(
      (layout) => longNumber(documentColumns(layout).count),
      () => {
        throw new VbaError(450, "TextColumns.Count is read-only. Use SetCount.");
      },
    ),
    spacing: setting(
      (layout) => singleNumber(documentColumns(layout).gap * inch),
      (value) => ({ columnGap: coerceNumeric("single", value).value / inch }),
    ),
    linebetween: setting(
      (layout) => longNumber(documentColumns(layout).separator ? -1 : 0),
      (value) => ({ columnSeparator: flag(value) }),
    ),
    evenlyspaced: setting(
      () => longNumber(-1),
      (value) => {
        if (flag(value)) return {};
        throw unsupported("Unequal-width text columns are not supported by Tamwick yet.");
      },
    ),
    setcount: {
      call(run, _columns, args) {
        if (args.length !== 1 || args[0] === undefined) throw new VbaError(450);
        const columns = long(args[0]);
        if (columns < 1 || columns > mostColumns) throw new VbaError(5);
        if (columns > mostShownColumns)
          throw unsupported("Tamwick currently supports up to three equal-width text columns.");
        change(run, { columns });
        return undefined;
      },
      takes: ["numcolumns"],
    },
  }),
  isSame: () => true,
  refusal: refusal("wordTextColumns", "TextColumns"),
};

function refusal(kind: string, name: string) {
  return (member: string, access: "read" | "write") =>
    new VbaError(
      438,
      access === "read"
        ? `Word ${kind}.${member} is not implemented.`
        : `Word ${name}.${member} cannot be assigned.`,
    );
}

function unsupported(sentence: string): VbaError {
  return new VbaError(4605, `${sentence} No unsupported page change was applied.`);
}

// --- Settings ---------------------------------------------------------------------

/** `write` gives what changes in the layout. */
function setting(
  read: (layout: FullLayout) => VbaValue,
  write: (value: VbaValue) => Partial<FullLayout>,
): SetupMember {
  return {
    read: (run) => read(documentLayout(run.model.layout)),
    write: (run, _setup, value) => change(run, write(value)),
  };
}

function change(run: DocumentRun, changes: Partial<FullLayout>): void {
  run.changeLayout(checkedLayout({ ...documentLayout(run.model.layout), ...changes }));
}

function checkedLayout(layout: FullLayout): FullLayout {
  try {
    return documentLayout(layout);
  } catch (error) {
    if (!isRefusal(error)) throw error;
    throw new VbaError(
      4608,
      `This page setup exceeds the supported Tamwick layout: ${error.message}`,
    );
  }
}

/** Points for macros, inches in the layout, and whole twips between them. */
function margin(side: "top" | "right" | "bottom" | "left"): SetupMember {
  return setting(
    (layout) => singleNumber(Math.round(layout[side] * inch * twip) / twip),
    (value) => ({
      [side]: Math.round(coerceNumeric("single", value).value * twip) / (inch * twip),
    }),
  );
}

type Side = keyof Pick<PaperSize, "widthTwips" | "heightTwips">;

function paperSide(portrait: Side, landscape: Side): SetupMember {
  return setting(
    (layout) =>
      singleNumber(findPaper(layout.paper)![layout.landscape ? landscape : portrait] / twip),
    () => {
      throw unsupported(
        "Setting page dimensions requires custom paper sizes, which are not supported yet. Use PaperSize instead.",
      );
    },
  );
}

const long = (value: VbaValue) => coerceNumeric("long", value).value;

function flag(value: VbaValue): boolean {
  const number = long(value);
  if (![-1, 0, 1].includes(number)) throw new VbaError(5);
  return number !== 0;
}
