// One control of the ribbon, as a line of its table, and how it is drawn. What it shows
// follows from the open document; it is drawn again only when that has changed.

import type { LucideIcon } from "lucide-react";
import { failureMessage } from "../../../failure-message";
import { RibbonHint, RibbonValue } from "../../ribbon/ribbon";
import { RibbonButton } from "../../ribbon/ribbon-button";
import {
  RibbonCheck,
  RibbonColor,
  RibbonList,
  type RibbonOption,
} from "../../ribbon/ribbon-fields";
import { useDocument, useOpenDocument, type OpenDocument } from "../open-document";

/**
 * Turns a line of data into a control of the ribbon. ControlView asks whether it is shown and
 * picks the view by the one key that names its kind. The views evaluate their rules inside
 * useDocument, so what they show is derived from the document and not kept beside it. Clicks and
 * choices go through usePerform, which hands over the open document, waits for the work and
 * reports a failure. Rules that are read while drawing may run often and should change nothing.
 */
type Rule<Value> = (document: OpenDocument) => Value;

/** Without a rule it is always shown and enabled. */
type Rules = { shown?: Rule<boolean>; enabled?: Rule<boolean> };

/**
 * `button` is the label and names the kind as well. It may be a rule where the wording depends on
 * the document, and `text` is handed on separately. What `does` returns is waited for but not
 * used.
 */
type Button = {
  button: string | Rule<string>;
  text?: string;
  icon?: LucideIcon;
  tall?: boolean;
  pressed?: Rule<boolean>;
  does: Rule<unknown>;
};

/**
 * The value comes from the document and `chosen` writes it back. Nothing is remembered in between,
 * so a choice that fails or is refused leaves the field showing what the document has.
 */
type Field<Value> = {
  value: Rule<Value>;
  chosen: (document: OpenDocument, value: Value) => unknown;
};

type List = { list: string; caption?: string; options: Rule<RibbonOption[]> } & Field<string>;
type Color = { color: string; caption: string } & Field<string>;
type Check = { check: string } & Field<boolean>;
type Value = { shows: Rule<string> };
type Hint = { hint: Rule<string> };

/**
 * The keys that tell the kinds apart. A further kind needs its key here, its type in Control and
 * its branch in ControlView.
 */
type Kind = "button" | "list" | "color" | "check" | "shows" | "hint";
/**
 * Forbids the keys of the other kinds. Only<List> has `list: string` and `button?: undefined`, so
 * comparing `button` with undefined is enough for the compiler to narrow the union, and a line
 * with two kinds is a type error.
 */
type Only<Control> = Control & { [other in Exclude<Kind, keyof Control>]?: undefined };

export type Control = Rules &
  (Only<Button> | Only<List> | Only<Color> | Only<Check> | Only<Value> | Only<Hint>);

export function ControlView({ control }: { control: Control }) {
  const isShown = useDocument((document) => control.shown?.(document) ?? true);
  // Returns after the only hook of this component. The hooks of a kind live in its own view, so
  // hiding a control never changes the order in which hooks are called.
  if (!isShown) return null;
  if (control.button !== undefined) return <ButtonView {...control} />;
  if (control.list !== undefined) return <ListView {...control} />;
  if (control.color !== undefined) return <ColorView {...control} />;
  if (control.check !== undefined) return <CheckView {...control} />;
  if (control.shows !== undefined) return <ValueView {...control} />;
  // The other five kinds are ruled out by now, so the type that is left is the hint.
  return <HintView {...control} />;
}

function ButtonView({ button, text, icon, tall, pressed, does, enabled }: Rules & Button) {
  const perform = usePerform();
  // Label, pressed state and availability are read together. Comparing with false leaves a button
  // without an `enabled` rule usable, because undefined is not false.
  const state = useDocument((document) => ({
    label: typeof button === "string" ? button : button(document),
    active: pressed?.(document),
    disabled: enabled?.(document) === false,
  }));
  return <RibbonButton {...state} {...{ text, icon, tall }} onClick={() => void perform(does)} />;
}

/**
 * The rest, which is `value`, `chosen` and `enabled`, goes to useField. The options are read
 * separately, as they can depend on the document too.
 */
function ListView({ list, caption, options, ...field }: Rules & List) {
  return (
    <RibbonList
      label={list}
      caption={caption}
      options={useDocument(options)}
      {...useField(field)}
    />
  );
}

function ColorView({ color, caption, ...field }: Rules & Color) {
  return <RibbonColor label={color} caption={caption} {...useField(field)} />;
}

function CheckView({ check, ...field }: Rules & Check) {
  return <RibbonCheck label={check} {...useField(field)} />;
}

function ValueView({ shows }: Value) {
  return <RibbonValue>{useDocument(shows)}</RibbonValue>;
}

function HintView({ hint }: Hint) {
  return <RibbonHint>{useDocument(hint)}</RibbonHint>;
}

/**
 * Shared by lists, colors and checks. Its result is spread into the field, so the names `value`,
 * `disabled` and `onChoose` have to match the props there.
 */
function useField<Value>({ value, chosen, enabled }: Rules & Field<Value>) {
  const perform = usePerform();
  const state = useDocument((document) => ({
    value: value(document),
    disabled: enabled?.(document) === false,
  }));
  const onChoose = (choice: Value) => void perform((document) => chosen(document, choice));
  return { ...state, onChoose };
}

/** Runs what a control does, and tells the user when it fails. */
function usePerform() {
  const document = useOpenDocument();
  return async (work: Rule<unknown>) => {
    try {
      // The `await` keeps a rejected promise inside the try, so a dialog or request that fails
      // later is reported just like an error thrown at once.
      await work(document);
    } catch (failure) {
      document.props.report(failureMessage(failure));
    }
  };
}
