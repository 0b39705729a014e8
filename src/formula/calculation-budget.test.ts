import { expect, test } from "vitest";
import {
  CalculationBudget,
  isCalculationLimit,
  WorkbookCalculationLimitError,
} from "./calculation-budget";

test("a charge that does not fit adds nothing and ends all further charges", () => {
  const budget = new CalculationBudget({ work: 10 });
  budget.charge(7);
  budget.charge(3, "text");
  expect(() => budget.charge(4)).toThrow(WorkbookCalculationLimitError);
  expect(() => budget.charge(0)).toThrow(WorkbookCalculationLimitError);
  expect(() => budget.check()).toThrow(WorkbookCalculationLimitError);
  expect(budget).toMatchObject({
    limited: true,
    work: 7,
    text: 3,
    limits: { work: 10, text: 16_000_000 },
  });
  budget.reset();
  budget.charge(10); // exactly the ceiling
  budget.charge(0);
  expect(budget.limited).toBe(false);
});

test("short steps make a unit together, apart for each formula", () => {
  const budget = new CalculationBudget({ work: 10 });
  budget.chargeSteps(63);
  expect(budget.apart(() => budget.chargeSteps(63)).work).toBe(0);
  expect(budget.work).toBe(0);
  budget.chargeSteps(65);
  expect(budget.work).toBe(2);
  expect(() => budget.chargeSteps(9 * 64)).toThrow(WorkbookCalculationLimitError);
});

test.each([-1, 1.5, NaN, 2 ** 53])("a charge of %s counts as too large", (amount) => {
  const budget = new CalculationBudget();
  expect(() => budget.charge(amount)).toThrow(WorkbookCalculationLimitError);
  expect(budget.limited).toBe(true);
});

test("ceilings are whole numbers up to the largest", () => {
  for (const limits of [{ work: 0 }, { work: 2.5 }, { work: 1_000_001 }, { text: 16_000_001 }])
    expect(() => new CalculationBudget(limits)).toThrow("Invalid calculation budget.");
});

test("the limit error is known by its code", () => {
  expect(isCalculationLimit({ code: "WORKBOOK_CALCULATION_LIMIT" })).toBe(true);
  expect(isCalculationLimit(new Error(new WorkbookCalculationLimitError().message))).toBe(false);
  expect(isCalculationLimit(undefined)).toBe(false);
});
