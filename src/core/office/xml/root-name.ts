// Tells what an XML part is by its root's start tag.

import { findStartTag } from "./start-tags";

type RootName = { namespace: string; local: string };

/** The name of the root, or nothing for what is no XML up to there. */
export function rootName(bytes: Uint8Array): RootName | undefined {
  let root: RootName | undefined;
  findStartTag(bytes, ({ namespace, local }) => {
    root = { namespace, local };
    return true;
  });
  return root;
}
