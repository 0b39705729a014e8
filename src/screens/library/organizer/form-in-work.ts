// The form that somebody is writing in. Its panel goes whenever the connection changes, as when
// the credential store is unlocked: the words wait here for the next one.

import type { OrganizerItem, OrganizerKind } from "../../../core/model/organizer";
import { organizerKinds } from "./organizer-items";

export type FormInWork = {
  kind: OrganizerKind;
  /** The item as the form showed it at first. */
  shown: OrganizerItem;
  item: OrganizerItem;
  /** As the fields show them. */
  times: Partial<Record<TimeName, string>>;
  /** Which of its fields has the keyboard. */
  place: number;
};

export type TimeName = "start_time" | "end_time" | "due_date";

let inWork: FormInWork | undefined;

export function formInWork(kind: OrganizerKind): FormInWork | undefined {
  return inWork?.kind === kind ? inWork : undefined;
}

export function keepForm(form: FormInWork | undefined): void {
  inWork = form;
}

type Field = HTMLInputElement | HTMLTextAreaElement | null;

/** Before the window closes: only the user can say what becomes of the words. */
export async function assertNoForm(): Promise<void> {
  if (!inWork) return;
  const { kind } = inWork;
  throw new Error(
    `The ${organizerKinds[kind].one} that you are writing isn’t saved yet. Save or cancel it before closing.`,
  );
}

const fieldWithKeyboard = () => document.activeElement as Field;

export function keyboardPlace(): number {
  const field = fieldWithKeyboard();
  return [...(field?.form?.elements ?? [])].indexOf(field!);
}

/** Who types on finds the words where they were: none is selected, or replaced by the next. */
export function resumeTyping(place: number): void {
  const field = fieldWithKeyboard()?.form?.elements[place] as Field | undefined;
  field?.focus();
  if (field?.selectionStart != null) field.selectionStart = field.value.length;
}
