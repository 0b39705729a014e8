// The rows of a folder. The arrow keys go from one to the next, and Tab past them all.

import { useDeferredValue, useEffect, useMemo, type KeyboardEvent, type ReactNode } from "react";
import type { MailSummary } from "../../../core/model/mail";
import { strangersLine } from "../../../core/model/text/strangers-text";
import { LazyList } from "../../editors/lazy-list";
import { prepareSearch, searchIn } from "./mail-search";
import { timeText } from "./time-text";

/** A message, a draft, or a letter in the outbox. */
export type MailRow = Pick<MailSummary, "id" | "subject"> & { [field: string]: unknown };

type MessageListProps = {
  rows: readonly MailRow[];
  /** The user wrote them himself: it matters whom they went to. */
  areSent: boolean;
  search: string;
  openedId: string | undefined;
  onOpen: (row: MailRow) => void;
  /** Below the rows. */
  children: ReactNode;
};

const usualHeight = 79; // px

/** Of the rows, Tab stops at one only. */
export function MessageList({
  rows,
  areSent,
  openedId,
  onOpen,
  children,
  ...props
}: MessageListProps) {
  const search = useDeferredValue(props.search); // The typed letter is seen before its rows.
  const find = useMemo(() => searchIn(rows), [rows]);
  const shown = useMemo(() => find(search), [find, search]);
  useEffect(() => prepareSearch(rows), [rows]);
  const entry = shown.some(({ id }) => id === openedId) ? openedId : shown[0]?.id;

  return (
    <div className="message-list" aria-label="Messages" role="group" onKeyDown={goToNeighbour}>
      <div className="rows">
        <LazyList items={shown} usualHeight={usualHeight}>
          {(row) => (
            <Row
              key={row.id}
              row={row}
              isSent={areSent}
              isOpened={row.id === openedId}
              isEntry={row.id === entry}
              onOpen={onOpen}
            />
          )}
        </LazyList>
        {shown.length === 0 && (
          <p role="status">{search ? "No message has these words." : "This folder is empty."}</p>
        )}
      </div>
      {children}
    </div>
  );
}

type RowProps = {
  row: MailRow;
  isSent: boolean;
  isOpened: boolean;
  isEntry: boolean;
  onOpen: (row: MailRow) => void;
};

function Row({ row, isSent, isOpened, isEntry, onOpen }: RowProps) {
  const named = [isSent && row.to_address, row.from_address, row.to, row.recipients];
  const people = named.map(strangersLine).find(Boolean);
  const problem = strangersLine(row.error);
  const news = row.queued === true ? "Queued for sending" : timeText(row.created_at);
  return (
    <button
      type="button"
      className="message-row"
      aria-current={isOpened}
      tabIndex={isEntry ? 0 : -1}
      onClick={() => onOpen(row)}
    >
      <strong>{strangersLine(row.subject) || "(No subject)"}</strong>
      <span>{people}</span>
      {problem ? <small className="problem">{problem}</small> : <small>{news}</small>}
    </button>
  );
}

function goToNeighbour(event: KeyboardEvent<HTMLElement>) {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step || !(event.target as Element).matches(".message-row")) return;
  event.preventDefault();
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>(".message-row")];
  rows[rows.indexOf(event.target as HTMLElement) + step]?.focus();
}
