// What there is already, each with a button that removes it. The keyboard stays in the
// list when its button goes.

import { useId, useLayoutEffect, useRef } from "react";

type RemovableListProps = {
  caption: string;
  /** What each entry says, in their order. */
  entries: readonly string[];
  /** Reports a refusal itself. */
  onRemove: (index: number) => Promise<void>;
};

export function RemovableList({ caption, entries, onRemove }: RemovableListProps) {
  const id = useId();
  const list = useRef<HTMLUListElement>(null);
  const removed = useRef<number>(undefined);

  useLayoutEffect(() => {
    const index = removed.current;
    removed.current = undefined;
    if (index === undefined || entries.length === 0) return;
    const buttons = list.current!.querySelectorAll("button");
    buttons[Math.min(index, buttons.length - 1)]?.focus();
  }, [entries.length]);

  return (
    <section className="removable-list" aria-labelledby={id}>
      <h3 id={id}>{caption}</h3>
      <ul className="entry-list" ref={list}>
        {entries.map((text, index) => (
          <li key={index}>
            <span id={`${id}${index}`}>{text}</span>
            <button
              type="button"
              className="quiet"
              aria-describedby={`${id}${index}`}
              onClick={() => {
                removed.current = index;
                onRemove(index).catch(() => {});
              }}
            >
              Remove
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}
