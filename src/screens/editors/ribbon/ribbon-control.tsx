// One control of an editor's ribbon, as a line of its table, and how it is drawn. What it
// shows follows from the open file; it is drawn again only when that has changed.

import type { LucideIcon } from "lucide-react";
import { sameValue } from "../../../core/model/same-value";
import { attempt } from "../../attempt";
import { useValueOf, type Observed } from "../use-value-of";
import { RibbonHint, RibbonValue } from "./ribbon";
import { RibbonButton } from "./ribbon-button";
import {
  RibbonCheck,
  RibbonColor,
  RibbonList,
  type RibbonColorProps,
  type RibbonListProps,
  type RibbonOption,
} from "./ribbon-fields";

/** What the ribbon needs of an open file. */
export type RibbonFile = Observed & { props: { report: (message: string) => void } };

type Rule<File, Value> = (file: File) => Value;

/** Without a rule it is always shown and enabled. */
type Rules<File> = { shown?: Rule<File, boolean>; enabled?: Rule<File, boolean> };

type Button<File> = {
  button: string | Rule<File, string>;
  text?: string;
  icon?: LucideIcon;
  tall?: boolean;
  pressed?: Rule<File, boolean>;
  does: Rule<File, unknown>;
};

/**
 * `value` reads from the file and `chosen` writes to it, both in one type: a string for lists and
 * colors, a boolean for checks.
 */
type Field<File, Value> = {
  value: Rule<File, Value>;
  chosen: (file: File, value: Value) => unknown;
};

type List<File> = {
  list: string;
  options: Rule<File, RibbonOption[]>;
} & Pick<RibbonListProps, "caption" | "holds"> &
  Field<File, string>;
type Color<File> = { color: string } & Pick<RibbonColorProps, "caption" | "colors"> &
  Field<File, string>;
type Check<File> = { check: string } & Field<File, boolean>;
type Value<File> = { shows: Rule<File, string> };
type Hint<File> = { hint: Rule<File, string> };

/**
 * The keys that tell the kinds apart. A new kind needs its key here too, or the other kinds would
 * not rule it out.
 */
type Kind = "button" | "list" | "color" | "check" | "shows" | "hint";
/**
 * Declares the keys of the other kinds as undefined, so that a control can't mix two kinds and a
 * test of one key tells TypeScript which kind it has.
 */
type Only<Control> = Control & { [other in Exclude<Kind, keyof Control>]?: undefined };

export type RibbonControl<File> = Rules<File> &
  (
    | Only<Button<File>>
    | Only<List<File>>
    | Only<Color<File>>
    | Only<Check<File>>
    | Only<Value<File>>
    | Only<Hint<File>>
  );

type Of<File, Control> = Control & { file: File };

export function ControlView<File extends RibbonFile>({
  file,
  control,
}: {
  file: File;
  control: RibbonControl<File>;
}) {
  // This hook runs before any return. The hooks of each kind sit in a component of their own, so
  // hiding a control never changes the order of hooks here.
  const isShown = useShown(file, (file) => control.shown?.(file) ?? true);
  if (!isShown) return null;
  // Compared with undefined, not by truth, so that an empty label would still choose its kind.
  // After five tests only a hint is left.
  if (control.button !== undefined) return <ButtonView file={file} {...control} />;
  if (control.list !== undefined) return <ListView file={file} {...control} />;
  if (control.color !== undefined) return <ColorView file={file} {...control} />;
  if (control.check !== undefined) return <CheckView file={file} {...control} />;
  if (control.shows !== undefined) return <ValueView file={file} {...control} />;
  return <HintView file={file} {...control} />;
}

function ButtonView<File extends RibbonFile>(props: Of<File, Rules<File> & Button<File>>) {
  const { file, button, text, icon, tall, pressed, does, enabled } = props;
  // One read gives all that can change. Only a rule that answers false disables: without one,
  // `undefined === false` leaves the button enabled. Without `pressed`, `active` stays undefined,
  // and the button isn't announced as a toggle.
  const state = useShown(file, (file) => ({
    label: typeof button === "string" ? button : button(file),
    active: pressed?.(file),
    disabled: enabled?.(file) === false,
  }));
  return (
    <RibbonButton
      {...state}
      {...{ text, icon, tall }}
      onClick={() => void attempt(file.props.report, () => does(file))}
    />
  );
}

/**
 * The options are read apart from the value, since either can change without the other.
 */
function ListView<File extends RibbonFile>(props: Of<File, Rules<File> & List<File>>) {
  const { file, list, caption, holds, options } = props;
  return (
    <RibbonList
      label={list}
      caption={caption}
      holds={holds}
      options={useShown(file, options)}
      {...useField(props)}
    />
  );
}

function ColorView<File extends RibbonFile>(props: Of<File, Rules<File> & Color<File>>) {
  const { color, caption, colors } = props;
  return <RibbonColor label={color} caption={caption} colors={colors} {...useField(props)} />;
}

function CheckView<File extends RibbonFile>(props: Of<File, Rules<File> & Check<File>>) {
  return <RibbonCheck label={props.check} {...useField(props)} />;
}

function ValueView<File extends RibbonFile>({ file, shows }: Of<File, Value<File>>) {
  return <RibbonValue>{useShown(file, shows)}</RibbonValue>;
}

function HintView<File extends RibbonFile>({ file, hint }: Of<File, Hint<File>>) {
  return <RibbonHint>{useShown(file, hint)}</RibbonHint>;
}

/**
 * Shared by lists, colors and checks, which spread the result into their field. A check whose
 * `value` gives true and whose `enabled` gives false gets `value: true, disabled: true` and its
 * `onChoose`.
 */
function useField<File extends RibbonFile, Value>(
  props: Of<File, Rules<File> & Field<File, Value>>,
) {
  const { file, value, chosen, enabled } = props;
  const state = useShown(file, (file) => ({
    value: value(file),
    disabled: enabled?.(file) === false,
  }));
  // Stores nothing itself: `chosen` has to change the file, from which `value` then reads the
  // choice back.
  const onChoose = (choice: Value) => void attempt(file.props.report, () => chosen(file, choice));
  return { ...state, onChoose };
}

/** What a control shows is small, and compared as a whole. */
export function useShown<File extends RibbonFile, Shown>(file: File, read: Rule<File, Shown>) {
  // Rules such as those of buttons and fields build a new object at each read, which a comparison
  // by identity would take for a change every time.
  return useValueOf(file, read, sameValue);
}
