// PDF files in a few lines, right and wrong.

import { deflateSync } from "node:zlib";

/** Content with one line of text, in the page's own drawing language. */
export const helloText = "BT /F 12 Tf 20 200 Td (Hello) Tj ET";

/** As many pages, all with this content. `font` and `trailer` add entries to what they name. */
export function smallPdf(content = helloText, { pages = 1, font = "", trailer = "" } = {}): Buffer {
  const packed = deflateSync(content);
  const numbers = Array.from({ length: pages }, (_, i) => `${i + 5} 0 R`);
  const page =
    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Contents 4 0 R/Resources<</Font<</F 3 0 R>>>>>>";
  const objects = [
    "<</Type/Catalog/Pages 2 0 R>>",
    `<</Type/Pages/Count ${pages}/Kids[${numbers.join(" ")}]>>`,
    `<</Type/Font/Subtype/Type1/BaseFont/Helvetica${font}>>`,
    `<</Length ${packed.length}/Filter/FlateDecode>>\nstream\n${packed.toString("latin1")}\nendstream`,
    ...numbers.map(() => page),
  ];
  let text = "%PDF-1.7\n";
  const places = objects.map((object, i) => {
    const place = text.length;
    text += `${i + 1} 0 obj\n${object}\nendobj\n`;
    return `${String(place).padStart(10, "0")} 00000 n \n`;
  });
  const size = objects.length + 1;
  const table = `xref\n0 ${size}\n0000000000 65535 f \n${places.join("")}`;
  const end = `trailer\n<</Size ${size}/Root 1 0 R${trailer}>>\nstartxref\n${text.length}\n%%EOF`;
  return Buffer.from(text + table + end, "latin1");
}
