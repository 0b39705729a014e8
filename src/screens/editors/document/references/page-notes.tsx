// The texts of all notes, below the text of the page.

import type { NumberedNote } from "../../../../documents/model/references";
import { useDocument } from "../open-document";
import "./references.css";

export function PageNotes() {
  const footnotes = useDocument(({ summary }) => summary.footnotes);
  const endnotes = useDocument(({ summary }) => summary.notes);
  return (
    <>
      <Notes heading="Footnotes" notes={footnotes} />
      <Notes heading="Notes" notes={endnotes} beginsPage />
    </>
  );
}

type NotesProps = { heading: string; notes: NumberedNote[]; beginsPage?: true };

function Notes({ heading, notes, beginsPage }: NotesProps) {
  if (notes.length === 0) return null;
  return (
    <section className="document-endnotes" data-begins-page={beginsPage}>
      <h2>{heading}</h2>
      {notes.map(({ number, text }) => (
        <p key={number}>
          <b>{number}. </b>
          {text}
        </p>
      ))}
    </section>
  );
}
