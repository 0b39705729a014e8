// Says which cell or name of a workbook a refusal is about.

export const cellPlace = (sheet: string, address: string) => `${sheet}!${address}`;
export const namePlace = (name: string) => `The name "${name}"`;

/** Whatever `work` refuses begins with the place, such as "Data!B5: …". */
export function saysPlace<Result>(place: () => string, work: () => Result): Result {
  try {
    return work();
  } catch (error) {
    throw new Error(`${place()}: ${(error as Error).message}`, { cause: error });
  }
}
