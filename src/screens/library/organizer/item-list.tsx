// Contacts and tasks, one below the other.

import type { ReactNode } from "react";
import type { OrganizerItem, OrganizerKind } from "../../../core/model/organizer";
import { LazyList } from "../../editors/lazy-list";
import { QuietPanel } from "../../look/quiet-panel";
import { ContactMonogram } from "./contact-monogram";
import { labelOf, organizerKinds, lineIn, wordsOf } from "./organizer-items";

type ItemListProps = {
  kind: Exclude<OrganizerKind, "calendar">;
  items: readonly OrganizerItem[];
  onOpen: (item: OrganizerItem) => void;
  onDelete: (item: OrganizerItem) => void;
};

const usualHeight = 69; // px

export function ItemList({ kind, items, onOpen, onDelete }: ItemListProps) {
  if (items.length === 0)
    return <QuietPanel icon={organizerKinds[kind].icon}>No matching {kind}.</QuietPanel>;
  const Content = kind === "contacts" ? Contact : Task;
  return (
    <div className="item-list" role="list">
      <LazyList items={items} usualHeight={usualHeight}>
        {(item) => (
          <ItemRow key={item.id} item={item} onOpen={onOpen} onDelete={onDelete}>
            <Content item={item} />
          </ItemRow>
        )}
      </LazyList>
    </div>
  );
}

type ItemRowProps = Pick<ItemListProps, "onOpen" | "onDelete"> & {
  item: OrganizerItem;
  canDelete?: boolean;
  /** What the button shows that opens the item. */
  children: ReactNode;
};

export function ItemRow({ item, canDelete = true, onOpen, onDelete, children }: ItemRowProps) {
  return (
    <div className="item-row" role="listitem">
      <button type="button" className="quiet open-item" onClick={() => onOpen(item)}>
        {children}
      </button>
      {canDelete && (
        <button
          type="button"
          className="quiet delete-item"
          aria-label={`Delete ${labelOf(item)}`}
          onClick={() => onDelete(item)}
        >
          Delete
        </button>
      )}
    </div>
  );
}

function Contact({ item }: { item: OrganizerItem }) {
  const name = lineIn(item, "name");
  const lines = ["business", "email", "phone"].map((field) => lineIn(item, field));
  return (
    <>
      <ContactMonogram contact={item} />
      <span className="item-text">
        <strong>{name}</strong>
        {lines
          .filter((line) => line && line !== name)
          .map((line, at) => (
            <small key={at}>{line}</small>
          ))}
      </span>
    </>
  );
}

function Task({ item }: { item: OrganizerItem }) {
  const account = item.external ? lineIn(item, "listName") || lineIn(item, "provider") : "";
  const description = lineIn(item, "description");
  return (
    <span className="item-text">
      <strong>{lineIn(item, "title")}</strong>
      <small>
        {account && `${account} / `}
        {wordsOf(lineIn(item, "status"))} · {lineIn(item, "priority")}
      </small>
      {description && <span className="description">{description}</span>}
    </span>
  );
}
