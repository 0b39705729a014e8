// Number format codes have American signs in every country. Where people write 1.234,50 or 1 234,50,
// "#.##0,00" and "# ##0,00" would show 1234,5000 and 1235.

import { localSpelling } from "./local-spelling";

/** The code that was meant with the signs of such a country; nothing for all others. */
export function americanCode(code: string, { decimalSign } = localSpelling): string | undefined {
  if (decimalSign !== "," || !isLocal.test(code)) return undefined;
  const american = code.replace(signs, (sign) => (sign === "," ? "." : ","));
  return american.replace(/(?<=[0#?])\s/g, "\\ "); // LibreOffice takes a bare one for thousands, in saved files
}

/** With decimals behind a comma, or thousands before a point or a blank. */
const isLocal = /0,[0#?]+(?![\d#?.,])|#[.\s]##0/;
const signs = /(?<=[#0?])[.,\s](?=[#0?])/g;
