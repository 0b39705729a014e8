// The open dialog in a test's page (`// @vitest-environment jsdom`), used as a person uses
// it: by the names of what is in it.

import { EditorView } from "@codemirror/view";
import { act } from "react";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

export const dialog = () => document.querySelector<HTMLElement>('[role="dialog"]');
/** The open dialog; the page while there is none. */
const place = () => dialog() ?? document;
export const alertText = () => dialog()?.querySelector('[role="alert"]')?.textContent;

/** What a field shows. */
export function fieldValue(name: string): string | boolean {
  const text = plainText(name);
  if (text) return text.state.doc.toString();
  const field = fieldNamed(name);
  return field instanceof HTMLInputElement && field.type === "checkbox"
    ? field.checked
    : field.value;
}

export function button(name: string): HTMLButtonElement {
  const found = [...place().querySelectorAll("button")].find(
    (each) => (each.ariaLabel ?? each.textContent) === name,
  );
  if (!found) throw new Error(`There is no “${name}”.`);
  return found;
}

function plainText(name: string): EditorView | null {
  const content = place().querySelector<HTMLElement>(`.cm-content[aria-label="${name}"]`);
  return content && EditorView.findFromDOM(content);
}

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

function fieldNamed(name: string): Field {
  const found = [...place().querySelectorAll<Field>("input, select, textarea")].find(
    (field) => (field.ariaLabel ?? ownText(field.labels![0]!)) === name,
  );
  if (!found) throw new Error(`There is no field “${name}”.`);
  return found;
}

/** Without the choices of a list in it. */
function ownText({ childNodes }: HTMLElement): string {
  return [...childNodes].map((node) => (node instanceof Text ? node.data : "")).join("");
}

/** Types into fields, chooses in lists and sets boxes, by their accessible names. */
export async function fill(values: Record<string, string | boolean>) {
  for (const [name, value] of Object.entries(values)) await act(async () => enter(name, value));
}

function enter(name: string, value: string | boolean) {
  const text = plainText(name);
  if (text)
    return text.dispatch({ changes: { from: 0, to: text.state.doc.length, insert: `${value}` } });
  const field = fieldNamed(name);
  if (typeof value === "boolean") return field.click();
  // Past React, which keeps its own record of what a field holds.
  const prototype = Object.getPrototypeOf(field) as Field;
  Object.getOwnPropertyDescriptor(prototype, "value")!.set!.call(field, value);
  const type = field instanceof HTMLSelectElement ? "change" : "input";
  field.dispatchEvent(new Event(type, { bubbles: true }));
}
