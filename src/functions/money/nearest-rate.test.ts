import { expect, test } from "vitest";
import { nearestRate } from "./nearest-rate";

/** Even at 5 % and at 30 %. */
const flows = [-100, 235, -136.5];

function worth(rate: number): number {
  return flows.reduce((total, flow, period) => total + flow / (1 + rate) ** period, 0);
}

test.each([
  [0.1, 0.05],
  [0.17, 0.05],
  [0.18, 0.3], // a hundredth nearer than the other
  [-0.9, 0.05],
  [1, 0.3],
])("from %d the nearest rate is %d", (guess, expected) => {
  expect(nearestRate(worth, guess, flows)).toBeCloseTo(expected, 12);
});

test("no rate is found where the sign never changes", () => {
  expect(nearestRate((rate) => rate ** 2 + 1, 0.1, [-100, 150, -100])).toBeUndefined();
  expect(nearestRate(() => 0, 0.1, [0, 0])).toBeUndefined();
});
