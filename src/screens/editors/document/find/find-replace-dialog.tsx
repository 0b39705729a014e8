// "Find and replace". It stands at the side and leaves the page in sight, where what
// was found is marked and comes into view.

import { useEffect, useState, type FormEvent } from "react";
import { Modal } from "../../dialogs/modal";
import { useOpenDocument } from "../open-document";
import { focusSelection } from "../show-selection";
import "./find-replace.css";
import { findNext, replaceAll } from "./find-and-replace";
import { hideFound, showFound } from "./found-text";

export function FindReplaceDialog() {
  const document = useOpenDocument();
  const { editor, props } = document;
  const [query, setQuery] = useState("");
  const [replacement, setReplacement] = useState("");

  // The keyboard goes on where the search ended.
  useEffect(
    () => () => {
      hideFound();
      focusSelection(editor.view);
    },
    [editor],
  );

  function find(event: FormEvent) {
    event.preventDefault();
    findNext(document, query);
    showFound(editor.view);
  }

  function replace() {
    hideFound();
    replaceAll(document, query, replacement);
  }

  return (
    <Modal title="Find and replace" onClose={() => document.showDialog(null)}>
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
