// Text from outside, without the characters that documents and their files can't hold.

const half = /[\uD800-\uDBFF](?![\uDC00-\uDFFF])|(?<![\uD800-\uDBFF])[\uDC00-\uDFFF]/g;

/** Keeps tabs and line ends. Half characters become U+FFFD. */
export function plainText(text: string): string {
  return text.replace(/[\x00-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]/g, "").replace(half, "\ufffd");
}

/** On one line: tabs and line ends become spaces. */
export function plainLine(text: string): string {
  return plainText(text.replace(/[\t\n\r]+/g, " "));
}
