// The look of imported cells. The model takes what it can hold and what differs from
// its defaults; everything else stays in the package, which saves never replace.

import { formatting } from "../../../../core/model/formatting";
import { NS } from "../../../../core/office/office-xml";
import { cellFormats } from "../../../../core/office/workbooks/cell-format";
import {
  child,
  createElement,
  elements,
  type XmlDocument,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import type { CellFormat } from "../../../model/workbook-model";
import { isOn } from "../../native-attributes";
import { cellNumberFormats } from "./number-format";

export type CellLook = {
  format?: CellFormat; // absent for a cell that looks like any other
  hasKnownNumberFormat: boolean;
};

const defaults = {
  color: "#000000",
  font: "Arial",
  size: 11,
  wrap: false,
  numberFormat: "general",
} satisfies CellFormat;

type CellLooks = {
  /** Repeating it in a hundred thousand cells would fill the model with nothing. */
  defaultFormat: Pick<CellFormat, "font" | "size">;
  /** Cells of one style share one record. */
  look: (style: string) => CellLook;
};

export function cellLooks(styles: XmlDocument | undefined): CellLooks {
  const statedFormat = cellFormats(styles);
  const numberFormat = cellNumberFormats(styles);
  const records = elements(child(styles?.root, NS.sheet, "cellXfs"));
  const known = new Map<string, CellLook>();
  const { font = defaults.font, size = defaults.size } = holdable(statedFormat(cellOf("0")));
  const usual = { ...defaults, font, size };

  function readLook(style: string): CellLook {
    const cell = cellOf(style);
    const format: CellFormat = holdable(statedFormat(cell));
    let hasKnownNumberFormat = true;
    try {
      Object.assign(format, numberFormat(cell));
    } catch {
      hasKnownNumberFormat = false;
    }
    const record = records[Number(style)];
    if (isOn(child(record, NS.sheet, "alignment"), "wrapText")) format.wrap = true;
    const own = without(usual, format);
    return { hasKnownNumberFormat, ...(Object.keys(own).length > 0 ? { format: own } : {}) };
  }

  return {
    defaultFormat: without(defaults, { font, size }),
    look(style) {
      let look = known.get(style);
      if (!look) known.set(style, (look = readLook(style)));
      return look;
    },
  };
}

function cellOf(style: string): XmlElement {
  return createElement(NS.sheet, "c", { s: style });
}

function holdable(stated: object): CellFormat {
  return Object.fromEntries(
    Object.entries(stated).filter(([name, value]) => isAccepted({ [name]: value })),
  );
}

function isAccepted(format: object): boolean {
  try {
    formatting(format);
    return true;
  } catch {
    return false;
  }
}

function without(usual: CellFormat, format: CellFormat): CellFormat {
  return Object.fromEntries(
    Object.entries(format).filter(([name, value]) => usual[name as keyof CellFormat] !== value),
  );
}
