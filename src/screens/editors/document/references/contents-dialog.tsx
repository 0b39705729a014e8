import { useState } from "react";
import { FormDialog, type Refusal } from "../../dialogs/form-dialog";
import { ChoiceField, type Choices } from "../../dialogs/form-fields";

const choices: Choices<number> = [1, 2, 3, 4, 5, 6].map((level) => [level, `${level}`]);

type ContentsDialogProps = {
  levels: number;
  onApply: (levels: number) => Refusal;
  onClose: () => void;
};

export function ContentsDialog({ levels, onApply, onClose }: ContentsDialogProps) {
  const [chosen, setChosen] = useState(levels);
  return (
    <FormDialog
      title="Edit table of contents"
      action="Apply"
      cancel={false}
      onApply={() => onApply(chosen)}
      onClose={onClose}
    >
      <ChoiceField caption="Heading levels" choices={choices} value={chosen} onChange={setChosen} />
    </FormDialog>
  );
}
