// The forms that somebody is writing in, one of each kind. Their panel goes whenever the
// connection changes: the words wait here for the next one. The main process keeps them, too, should
// the application end.

import { useEffect, useEffectEvent, useState } from "react";
import type { FormInWork, OrganizerKind } from "../../../core/model/organizer";
import { whenNoDialog } from "../../editors/dialogs/open-dialogs";
import { TypingPause } from "../../typing-pause";
import { zezavavRequest } from "../../zezavav-request";
import { organizerKinds } from "./organizer-items";

const inWork = new Map<OrganizerKind, FormInWork>();
const pause = new TypingPause(() => void tellAll());
/** What the main process was told last. Never fails. */
let lastTold: Promise<unknown> = Promise.resolve();

export function formInWork(kind: OrganizerKind): FormInWork | undefined {
  return inWork.get(kind);
}

export function keepForm(form: FormInWork): void {
  inWork.set(form.kind, form);
  pause.typed();
}

/** It was saved or given up. */
export function forgetForm(kind: OrganizerKind): void {
  const form = inWork.get(kind);
  inWork.delete(kind);
  if (form) void tell(form, null);
}

async function tellAll(): Promise<void> {
  pause.end();
  for (const form of inWork.values()) void tell(form, form);
  await lastTold;
}

function tell({ kind, account }: FormInWork, form: FormInWork | null): Promise<unknown> {
  const keep = () => zezavavRequest("organizerKeepForm", { kind, account, form });
  // Where that fails, the words are still in the form, and closing the window asks about them.
  lastTold = lastTold.then(keep).catch(() => {});
  return lastTold;
}

/** The form that was being written when its dialog or the application went. */
async function keptForm(kind: OrganizerKind): Promise<FormInWork | undefined> {
  await lastTold;
  const ask = zezavavRequest("organizerKeptForm", { kind });
  const kept = await ask.catch(() => null); // what can't be read holds nobody up
  if (kept && !inWork.has(kind)) inWork.set(kind, kept);
  return inWork.get(kind);
}

/**
 * Opens the form that the application ended with. False until that is known: another form
 * would take its place.
 */
export function useKeptForm(kind: OrganizerKind, open: (form: FormInWork) => void): boolean {
  const [isKnown, setKnown] = useState(() => inWork.has(kind));
  const take = useEffectEvent((form: FormInWork | undefined) => {
    if (form) open(form);
    setKnown(true);
  });
  useEffect(() => {
    if (isKnown) return undefined;
    let isShown = true;
    const ask = async () => {
      if (!isShown) return;
      const form = await keptForm(kind);
      if (isShown) take(form);
    };
    // In that of the connection, the user may just say that an earlier pairing was his.
    whenNoDialog(() => void ask());
    return () => void (isShown = false);
  }, [kind, isKnown]);
  return isKnown;
}

type Field = HTMLInputElement | HTMLTextAreaElement | null;

/** Before the window closes: only the user can say what becomes of the words. */
export async function assertNoForm(): Promise<void> {
  await tellAll();
  const [kind] = inWork.keys();
  if (!kind) return;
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
