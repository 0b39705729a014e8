import { expect, test } from "vitest";
import { VbaError } from "../vba-errors";
import { amount, referenceLoans } from "./testing/loans";
import { type FinancialArgument, financialNumber } from "./vba-financial";

test.each<[string, FinancialArgument[], number]>([
  ["pmt", [0.1, 10, 1000], -162.7453949],
  ["pmt", [0, 10, 1000], -100],
  ["pmt", [0.01, 12, 1000, undefined, 1], -87.969097701],
  ["fv", [0, 10, -100], 1000],
  ["fv", [0.01, 12, -100], 1268.250301],
  ["pv", [0.01, 12, -100], 1125.507747],
  ["ipmt", [0.1, 1, 3, 1000], -100],
  ["ipmt", [0.1, 3.5, 3, 1000], -18.71338179],
  ["ipmt", [0.1, 1, 3, 1000, 0, 1], 0],
  ["ppmt", [0.01, 1, 12, 1000], -78.848788678],
  ["nper", [0.1, -200, 1000], 7.272540897],
  ["nper", [0, -100, 1000], 10],
  ["sln", [2400, 300, 10], 210],
  ["syd", [2400, 300, 10, 1], 381.818181818],
  ["ddb", [10000, 1000, 5, 2], 2400],
  ["ddb", [10000, 1000, 1, 1], 9000],
  ["ddb", [10000, 1000, 2, 2], 0],
  ["ddb", [10000, 1000, 2, 1, 0.5], 9000], // the factor is passed over
  ["ddb", [2400, 300, 10, 10], 22.122547],
  ["npv", [0.1, [100, 100]], 173.553719],
  ["irr", [[-100, 110]], 0.1],
  ["irr", [[0, 0, -100, 110]], 0.1],
  ["mirr", [[-100, 50, 60], 0.1, 0.1], 0.07238052948],
  ["mirr", [[-100, -200], 0.1, 0.1], -1],
  ["rate", [12, -88.848788678, 1000], 0.01],
])("%s(%j) is %d", (name, args, expected) => {
  expect(financialNumber(name, args)).toBeCloseTo(expected, 6);
});

test.each<[string, FinancialArgument[], number]>([
  ["pmt", [0.1, 0, 1000], 5],
  ["ipmt", [0.1, 4, 3, 1000], 5],
  ["ppmt", [0.1, 0, 3, 1000], 5],
  ["nper", [0.1, -100, 1000], 5], // the payments only cover the interest
  ["nper", [0, 0, 1000], 5],
  ["npv", [-1, [1]], 5],
  ["irr", [[100, 110]], 5],
  ["irr", [[-100]], 5],
  ["irr", [[0, 0, 0]], 5],
  ["irr", [[-100, 110], -1], 5],
  ["irr", [[-1e-200, 1e200]], 5], // no number is that large
  ["mirr", [[100, 200], 0.1, 0.1], 11],
  ["sln", [1e308, -1e308, 0.5], 6],
  ["rate", [0, -100, 1000], 5],
  ["rate", [10, 100, 1000], 5],
  ["xnpv", [], 5],
])("%s(%j) raises %d", (name, args, number) => {
  expect(() => financialNumber(name, args)).toThrow(expect.objectContaining({ number }));
});

test.each(referenceLoans)("a loan of $periods months at $rate", (loan) => {
  const { rate, periods, payment, paymentInAdvance, interest } = loan;
  const share = (name: string, args: FinancialArgument[], expected: number) =>
    expect(financialNumber(name, args) / expected, name).toBeCloseTo(1, 9);
  share("pmt", [rate, periods, amount], payment);
  share("pmt", [rate, periods, amount, 0, 1], paymentInAdvance);
  share("ipmt", [rate, (periods * 2) / 3, periods, amount], interest);
  share("pv", [rate, periods, payment], amount);
  share("nper", [rate, payment, amount], periods);
  share("rate", [periods, payment, amount], rate);
  share("rate", [periods, paymentInAdvance, amount, 0, 1], rate);
  share("rate", [periods, payment * 100_000, amount * 100_000], rate);
  const flows = [amount, ...Array<number>(periods).fill(payment)];
  expect(financialNumber("irr", [flows])).toBeCloseTo(rate, 10);
});

test("charges for every value and step", () => {
  const charged = (name: string, args: FinancialArgument[]) => {
    let count = 0;
    financialNumber(name, args, { charge: () => count++ });
    return count;
  };
  expect(charged("pmt", [0.1, 10, 1000])).toBe(1);
  expect(charged("npv", [0.1, [1, 2, 3]])).toBe(4);
  expect(charged("mirr", [[-100, 50, 60], 0.1, 0.1])).toBe(7);
  // The call, two values for their size and two for each of two points, then one step
  // to the exact rate and one that confirms it, with two values each.
  expect(charged("irr", [[-100, 110]])).toBe(13);
});

test("an error knows its standard description", () => {
  expect(new VbaError(9)).toMatchObject({
    message: "Subscript out of range",
    source: "Tamwick VBA",
    helpfile: "",
    helpcontext: 0,
  });
  expect(new VbaError(7).message).toBe("Application-defined or object-defined error");
});
