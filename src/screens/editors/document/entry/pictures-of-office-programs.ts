// Office programs copy a text as a web page that names files of theirs for its pictures. No page may
// read those, but the bytes stand in the RTF beside it, in the same order.

import { pictureInfo } from "../../../../documents/model/pictures/picture-info";

/** As hexadecimal digits. What stands before them says how large the picture is, and its number. */
const picture = /\\(?:png|jpeg)blip(?:\\[a-z]+-?\d*|\{[^{}]*\}|\s)*([\da-f][\da-f\s]*)\}/gi;

const fileAddress = /(<img\b[^>]*?\ssrc=["']?)file:[^"'>]*/gi;

/** The same page with the pictures themselves, or nothing when there are none. */
export function withPictures(html: string, rtf: string): string | undefined {
  const sources = Array.from(rtf.matchAll(picture), ([, digits]) => sourceOf(digits!));
  // Drawings have other formats. With one of them missing, nobody knows which belongs where.
  if (sources.length === 0 || html.match(fileAddress)?.length !== sources.length) return undefined;
  return html.replace(fileAddress, (address, start: string) => {
    const source = sources.shift();
    return source ? start + source : address;
  });
}

function sourceOf(digits: string): string | undefined {
  const hex = digits.replace(/\s/g, "");
  const bytes = Uint8Array.from({ length: hex.length / 2 }, (_, at) =>
    Number.parseInt(hex.slice(at * 2, at * 2 + 2), 16),
  );
  try {
    return pictureInfo(bytes).src;
  } catch {
    return undefined; // too large for a document, which is told
  }
}
