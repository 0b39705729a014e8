// Pictures on the clipboard. One that was copied alone comes with its bytes, and so do those in a
// text of an office program. Those of web pages are only addresses, which documents don't keep.

import type { Editor } from "@tiptap/core";
import type { Slice } from "@tiptap/pm/model";
import { pictureInfo } from "../../../../documents/model/pictures/picture-info";
import { placePicture } from "../edits/insert-picture";

/** Says why a picture isn't pasted. Gives false when there is something else to paste. */
export function pastePicture(
  editor: Editor,
  { clipboardData }: ClipboardEvent,
  slice: Slice,
  report: (message: string) => void,
): boolean {
  const picture = [...(clipboardData?.files ?? [])].find(({ type }) => type.startsWith("image/"));
  if (picture && slice.size === 0) {
    void pasteFile(editor, picture).catch((failure: Error) => report(failure.message));
    return true;
  }
  const copied = clipboardData?.getData("text/html").match(/<img\b/gi)?.length ?? 0;
  if (copied > picturesIn(slice))
    report("Pictures of this text were left out. To have one here, copy it alone.");
  return false;
}

function picturesIn({ content }: Slice): number {
  let count = 0;
  content.descendants(({ type }) => void (count += type.name === "image" ? 1 : 0));
  return count;
}

async function pasteFile(editor: Editor, file: File) {
  await placePicture(editor, pictureInfo(new Uint8Array(await file.arrayBuffer())));
}
