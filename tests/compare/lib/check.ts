// Prints whether what another program found is what we expect, and where it first differs.

import { isDeepStrictEqual } from "node:util";

export function check(claim: string, actual: unknown, expected: unknown): void {
  const isSame = isDeepStrictEqual(actual, expected);
  console.log(`${isSame ? "yes" : "NO "}  ${claim}`);
  if (isSame) return;
  process.exitCode = 1;
  const [one, other] = [actual, expected].map((value) =>
    (JSON.stringify(value, null, 1) ?? "nothing").split("\n"),
  );
  const at = one!.findIndex((line, index) => line !== other![index]);
  console.log(`     here: ${one![at]}\n     not:  ${other![at]}`);
}
