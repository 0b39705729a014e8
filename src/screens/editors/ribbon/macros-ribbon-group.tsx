// The way to the macros of an open file. The editor tells how a macro reaches its content
// and how the result comes back into it.

import type { DocumentModel } from "../../../core/model/document-model";
import type { DocumentView } from "../../../core/model/document-session";
import type { MacroOutcome } from "../../../core/model/macro";
import { failureMessage } from "../../failure-message";
import { zezavavRequest } from "../../zezavav-request";
import { RibbonGroup } from "./ribbon";
import { RibbonButton } from "./ribbon-button";

export type MacrosRibbonGroupProps<Model extends DocumentModel> = {
  session: DocumentView;
  /** The content as it stands now. */
  getModel: () => Model;
  /** What a macro has made of the content. It changed something when `changed` is not 0. */
  onApply: (model: Model, macro: MacroOutcome) => Promise<void>;
  /** Shows a copy of the file that was saved with other macros. */
  onProjectCopy: (view: DocumentView | null) => void;
  /** The keyboard goes back to the content. */
  onReturnFocus?: () => void;
  /** Brings what is being typed into the content. */
  beforeRun?: () => Promise<void>;
  /** Where the user is, as macros name places. */
  getContext?: () => Record<string, unknown>;
  report: (message: string) => void;
};

export function MacrosRibbonGroup<Model extends DocumentModel>({
  session,
  report,
}: MacrosRibbonGroupProps<Model>) {
  return (
    <RibbonGroup caption="Code">
      <RibbonButton
        label="Macros"
        disabled={!session.editable}
        onClick={() => {
          openMacros(session).catch((failure: unknown) => report(failureMessage(failure)));
        }}
      />
    </RibbonGroup>
  );
}

export async function openMacros({ id, macrosPreserved }: DocumentView): Promise<void> {
  await zezavavRequest("vbaInspect", { id, mode: macrosPreserved ? "embedded" : "custom" });
}
