// Lists, colours and boxes of the ribbon. What is chosen applies at once, so one choice
// is one call: neither the way through a list nor the search for a colour is one. Who
// opens a field with the mouse goes on writing when it closes, chosen or not.

import { useEffect, useId, useRef, type KeyboardEvent, type MouseEvent } from "react";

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

export type RibbonListProps = FieldProps<string> & {
  /** Shown before the list. */
  caption?: string;
  options: readonly RibbonOption[];
  /** Fixes the width where the options change with what is selected, so that nothing moves. */
  holds?: "name" | "number";
  /** Among "lines": stands over two buttons. */
  wide?: boolean;
};

export function RibbonList({
  label,
  caption,
  value,
  options,
  holds,
  disabled,
  wide,
  onChoose,
}: RibbonListProps) {
  const wayBack = useWayBack();
  const classes = ["ribbon-list", wide && "wide", holds];
  return (
    <label className={classes.filter(Boolean).join(" ")} title={label} {...wayBack}>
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
      const field = currentTarget.control!;
      whenClosed(field, () => {
        const { current } = before;
        if (document.activeElement === field && current instanceof HTMLElement)
          current.focus({ preventScroll: true });
      });
    },
  };
}

/** There is no event for it. Older browsers can't tell before the keyboard has left. */
function whenClosed(field: Element, callBack: () => void) {
  const look = () => (field.matches(":open") ? requestAnimationFrame(look) : callBack());
  if (CSS.supports("selector(:open)")) requestAnimationFrame(look);
  else field.addEventListener("blur", callBack, { once: true });
}

/** What the browser's own picker offers first. Each can be read on the other kind. */
const offeredColors = {
  text: [
    ...["#17233b", "#000000", "#596575", "#7a4a1e", "#b3261e"],
    ...["#b45309", "#1b6e45", "#0f6b75", "#2b58c4", "#6a4fa3"],
  ],
  ground: [
    ...["#fff4a8", "#ffe0bd", "#ffd3cd", "#ffd9ec", "#e6dcff"],
    ...["#cfe4ff", "#c8f0ec", "#d8f5c4", "#e2e6ec", "#ffffff"],
  ],
};

export type RibbonColorProps = FieldProps<string> & {
  caption: string;
  colors: keyof typeof offeredColors;
};

export function RibbonColor(props: RibbonColorProps) {
  const { label, caption, value, colors, disabled } = props;
  const field = useRef<HTMLInputElement>(null);
  const latest = useRef(props);
  const offered = useId();
  const wayBack = useWayBack();

  useEffect(() => {
    latest.current = props;
  });

  useEffect(() => {
    field.current!.value = value;
  }, [value]);

  // React's own `onChange` also speaks for every colour on the way to the chosen one.
  useEffect(() => {
    const input = field.current!;
    const chosen = () => latest.current.onChoose(input.value);
    input.addEventListener("change", chosen);
    return () => input.removeEventListener("change", chosen);
  }, []);

  // The browser says nothing when the colour it shows is chosen, and text without a colour
  // may well get that one. So the picker opens with the colour beside it.
  const open = ({ currentTarget: input }: MouseEvent<HTMLInputElement>) => {
    input.value = colorBeside(value);
    whenClosed(input, () => {
      input.value = latest.current.value;
    });
  };

  return (
    <label className="ribbon-color" title={label} {...wayBack}>
      <span>{caption}</span>
      <input
        ref={field}
        type="color"
        aria-label={label}
        list={offered}
        defaultValue={value}
        disabled={disabled}
        onClick={open}
      />
      <datalist id={offered}>
        {offeredColors[colors].map((color) => (
          <option key={color} value={color} />
        ))}
      </datalist>
    </label>
  );
}

/** Nobody sees the difference. */
function colorBeside(color: string): string {
  const beside = Number.parseInt(color.slice(1), 16) ^ 1;
  return `#${beside.toString(16).padStart(6, "0")}`;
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
