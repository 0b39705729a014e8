// Tells what an XML part is by its root's start tag, without parsing the rest: a long
// text may be larger than the budgets for a whole tree.

import { SaxesParser } from "saxes";
import { encodingOf } from "./decode-xml-text";

export type RootName = { namespace: string; local: string };

const step = 4 * 1024; // bytes; nearly always one is enough

/** The name of the root, or nothing for what is no XML up to there. */
export function rootName(bytes: Uint8Array): RootName | undefined {
  let root: RootName | undefined;
  const parser = new SaxesParser({ xmlns: true, position: false });
  parser.on("opentag", ({ uri, local }) => {
    root ??= { namespace: uri, local };
  });
  parser.on("error", (error) => {
    throw error;
  });
  try {
    const decoder = new TextDecoder(encodingOf(bytes), { fatal: true });
    for (let at = 0; at < bytes.length && !root; at += step)
      parser.write(decoder.decode(bytes.subarray(at, at + step), { stream: true }));
  } catch {
    // Damage after the start tag is for those who read the whole part.
  }
  return root;
}
