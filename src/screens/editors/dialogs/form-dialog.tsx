// A dialog that asks for something and does one thing with it. What is refused, and why,
// stands in the dialog; the fields keep what was typed.

import type { ReactNode } from "react";
import { DialogForm } from "./dialog-form";
import { useDialogWork, type Refusal } from "./dialog-work";
import { CloseButton } from "./modal";

export type { Refusal } from "./dialog-work";

type FormDialogProps = {
  title: string;
  /** What the main button says. */
  action: string;
  /** What it says while it is doing that. */
  actionWhileBusy?: string;
  /** Does it. A refusal, given or thrown, leaves the dialog open; otherwise it closes. */
  onApply: () => Refusal | Promise<Refusal>;
  onClose: () => void;
  /** As for every `Modal`. */
  isUnsaved?: boolean;
  /** What is wrong with the input as it stands. Until it is put right, nothing is done. */
  problem?: string | undefined;
  /** Something is still to be entered. */
  incomplete?: boolean;
  /** Whether there is a "Cancel" beside the main button. */
  cancel?: boolean;
  /** It stays open until its work is done. */
  staysWhileBusy?: boolean;
  /** There is more than fits beside each other in an ordinary dialog. */
  wide?: boolean;
  /** What belongs to the dialog, but not to its input. */
  below?: ReactNode;
  /** The fields. The first one gets the keyboard. */
  children: ReactNode;
};

export function FormDialog(props: FormDialogProps) {
  const { action, actionWhileBusy = action, cancel = true, ...others } = props;
  const { onApply, onClose, incomplete, ...dialog } = others;
  const work = useDialogWork();
  const isReady = !dialog.problem && !incomplete;

  async function submit() {
    if (isReady && (await work.run(onApply))) onClose();
  }

  return (
    <DialogForm
      {...dialog}
      work={work}
      onSubmit={() => void submit()}
      onClose={onClose}
      actions={
        <>
          {cancel && <CloseButton disabled={work.isBusy} />}
          <button type="submit" className="primary" disabled={work.isBusy || !isReady}>
            {work.isBusy ? actionWhileBusy : action}
          </button>
        </>
      }
    />
  );
}
