// Input methods for Chinese, Japanese and Korean write signs, letters and digits as wide as their
// own, also in a formula: ＝Ｅ１＋１ means =E1+1.

/** All other texts stay as they are. So do the texts and quoted names within the formula. */
export function withPlainSigns(written: string): string {
  if (!written.startsWith("＝")) return written;
  return written.replace(
    /(["＂])([^"＂]*)["＂]|'[^']*'|[！-～\u3000]/g,
    (part, quote?: string, text?: string) => {
      if (quote) return `"${text}"`;
      return part.startsWith("'") ? part : plainSign(part);
    },
  );
}

/** The wide signs stand in the order of the plain ones. */
function plainSign(wide: string): string {
  return wide === "\u3000" ? " " : String.fromCharCode(wide.charCodeAt(0) - 0xfee0);
}
