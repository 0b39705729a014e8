// The dialog in which a contact, an appointment or a task is written, or only read.

import { useEffect, useState } from "react";
import { calendarTime } from "../../../core/model/calendar-time";
import type { FormInWork, OrganizerItem, OrganizerKind } from "../../../core/model/organizer";
import { sameValue } from "../../../core/model/same-value";
import { DialogForm } from "../../editors/dialogs/dialog-form";
import { useDialogWork, type Refusal } from "../../editors/dialogs/dialog-work";
import {
  CheckField,
  ChoiceField,
  TextField,
  type Choices,
} from "../../editors/dialogs/form-fields";
import { CloseButton } from "../../editors/dialogs/modal";
import { dayTitle } from "./calendar/calendar-days";
import { ContactMonogram } from "./contact-monogram";
import { EarlierAccount } from "./earlier-account";
import { forgetForm, formInWork, keepForm, keyboardPlace, resumeTyping } from "./form-in-work";
import { shownTime, storedTime } from "./local-time";
import { labelOf, lineIn, organizerKinds, textIn, wordsOf } from "./organizer-items";
import { TimeField } from "./time-field";

const longestEmail = 254;
const longestLine = 200;
const longestNotes = 5_000;
const longestReading = 20_000; // a field of a million words would hold up the window

type TimeName = keyof FormInWork["times"];

type OrganizerItemFormProps = {
  kind: OrganizerKind;
  value: OrganizerItem;
  /** The key of the current one; empty until it is known. */
  account: string;
  onClose: () => void;
  /**
   * Gets the item with all its fields, and the account under which it was begun. A refusal, given or
   * thrown, leaves the form open.
   */
  onSave: (item: OrganizerItem, account: string) => Refusal | Promise<Refusal>;
};

