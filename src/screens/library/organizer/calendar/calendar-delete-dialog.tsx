// Deletes an appointment, a series or whatever is past. Which items these are is told first, and
// exactly these are deleted then.

import { useState } from "react";
import { calendarTime } from "../../../../core/model/calendar-time";
import type {
  CalendarDeleteOptions,
  CalendarDeletePreview,
  OrganizerItem,
} from "../../../../core/model/organizer";
import { strangersLine } from "../../../../core/model/text/strangers-text";
import { DialogForm } from "../../../editors/dialogs/dialog-form";
import { useDialogWork } from "../../../editors/dialogs/dialog-work";
import { CheckField } from "../../../editors/dialogs/form-fields";
import { LazyList } from "../../../editors/lazy-list";
import { zezavavRequest } from "../../../zezavav-request";
import { lineIn } from "../organizer-items";
import { shortDate } from "./calendar-days";

type Scope = CalendarDeleteOptions["scope"];

const seriesChoices: [Scope, string][] = [
  ["one", "Only this occurrence"],
  ["series", "The entire series, including future occurrences"],
  ["pastSeries", "Only past occurrences of this series"],
];
const singleChoice: [Scope, string][] = [["one", "This appointment"]];

type CalendarDeleteDialogProps = {
  /** None for a cleanup. */
  event: OrganizerItem | undefined;
  onClose: () => void;
  onDone: () => Promise<void>;
};

export function CalendarDeleteDialog({ event, onClose, onDone }: CalendarDeleteDialogProps) {
  const work = useDialogWork();
  const [scope, setScope] = useState<Scope>(event ? "one" : "cleanup");
  const [appointments, setAppointments] = useState(true);
  const [tasks, setTasks] = useState(false);
  const [preview, setPreview] = useState<CalendarDeletePreview>();
  const count = preview ? preview.appointments + preview.tasks : 0;
  const isIncomplete = preview ? count === 0 : !event && !appointments && !tasks;

  async function submit() {
    if (isIncomplete) return;
    await work.run(async () => {
      try {
        if (preview) await zezavavRequest("calendarDeleteConfirm", { token: preview.token });
        else setPreview(await zezavavRequest("calendarDeletePreview", { options: options() }));
      } catch (failure) {
        setPreview(undefined);
        throw failure;
      }
      if (preview) await onDone();
    });
  }

  function options(): CalendarDeleteOptions {
    if (!event || scope === "cleanup") return { scope: "cleanup", appointments, tasks };
    return { scope, id: event.id };
  }

  return (
    <DialogForm
      title={event ? "Delete appointment" : "Clean up past items"}
      work={work}
      onSubmit={() => void submit()}
      onClose={onClose}
      staysWhileBusy
      actions={
        <>
          <button type="button" disabled={work.isBusy} onClick={onClose}>
            Cancel
          </button>
          {preview && (
            <button type="button" disabled={work.isBusy} onClick={() => setPreview(undefined)}>
              Change selection
            </button>
          )}
          <button
            type="submit"
            className="primary"
            data-once
            disabled={work.isBusy || isIncomplete}
          >
            {preview ? `Delete ${count} ${count === 1 ? "item" : "items"}` : "Preview deletion"}
          </button>
        </>
      }
    >
      {event && <AppointmentName event={event} />}
      {!preview && event && (
        <fieldset className="field-checks">
          <legend>Delete from your Tamwick calendar</legend>
          {(event.series_id ? seriesChoices : singleChoice).map(([value, caption]) => (
            <label key={value}>
              <input
                type="radio"
                name="scope"
                checked={scope === value}
                onChange={() => setScope(value)}
              />
              {caption}
            </label>
          ))}
        </fieldset>
      )}
      {!preview && !event && (
        <fieldset className="field-checks">
          <legend>Include in cleanup</legend>
          <CheckField caption="Past appointments" value={appointments} onChange={setAppointments} />
          <CheckField
            caption="Past-due tasks, including unfinished tasks"
            value={tasks}
            onChange={setTasks}
          />
        </fieldset>
      )}
      {preview && (
        <p role="status">
          {preview.appointments} appointments and {preview.tasks} tasks selected for deletion.
        </p>
      )}
      {preview && scope !== "one" && <DeletedItems {...preview} />}
      {(scope === "cleanup" || scope === "pastSeries") && (
        <p className="field-hint">
          Uses the start of today in your local time. Includes appointments that ended by then and
          selected tasks due before today.
        </p>
      )}
    </DialogForm>
  );
}

function AppointmentName({ event }: { event: OrganizerItem }) {
  const start = calendarTime(event.start_time, event.all_day);
  return (
    <p>
      <strong>{lineIn(event, "title")}</strong>
      {!Number.isNaN(start) && <> · {shortDate(start)}</>}
    </p>
  );
}

const usualHeight = 28; // px

function DeletedItems({ items = [] }: Partial<CalendarDeletePreview>) {
  if (items.length === 0) return null;
  return (
    <div className="deleted-items" role="list" aria-label="To be deleted" tabIndex={0}>
      <LazyList items={items} usualHeight={usualHeight}>
        {({ id, title, time }) => (
          <p key={id} role="listitem">
            <strong>{strangersLine(title)}</strong>
            {Number.isFinite(time) && <> · {shortDate(time)}</>}
          </p>
        )}
      </LazyList>
    </div>
  );
}
