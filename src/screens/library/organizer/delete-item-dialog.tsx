import type { OrganizerItem } from "../../../core/model/organizer";
import { FormDialog } from "../../editors/dialogs/form-dialog";
import { zezavavRequest } from "../../zezavav-request";
import { labelOf } from "./organizer-items";

type DeleteItemDialogProps = {
  kind: "contacts" | "tasks";
  item: OrganizerItem;
  onClose: () => void;
  onDone: () => Promise<void>;
};

export function DeleteItemDialog({ kind, item, onClose, onDone }: DeleteItemDialogProps) {
  const isConnected = kind === "tasks" && !!item.external;

  async function remove() {
    if (isConnected) await zezavavRequest("deleteProviderTask", { id: item.id });
    else await zezavavRequest("organizerSave", { kind, value: item, remove: true });
    await onDone();
  }

  return (
    <FormDialog
      title="Delete organizer item?"
      action="Delete"
      onApply={remove}
      onClose={onClose}
      staysWhileBusy
    >
      <p>
        <strong>{labelOf(item)}</strong>
      </p>
      {isConnected && <p>This deletes the task from Tamwick and its connected account.</p>}
    </FormDialog>
  );
}
