// The workbooks that come with the application, with formulas that are ready for the numbers
// of their users.

import type {
  CellFormat,
  CellValue,
  WorkbookModel,
  WorksheetCell,
} from "../../../workbook/model/workbook-model";

const amount = cell(0, { numberFormat: "currency" });

export const monthlyBudget = workbook(
  "Monthly budget",
  [
    ["Category", "Planned", "Actual", "Difference"],
    ["Income", amount, amount, formula("=C2-B2")],
    // Spending less than planned is the good news here.
    ["Housing", amount, amount, formula("=B3-C3")],
    ["Utilities", amount, amount, formula("=B4-C4")],
    ["Food", amount, amount, formula("=B5-C5")],
    ["Transport", amount, amount, formula("=B6-C6")],
    ["Other", amount, amount, formula("=B7-C7")],
    ["Total expenses", formula("=SUM(B3:B7)"), formula("=SUM(C3:C7)"), formula("=B8-C8")],
    ["Remaining", formula("=B2-B8"), formula("=C2-C8"), ""],
  ],
  { A: 28, B: 18, C: 18, D: 18 },
);

export const expenseLog = workbook(
  "Expenses",
  [
    ["Date", "Description", "Category", "Amount", "Receipt"],
    ["[Date]", "[Expense]", "[Category]", amount, "[Reference]"],
    ["", "", "", amount, ""],
    ["Total", "", "", formula("=SUM(D2:D3)"), ""],
  ],
  { A: 16, B: 36, C: 22, D: 18, E: 24 },
);

export const inventory = workbook(
  "Inventory",
  [
    ["Item", "Description", "Quantity", "Reorder level", "Unit cost", "Stock value"],
    ["[Item ID]", "[Description]", 0, 0, amount, formula("=C2*E2")],
    ["[Item ID]", "[Description]", 0, 0, amount, formula("=C3*E3")],
    ["Total value", "", "", "", "", formula("=SUM(F2:F3)")],
  ],
  { A: 18, B: 36, C: 16, D: 20, E: 18, F: 20 },
);

export const projectTracker = workbook(
  "Project tracker",
  [
    ["Task", "Owner", "Due date", "Status", "Notes"],
    ["[Task]", "[Owner]", "[Date]", "Not started", "[Notes]"],
    ["[Task]", "[Owner]", "[Date]", "Not started", "[Notes]"],
  ],
  { A: 36, B: 24, C: 18, D: 22, E: 44 },
);

export const invoiceCalculator = workbook(
  "Invoice",
  [
    ["Description", "Quantity", "Unit price", "Amount"],
    ["[Item or service]", 0, amount, formula("=B2*C2")],
    ["[Item or service]", 0, amount, formula("=B3*C3")],
    ["Subtotal", "", "", formula("=SUM(D2:D3)")],
    ["Tax rate", cell(0, { numberFormat: "percent" }), "", ""],
    ["Tax", "", "", formula("=D4*B5")],
    ["Total due", "", "", formula("=D4+D6")],
  ],
  { A: 44, B: 16, C: 20, D: 22 },
);

type Row = (CellValue | WorksheetCell)[];

/** One worksheet. Its first row holds the headings, and stays in sight. */
function workbook(name: string, rows: Row[], columnWidths: Record<string, number>): WorkbookModel {
  const cells: Record<string, WorksheetCell> = {};
  rows.forEach((values, row) => {
    const rowFormat: CellFormat = row === 0 ? { bold: true, fill: "#e8edf5", wrap: true } : {};
    values.forEach((value, column) => {
      const made = typeof value === "object" ? value : cell(value);
      const address = String.fromCharCode(65 + column) + (row + 1);
      cells[address] = { ...made, format: { ...rowFormat, ...made.format } };
    });
  });
  return {
    kind: "workbook",
    sheets: [{ name, cells, columnWidths, merges: [], freezeTopRow: true }],
  };
}

function cell(value: CellValue, format: CellFormat = {}): WorksheetCell {
  return { value, type: typeof value === "number" ? "number" : "text", format };
}

/** With the format of money. */
function formula(formula: string): WorksheetCell {
  return { value: "", formula, format: { numberFormat: "currency" } };
}
