// Pictures on the clipboard. One that was copied alone comes with its bytes. Those within a text are
// only addresses in other places, which documents don't keep.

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
  if (elsewhere.test(clipboardData?.getData("text/html") ?? ""))
    report("The pictures of this text were left out. To have one here, copy it alone.");
  return false;
}

const elsewhere = /<img\b[^>]*\ssrc=(?!["']?data:)/i;

async function pasteFile(editor: Editor, file: File) {
  await placePicture(editor, pictureInfo(new Uint8Array(await file.arrayBuffer())));
}
