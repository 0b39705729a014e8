// The workbooks that come with the application, with formulas that are ready for the numbers
// of their users. Lists have empty lines for more. Their totals take in whatever stands between
// the heading and them, whichever rows are inserted or moved there.

import type {
  CellFormat,
  CellValue,
  WorkbookModel,
  WorksheetCell,
} from "../../../workbook/model/workbook-model";

type Row = (CellValue | WorksheetCell)[];

const amount = cell(0, { numberFormat: "currency" });
const blankAmount: WorksheetCell = { format: { numberFormat: "currency" } };

export const monthlyBudget = workbook(
  "Monthly budget",
  [
    ["Category", "Planned", "Actual", "Difference"],
    ["Income", amount, amount, formula("=C2-B2")],
    [cell("Expenses", { bold: true }), "", "", ""],
    // Spending less than planned is the good news here.
    ["Housing", amount, amount, formula("=B4-C4")],
    ["Utilities", amount, amount, formula("=B5-C5")],
    ["Food", amount, amount, formula("=B6-C6")],
    ["Transport", amount, amount, formula("=B7-C7")],
    ["Other", amount, amount, formula("=B8-C8")],
    ...rowsFrom(9, 11, (row) => [
      ...["", blankAmount, blankAmount],
      formula(`=IF(COUNT(B${row}:C${row})=0,"",B${row}-C${row})`),
    ]),
    ["Total expenses", total("B3", "B12"), total("C3", "C12"), formula("=B12-C12")],
    ["Remaining", ...["B", "C"].map((column) => formula(remaining(column))), ""],
  ],
  { A: 28, B: 18, C: 18, D: 18 },
);

export const expenseLog = workbook(
  "Expenses",
  [
    ["Date", "Description", "Category", "Amount", "Receipt"],
    ["[Date]", "[Expense]", "[Category]", amount, "[Reference]"],
    ...rowsFrom(3, 11, () => ["", "", "", blankAmount, ""]),
    ["Total", "", "", total("D1", "D12"), ""],
  ],
  { A: 16, B: 36, C: 22, D: 18, E: 24 },
);

export const inventory = workbook(
  "Inventory",
  [
    ["Item", "Description", "Quantity", "Reorder level", "Unit cost", "Stock value"],
    ...rowsFrom(2, 3, (row) => [
      "[Item ID]",
      "[Description]",
      0,
      0,
      amount,
      product(row, "C", "E"),
    ]),
    ...rowsFrom(4, 11, (row) => ["", "", "", "", blankAmount, product(row, "C", "E")]),
    [totalLabel("Total value", "E", "F"), "", "", "", "", total("F1", "F12")],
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
    ...rowsFrom(2, 3, (row) => ["[Item or service]", 0, amount, product(row, "B", "C")]),
    ...rowsFrom(4, 11, (row) => ["", "", blankAmount, product(row, "B", "C")]),
    [totalLabel("Subtotal", "C", "D"), "", "", total("D1", "D12")],
    ["Tax rate", cell(0, { numberFormat: "custom", formatCode: '[>=1]General"%";0.00%' }), "", ""],
    // People type 19, 19% and 0.19.
    ["Tax", "", "", formula("=D12*IF(VALUE(B13)<1,VALUE(B13),VALUE(B13)/100)")],
    ["Total due", "", "", formula("=D12+D14")],
  ],
  { A: 44, B: 16, C: 20, D: 22 },
);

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

/** Rows that differ in nothing but their number. */
function rowsFrom(first: number, last: number, content: (row: number) => Row): Row[] {
  return Array.from({ length: last - first + 1 }, (_, index) => content(first + index));
}

/** With the format of money. */
function formula(formula: string): WorksheetCell {
  return { value: "", formula, format: { numberFormat: "currency" } };
}

/** Nothing as long as there is no price. */
function product(row: number, quantity: string, price: string): WorksheetCell {
  return formula(`=IF(${price}${row}="","",${quantity}${row}*${price}${row})`);
}

/** Of all cells between two that stay where they are: a heading, and the total itself. */
function total(heading: string, cell: string): WorksheetCell {
  return formula(`=SUM(${upTo(heading, cell)})`);
}

function upTo(heading: string, cell: string): string {
  return `${heading}:OFFSET(${cell},-1,0)`;
}

/** All income above the heading of the expenses, less their total. */
function remaining(column: string): string {
  return `=SUM(${upTo(`${column}1`, `${column}3`)})-${column}12`;
}

/** For row 12. It tells of an inserted line that has a price, and no formula for its amount. */
function totalLabel(label: string, price: string, amount: string): WorksheetCell {
  const [prices, amounts] = [price, amount].map((column) => upTo(`${column}1`, `${column}12`));
  const warning = `${label} (a line above has no amount)`;
  return { value: "", formula: `=IF(COUNT(${prices})>COUNT(${amounts}),"${warning}","${label}")` };
}
