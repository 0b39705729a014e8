// Asks for one text: the words of a note, a name, a heading.

import { useState } from "react";
import { FormDialog, type Refusal } from "../../dialogs/form-dialog";
import { TextField } from "../../dialogs/form-fields";
import { useUnfinished } from "../../dialogs/use-unfinished";

type TextFieldDialogProps = {
  title: string;
  label: string;
  initial: string;
  max: number; // characters
  /** Told what is being written. Null when it is nothing new. */
  onWrite?: (text: string | null) => void;
  /** Takes the text without the blanks around it. */
  onApply: (text: string) => Refusal;
  onClose: () => void;
};

export function TextFieldDialog(props: TextFieldDialogProps) {
  const { title, label, initial, max, onWrite, onApply, onClose } = props;
  const [text, setText] = useState(initial);
  const trimmed = text.trim();
  const isOneLine = max <= 120; // a name or a heading
  const isUnsaved = useUnfinished(trimmed === "" || text === initial ? null : trimmed, onWrite);
  return (
    <FormDialog
      title={title}
      action="Apply"
      incomplete={trimmed === ""}
      onApply={() => onApply(trimmed)}
      onClose={onClose}
      isUnsaved={isUnsaved && !isOneLine}
    >
      <TextField
        caption={label}
        lines={isOneLine ? 2 : 5}
        isOneLine={isOneLine}
        maxLength={max}
        value={text}
        onChange={setText}
      />
    </FormDialog>
  );
}
