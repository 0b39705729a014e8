// Names of files that are made from a text which comes from elsewhere.

import { cutText } from "./cut-text";
import { inWrittenOrder, withoutGaps } from "./strangers-text";
import { utf8Length } from "./text-length";

// What no system takes in a file name.
const refusedCharacters = /[<>:"/\\|?*\u0000-\u001f]/g;

/** Most disks take 255. The rest is for an extension or a number that is added later. */
const mostBytes = 240;

export function safeName(
  text: string,
  { replacement, longest, otherwise }: { replacement: string; longest: number; otherwise: string },
): string {
  const plain = withoutGaps(inWrittenOrder(text.replace(refusedCharacters, replacement)));
  const name = cutText(plain, longest) || otherwise;
  return utf8Length(name) > mostBytes ? shortened(name) : name;
}

/** What kind of file it is still shows. */
function shortened(name: string): string {
  const [extension = ""] = /\.\w{1,10}$/.exec(name) ?? [];
  let stem = name.slice(0, name.length - extension.length);
  while (utf8Length(stem + extension) > mostBytes) stem = cutText(stem, stem.length - 1);
  return stem + extension;
}
