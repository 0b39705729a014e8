import type { OpenDocument } from "../open-document";
import { FindReplaceDialog } from "./find-replace-dialog";

export function showFind(opened: OpenDocument): void {
  opened.props.report(""); // an old message would hide a new one that is the same
  opened.showDialog(<FindReplaceDialog />);
}
