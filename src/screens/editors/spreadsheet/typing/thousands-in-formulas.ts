// Formulas write 1.5 in every country. Where people write 1,5, their thousand is 1.250 in cells, and in
// a formula it is 1.25. Conditions such as ">1,250" take it the other way round.

import { localSpelling } from "../../../../workbook/formats/local-spelling";

/** Says so of a number that ends like none with decimals; the empty text for all other formulas. */
export function misreadThousand(formula: string, { decimalSign } = localSpelling): string {
  if (decimalSign !== "," || !formula.startsWith("=")) return "";
  const decimal = decimalInCondition.exec(formula)?.[1];
  if (decimal) {
    const read = decimal.replace(",", "");
    return `This formula takes ${decimal} for ${read}. Write ${decimal.replace(",", ".")}.`;
  }
  const calculation = formula.replace(/"[^"]*"|'[^']*'/g, ""); // without texts and names of worksheets
  const [, number] = thousand.exec(calculation) ?? thousandInCondition.exec(formula) ?? [];
  if (!number) return "";
  const read = String(Number(number)).replace(".", ",");
  return `This formula takes ${number} for ${read}. Write ${number.replace(".", "")} if you mean that.`;
}

const thousand = /(?<![\w.])([1-9]\d{0,2}\.\d\d0)(?![\d.])/;
const thousandInCondition = /"[<=>]+([1-9]\d{0,2}\.\d\d0)"/;
const decimalInCondition = /"[<=>]+([1-9]\d{0,2},\d{3})"/;