export function OrganizerItemForm(props: OrganizerItemFormProps) {
  const { kind, value, account, onClose, onSave } = props;
  const work = useDialogWork();
  const [given] = useState(() => shownTimes(value));
  const [kept] = useState(() => formInWork(kind));
  const [form, setForm] = useState(
    kept ?? { kind, shown: value, item: value, times: {}, place: 0, account },
  );
  const { item } = form;
  const times = { ...given, ...form.times };
  const isDay = !!item.all_day;
  const readOnly = !!value.readOnly;
  const action = readOnly ? "View" : value.id ? "Edit" : "New";

  useEffect(() => {
    if (kept) resumeTyping(kept.place);
  }, [kept]);

  function change(changes: Pick<FormInWork, "item"> | Pick<FormInWork, "times">) {
    const changed = { ...form, ...changes, place: keyboardPlace() };
    setForm(changed);
    keepForm(changed);
  }

  function close() {
    forgetForm(kind);
    onClose();
  }

  async function save() {
    if (!readOnly && (await work.run(() => onSave(editedItem(), form.account)))) close();
  }

  /** Times that nobody touched keep their texts: the fields show less than these may say. */
  function editedItem(): OrganizerItem {
    const edited = { ...item };
    for (const name of Object.keys(times) as TimeName[])
      if (times[name] !== given[name] || (name !== "due_date" && isDay !== !!value.all_day))
        edited[name] = storedTime(times[name]!, name !== "due_date" && isDay);
    if (kind === "tasks") edited.due_date ||= null;
    return edited;
  }

  const field = (name: string) => ({
    value: textIn(item, name),
    readOnly,
    onChange: (text: string) => change({ item: { ...item, [name]: text } }),
  });
  const line = (name: string, maxLength = longestLine) => ({
    ...field(name),
    value: lineIn(item, name),
    maxLength,
  });
  const notes = (name: string) => ({
    ...field(name),
    // Strangers write the descriptions of invitations. What can be edited has to be whole.
    value: readOnly ? beginningOf(textIn(item, name)) : textIn(item, name),
    lines: 5,
    maxLength: longestNotes,
  });
  const time = (name: TimeName) => ({
    value: times[name] ?? "",
    readOnly,
    onChange: (text: string) => change({ times: { ...form.times, [name]: text } }),
  });
  const choice = (name: string, usual: string[]) => ({
    value: textIn(item, name),
    choices: choicesFor(textIn(value, name), usual),
    disabled: readOnly,
    onChange: (chosen: string) => change({ item: { ...item, [name]: chosen } }),
  });

  return (
    <DialogForm
      title={`${action} ${organizerKinds[kind].one}`}
      work={work}
      staysWhileBusy
      onSubmit={() => void save()}
      onClose={close}
      isUnsaved={!sameValue([item, times], [value, given])}
      actions={
        <>
          <CloseButton disabled={work.isBusy} />
          {!readOnly && (
            <button type="submit" className="primary" disabled={work.isBusy}>
              Save
            </button>
          )}
        </>
      }
    >
      <EarlierAccount begun={form.account} current={account} />
      {kind === "contacts" && (
        <>
          {value.id && (
            <div className="contact-heading">
              <ContactMonogram contact={value} />
              <strong>{labelOf(value)}</strong>
            </div>
          )}
          <TextField caption="Name" isCode {...line("name")} required />
          <TextField caption="Email" isCode {...line("email", longestEmail)} />
          <TextField caption="Phone" isCode {...line("phone")} />
          <TextField caption="Notes" {...notes("notes")} />
        </>
      )}
      {kind === "calendar" && (
        <>
          <TextField caption="Title" {...line("title")} required />
          <div className="field-grid">
            <TimeField caption="Start" {...time("start_time")} isDay={isDay} required />
            <TimeField caption="End" {...time("end_time")} isDay={isDay} required />
          </div>
          {isDay && <LastDay {...times} />}
          <TextField caption="Description" {...notes("description")} />
          <CheckField
            caption="All-day event"
            value={isDay}
            disabled={readOnly}
            onChange={(all_day) => change({ item: { ...item, all_day } })}
          />
        </>
      )}
      {kind === "tasks" && (
        <>
          <TextField caption="Title" {...line("title")} required />
          <TextField caption="Description" {...notes("description")} />
          <TimeField caption="Due date" {...time("due_date")} />
          <div className="field-grid">
            <ChoiceField
              caption="Status"
              {...choice("status", ["pending", "in_progress", "completed"])}
            />
            <ChoiceField caption="Priority" {...choice("priority", ["low", "medium", "high"])} />
          </div>
        </>
      )}
    </DialogForm>
  );
}

function beginningOf(text: string): string {
  return text.length > longestReading ? `${text.slice(0, longestReading)}…` : text;
}

function shownTimes({ start_time, end_time, due_date, all_day }: OrganizerItem) {
  const times: FormInWork["times"] = {};
  if (start_time !== undefined) times.start_time = shownTime(start_time, !!all_day);
  if (end_time !== undefined) times.end_time = shownTime(end_time, !!all_day);
  if (due_date !== undefined) times.due_date = shownTime(due_date);
  return times;
}

/** Servers know more than the usual words. Theirs stays as it is until another one is chosen. */
function choicesFor(given: string, usual: string[]): Choices<string> {
  const values = usual.includes(given) ? usual : [given, ...usual];
  return values.map((value) => [value, wordsOf(value)]);
}

/** An event that takes several days ends when its last day is over: as the next one begins. */
function LastDay({ start_time = "", end_time = "" }: FormInWork["times"]) {
  const [start, end] = [start_time, end_time].map((time) => calendarTime(time.slice(0, 10)));
  if (!(start! < end!)) return null;
  const last = new Date(end!);
  last.setDate(last.getDate() - 1);
  return (
    <p className="field-hint">
      The last day of this event is {dayTitle(last)}. It ends as {dayTitle(new Date(end!))} begins.
    </p>
  );
}
