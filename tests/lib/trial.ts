// `npm test` starts every benchmark and comparison for a trial, so that one that can't run any more
// is noticed. Nothing is repeated then, amounts are small, and it ends where another program is
// needed.

export const isTrial = process.env.TRIAL === "1";

/** How much there is, or how often something runs. */
export const amount = (usual: number, inTrial = 1) => (isTrial ? inTrial : usual);

/** Ends what can't go on without this, or shall not. */
export function endWithout(need: string): never {
  console.error(`This needs ${need}. Install it and start again.`);
  process.exit(isTrial ? 0 : 1);
}
