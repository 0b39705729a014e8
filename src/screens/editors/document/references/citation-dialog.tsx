// Author, year, title and publisher of a source.

import { useState } from "react";
import { longestCitationField } from "../../../../documents/model/references";
import type { CitationAttributes } from "../../../../documents/model/rich-document";
import { FormDialog, type Refusal } from "../../dialogs/form-dialog";
import { TextField } from "../../dialogs/form-fields";
import { useUnfinished } from "../../dialogs/use-unfinished";

const fields = [
  ["author", "Author"],
  ["year", "Year"],
  ["title", "Title"],
  ["publisher", "Publisher (optional)"],
] as const;

const newSource = { key: "", author: "", year: "", title: "", publisher: "" };

type CitationDialogProps = {
  /** The source that is edited. */
  initial?: CitationAttributes;
  /** Told what is being written, once it could be inserted. Null when it is nothing new. */
  onWrite: (source: CitationAttributes | null) => void;
  /** A new source has no key yet. */
  onApply: (source: CitationAttributes) => Refusal;
  onClose: () => void;
};

export function CitationDialog(props: CitationDialogProps) {
  const { initial = newSource, onWrite, onApply, onClose } = props;
  const [source, setSource] = useState(initial);
  const isNew = fields.some(([name]) => source[name] !== initial[name]);
  const isComplete = [source.author, source.year, source.title].every((text) => text.trim());
  useUnfinished(isNew && isComplete ? source : null, onWrite);
  return (
    <FormDialog
      title="Citation"
      action={initial.key ? "Save citation" : "Insert citation"}
      cancel={false}
      onApply={() => onApply(withoutBlanks(source))}
      onClose={onClose}
      isUnsaved={isNew}
    >
      {fields.map(([name, caption]) => (
        <TextField
          key={name}
          caption={caption}
          required={name !== "publisher"}
          maxLength={longestCitationField}
          value={source[name]}
          onChange={(text) => setSource({ ...source, [name]: text })}
        />
      ))}
      <p className="field-hint">Author–year citation with a matching reference entry.</p>
    </FormDialog>
  );
}

/** Around its texts, where they would make another source of it. */
function withoutBlanks({ key, author, year, title, publisher }: CitationAttributes) {
  return {
    key,
    author: author.trim(),
    year: year.trim(),
    title: title.trim(),
    publisher: publisher.trim(),
  };
}
