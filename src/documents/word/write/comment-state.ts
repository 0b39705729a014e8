// What Word keeps of a comment outside the comment: whether it is resolved, whom it
// answers, an id that lasts, and its date in UTC.

import { xmlDeclaration } from "../../../core/office/new-package";
import { documentPart } from "../../../core/office/office-kinds";
import type { DocumentComment } from "../../model/review-state";
import { commentDate } from "../../review/comments";
import { w15, w16cex, w16cid } from "../namespaces";
import { hex8 } from "./hex8";
import { word, type Attributes } from "./markup";
import type { WordPackage } from "./word-package";

/** The eight digits by which these parts name a comment. */
export function paragraphId(comment: number): string {
  return hex8(comment);
}

export function writeWordCommentState(
  target: WordPackage,
  comments: readonly DocumentComment[],
): void {
  addStatePart(target, {
    name: "commentsExtended",
    id: "rIdTamwickCommentsExtended",
    type: "http://schemas.microsoft.com/office/2011/relationships/commentsExtended",
    root: ["w15:commentsEx", { "xmlns:w15": w15 }],
    entries: comments.map(({ id, parentId, resolved }) =>
      word("w15:commentEx", {
        "w15:paraId": paragraphId(id),
        "w15:paraIdParent": parentId === undefined ? undefined : paragraphId(parentId),
        "w15:done": resolved ? 1 : 0,
      }),
    ),
  });
  if (comments.some(({ durableId, dateUtc }) => durableId !== undefined || dateUtc !== undefined))
    writeModernCommentState(target, comments);
}

function writeModernCommentState(target: WordPackage, comments: readonly DocumentComment[]): void {
  const durableIds = lastingIds(comments);
  addStatePart(target, {
    name: "commentsIds",
    id: "rIdTamwickcommentsIds",
    type: "http://schemas.microsoft.com/office/2016/09/relationships/commentsIds",
    root: ["w16cid:commentsIds", { "xmlns:w16cid": w16cid }],
    entries: comments.map(({ id }, index) =>
      word("w16cid:commentId", {
        "w16cid:paraId": paragraphId(id),
        "w16cid:durableId": durableIds[index],
      }),
    ),
  });
  addStatePart(target, {
    name: "commentsExtensible",
    id: "rIdTamwickcommentsExtensible",
    type: "http://schemas.microsoft.com/office/2018/08/relationships/commentsExtensible",
    root: ["w16cex:commentsExtensible", { "xmlns:w16cex": w16cex }],
    entries: comments.map((comment, index) =>
      word("w16cex:commentExtensible", {
        "w16cex:durableId": durableIds[index],
        "w16cex:dateUtc": commentDate(comment),
      }),
    ),
  });
}

/** Each comment's own, or the first free number from its id on. */
function lastingIds(comments: readonly DocumentComment[]): string[] {
  const used = new Set(comments.flatMap(({ durableId }) => durableId?.toUpperCase() ?? []));
  return comments.map(({ id, durableId }) => {
    if (durableId !== undefined) return durableId.toUpperCase();
    let number = id;
    while (used.has(hex8(number))) number += 1;
    used.add(hex8(number));
    return hex8(number);
  });
}

type StatePart = {
  name: string; // also the last words of its content type
  id: string; // of its relationship
  type: string;
  root: [name: string, attributes: Attributes];
  entries: string[];
};

function addStatePart(target: WordPackage, { name, id, type, root, entries }: StatePart): void {
  const file = `${name}.xml`;
  target.addWordPart(file, name, xmlDeclaration + word(...root, entries.join("")));
  target.relate(documentPart, { id, type, target: file });
}
