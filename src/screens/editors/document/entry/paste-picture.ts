// A picture on the clipboard. Browsers put its address beside it, which documents don't keep.

import type { Editor } from "@tiptap/core";
import type { Slice } from "@tiptap/pm/model";
import { pictureInfo } from "../../../../documents/model/pictures/picture-info";
import { placePicture } from "../edits/insert-picture";

/** Says why it isn't pasted. Gives false when there is something else to paste. */
export function pastePicture(
  editor: Editor,
  { clipboardData }: ClipboardEvent,
  slice: Slice,
  report: (message: string) => void,
): boolean {
  const picture = [...(clipboardData?.files ?? [])].find(({ type }) => type.startsWith("image/"));
  if (!picture || slice.size > 0) return false;
  void pasteFile(editor, picture).catch((failure: Error) => report(failure.message));
  return true;
}

async function pasteFile(editor: Editor, file: File) {
  await placePicture(editor, pictureInfo(new Uint8Array(await file.arrayBuffer())));
}
