// "Find and replace". It stands at the side and leaves the page in sight, where what
// was found is marked and comes into view.

import { useEffect, useState, type FormEvent } from "react";
import { Modal } from "../../dialogs/modal";
import { closeDialog } from "../dialogs/apply-from-dialog";
import { useOpenDocument } from "../open-document";
import { findNext, replaceAll } from "./find-and-replace";
import "./find-replace.css";
import { foundTextCss, hideFound, showFound } from "./found-text";

export function FindReplaceDialog() {
  const document = useOpenDocument();
  const { editor, props } = document;
  const [query, setQuery] = useState("");
  const [replacement, setReplacement] = useState("");

  useEffect(() => hideFound, []);

  function find(event: FormEvent) {
    event.preventDefault();
    if (findNext(document, query)) showFound(editor.view);
    else hideFound();
  }

  function replace() {
    hideFound();
    replaceAll(document, query, replacement);
  }

  return (
    <Modal title="Find and replace" onClose={() => closeDialog(document)}>
      <style>{foundTextCss}</style>
      <form className="zezavav-form find-replace" onSubmit={find}>
        <label>
          Find
          <input
            autoFocus
            maxLength={200}
            value={query}
            onChange={(event) => setQuery(event.target.value)}
          />
        </label>
        <label>
          Replace with
          <input
            maxLength={1000}
            value={replacement}
            onChange={(event) => setReplacement(event.target.value)}
          />
        </label>
        <div className="dialog-actions">
          <button type="submit" disabled={!query}>
            Find next
          </button>
          <button
            type="button"
            className="primary"
            disabled={!props.session.editable || !query}
            onClick={replace}
          >
            Replace all
          </button>
        </div>
      </form>
    </Modal>
  );
}
