import type { DocumentKind } from "../../../core/model/document-model";
import { wayBack } from "../way-back";
import type { AppWindow } from "./app-window";

/**
 * Who types at once means the new file: until it stands there, no key reaches the one in front.
 * That has the keyboard again where no file could be made.
 */
export async function createFile(app: AppWindow, kind?: DocumentKind): Promise<void> {
  const before = document.activeElement as HTMLElement;
  const goBack = wayBack(before);
  before.blur();
  const hasFailed = (await app.createFile(kind)) === null;
  if (hasFailed) goBack();
}
