// Finds an interest rate where faster searches gave up: it looks for the change of
// sign nearest to the guess and closes in on it.

type Point = { rate: number; balance: number };

const firstStep = 0.01; // to each side of the guess
const growth = 1.2; // of the distance, from step to step
const closeEnough = 1e-8; // for a straight line between two points to meet the root

/**
 * A rate at which `balance` is zero; none where it keeps its sign. `flows` are amounts
 * in their order, which only tell how far a root can lie from the guess: a repeated
 * amount need not be repeated.
 */
export function nearestRate(
  balance: (rate: number) => number,
  guess: number,
  flows: readonly number[],
): number | undefined {
  const amounts = flows.filter((amount) => amount !== 0);
  if (amounts.length < 2) return undefined;
  const [lowest, highest] = outermostRates(amounts);
  const start = Math.min(Math.max(guess, lowest), highest);
  const point = (rate: number): Point => ({ rate, balance: balance(rate) });
  const moved = (from: Point, rate: number) => (rate === from.rate ? from : point(rate));

  let lower = point(start);
  let upper = lower;
  for (let distance = firstStep; lower.rate > lowest || upper.rate < highest; distance *= growth) {
    const nextLower = moved(lower, Math.max(start - distance, lowest));
    const nextUpper = moved(upper, Math.min(start + distance, highest));
    const roots = [
      ...rootsBetween(point, nextLower, lower),
      ...rootsBetween(point, upper, nextUpper),
    ];
    if (roots.length > 0)
      return roots.sort((one, other) => Math.abs(one - start) - Math.abs(other - start))[0];
    [lower, upper] = [nextLower, nextUpper];
  }
  return undefined;
}

/** The bounds that a polynomial's largest coefficient sets to its roots. */
function outermostRates(amounts: readonly number[]): [lowest: number, highest: number] {
  const largest = amounts.reduce((most, amount) => Math.max(most, Math.abs(amount)), 0);
  const first = Math.abs(amounts[0]!);
  const last = Math.abs(amounts.at(-1)!);
  return [last / (last + largest) - 1, Math.min(largest / first, Number.MAX_VALUE / 2)];
}

/** The root where the sign changes, if it does. */
function rootsBetween(point: (rate: number) => Point, lower: Point, upper: Point): number[] {
  if (!changesSign(lower, upper)) return [];
  while (upper.rate - lower.rate > closeEnough * (1 + Math.abs(lower.rate))) {
    const middle = point((lower.rate + upper.rate) / 2);
    if (changesSign(lower, middle)) upper = middle;
    else lower = middle;
  }
  const slope = (upper.balance - lower.balance) / (upper.rate - lower.rate);
  return [lower.rate - lower.balance / slope];
}

/** Also where one end is a root itself. */
function changesSign(lower: Point, upper: Point): boolean {
  return lower.rate < upper.rate && Math.sign(lower.balance) * Math.sign(upper.balance) <= 0;
}
