// Reads the start tags at the beginning of an XML part, without parsing the rest: the
// whole may be larger than the budgets for a tree.

import { SaxesParser } from "saxes";
import { encodingOf } from "./decode-xml-text";

type StartTag = {
  namespace: string;
  local: string;
  depth: number; // 0 for the root
  /** The value of an attribute without a prefix. */
  attribute(name: string): string | undefined;
};

const step = 4 * 1024; // bytes; for most questions one is enough

/** Shows tags in their order until one answers true. Damage ends it, too. */
export function findStartTag(bytes: Uint8Array, isFound: (tag: StartTag) => boolean): void {
  let depth = 0;
  let isDone = false;
  const parser = new SaxesParser({ xmlns: true, position: false });
  parser.on("opentag", ({ uri: namespace, local, attributes }) => {
    const attribute = (name: string) => attributes[name]?.value;
    isDone ||= isFound({ namespace, local, depth, attribute });
    depth += 1;
  });
  parser.on("closetag", () => {
    depth -= 1;
  });
  parser.on("error", (error) => {
    throw error;
  });
  try {
    const decoder = new TextDecoder(encodingOf(bytes), { fatal: true });
    for (let at = 0; at < bytes.length && !isDone; at += step)
      parser.write(decoder.decode(bytes.subarray(at, at + step), { stream: true }));
  } catch {
    // Damage behind the tags that count is for those who read the whole part.
  }
}
