// Lists, colours and boxes of the ribbon. What is chosen applies at once, so one choice
// is one call: neither the way through a list nor the search for a colour is one. Who
// opens a field with the mouse goes on writing when it closes, chosen or not.

import { useEffect, useRef, type KeyboardEvent, type MouseEvent } from "react";

type FieldProps<Value> = {
  label: string;
  value: Value;
  disabled?: boolean;
  onChoose: (value: Value) => void;
};

export type RibbonOption = {
  value: string;
  text: string;
  /** Shown while it is chosen, but not offered. */
  hidden?: boolean;
};

type RibbonListProps = FieldProps<string> & {
  /** Shown before the list. */
  caption?: string;
  options: readonly RibbonOption[];
  /** Among "lines": stands over two buttons. */
  wide?: boolean;
};

export function RibbonList({
  label,
  caption,
  value,
  options,
  disabled,
  wide,
  onChoose,
}: RibbonListProps) {
  const wayBack = useWayBack();
  return (
    <label className={wide ? "ribbon-list wide" : "ribbon-list"} title={label} {...wayBack}>
      {caption && <span>{caption}</span>}
      <select
        aria-label={label}
        value={value}
        disabled={disabled}
        onChange={(event) => onChoose(event.target.value)}
        onKeyDown={openWithKeys}
      >
        {options.map((option) => (
          <option key={option.value} value={option.value} hidden={option.hidden}>
            {option.text}
          </option>
        ))}
      </select>
    </label>
  );
}

/**
 * A closed list would take every arrow key and letter as a choice. The first would
 * apply and give the keyboard back, and the second would land in the text.
 */
function openWithKeys(event: KeyboardEvent<HTMLSelectElement>) {
  const { key, ctrlKey, altKey, metaKey } = event;
  const chooses = /^(Arrow|Page|Home$|End$)/.test(key) || key.length === 1;
  if (!chooses || ctrlKey || altKey || metaKey) return;
  event.preventDefault();
  event.currentTarget.showPicker();
}

/** Gives the keyboard back to where it was before the mouse opened a field. */
function useWayBack() {
  const before = useRef<Element>(null);
  return {
    onPointerDown() {
      before.current = document.activeElement;
    },
    onClick({ currentTarget }: MouseEvent<HTMLLabelElement>) {
      const field = currentTarget.control;
      const goBack = () => {
        if (document.activeElement !== field) return;
        if (field?.matches(":open")) requestAnimationFrame(goBack);
        else if (before.current instanceof HTMLElement)
          before.current.focus({ preventScroll: true });
      };
      if (CSS.supports("selector(:open)")) requestAnimationFrame(goBack);
    },
  };
}

type RibbonColorProps = FieldProps<string> & { caption: string };

export function RibbonColor({ label, caption, value, disabled, onChoose }: RibbonColorProps) {
  const field = useRef<HTMLInputElement>(null);
  const choose = useRef(onChoose);
  const wayBack = useWayBack();

  useEffect(() => {
    choose.current = onChoose;
  });

  useEffect(() => {
    field.current!.value = value;
  }, [value]);

  // React's own `onChange` also speaks for every colour on the way to the chosen one.
  useEffect(() => {
    const input = field.current!;
    const chosen = () => choose.current(input.value);
    input.addEventListener("change", chosen);
    return () => input.removeEventListener("change", chosen);
  }, []);

  return (
    <label className="ribbon-color" title={label} {...wayBack}>
      <span>{caption}</span>
      <input ref={field} type="color" aria-label={label} defaultValue={value} disabled={disabled} />
    </label>
  );
}

export function RibbonCheck({ label, value, disabled, onChoose }: FieldProps<boolean>) {
  return (
    <label className="ribbon-check" onClick={clickAlone}>
      <input
        type="checkbox"
        checked={value}
        disabled={disabled}
        onChange={(event) => onChoose(event.target.checked)}
      />
      <span>{label}</span>
    </label>
  );
}

/** The browser would give the keyboard to the box as well. */
function clickAlone(event: MouseEvent<HTMLLabelElement>) {
  if (event.target instanceof HTMLInputElement) return;
  event.preventDefault();
  event.currentTarget.control?.click();
}
