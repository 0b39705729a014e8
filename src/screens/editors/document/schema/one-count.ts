// A numbered list that something parts goes on counting behind it, and follows when items above come
// or go, as in Word. Parts that meet again are one list.

import { isHistoryTransaction } from "@tiptap/pm/history";
import type { ResolvedPos } from "@tiptap/pm/model";
import type { Plugin } from "@tiptap/pm/state";
import { Mapping } from "@tiptap/pm/transform";
import { untracked } from "../model/review";

export const keepCounting: Plugin["spec"]["appendTransaction"] = (edits, before, state) => {
  const { doc, tr, storedMarks } = state;
  const change = before.doc.content.findDiffStart(doc.content);
  if (change === null || edits.some(isHistoryTransaction)) return null;
  const mapping = new Mapping(edits.flatMap((edit) => edit.mapping.maps));
  const [$old, $new] = [before.doc.resolve(change), doc.resolve(change)];
  for (let depth = Math.min($old.depth, $new.depth); depth >= 0; depth -= 1)
    for (const kind of ["orderedList", "bulletList"]) {
      const parts = listsAround($new, depth, kind);
      let above = { to: -1, next: 0 }; // the last list, as it was
      let now = above;
      for (const { list, from, to, start, next } of listsAround($old, depth, kind)) {
        const goesOn = start === above.next;
        if (!goesOn) now = { to: now.to, next: start };
        const first = mapping.map(from);
        for (const part of parts) {
          const isPart = part.from === first || part.list.lastChild === list.lastChild;
          if (!isPart || part.from < now.to) continue;
          const place = tr.mapping.map(part.from);
          const number = part.start === start ? now.next : part.start; // another one was chosen
          if (goesOn && part.from === now.to && from !== above.to) tr.join(place);
          else if (part.start !== number) tr.setNodeAttribute(place, "start", number);
          now = { to: part.to, next: number + part.next - part.start };
        }
        above = { to, next };
      }
    }
  return tr.docChanged ? untracked(tr).setStoredMarks(storedMarks) : null;
};

/** The lists of a kind among the blocks around a place. Bullets count nothing. */
export function listsAround($place: ResolvedPos, depth: number, kind: string) {
  let to = $place.start(depth);
  return $place.node(depth).children.flatMap((list) => {
    const [from, start] = [to, list.attrs.start ?? 0];
    to += list.nodeSize;
    const next = start && start + list.childCount;
    return list.type.name === kind ? [{ list, from, to, start, next }] : [];
  });
}
