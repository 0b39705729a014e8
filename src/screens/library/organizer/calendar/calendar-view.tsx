// Appointments as a day, a week, a month or an agenda, with a list of what one day holds.

import { ChevronLeft, ChevronRight, MapPin } from "lucide-react";
import {
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  type CSSProperties,
  type KeyboardEvent,
} from "react";
import { isColor } from "../../../../core/model/color";
import type { OrganizerItem } from "../../../../core/model/organizer";
import { LazyList } from "../../../editors/lazy-list";
import { IconButton } from "../../../look/icon-button";
import { useToday } from "../../../today";
import { ItemRow } from "../item-list";
import { lineIn } from "../organizer-items";
import {
  addDays,
  appointmentReader,
  appointmentsOn,
  calendarViews,
  daysShown,
  dayTitle,
  firstOfMonth,
  isSameDay,
  monthTitle,
  shortDate,
  shortWeekday,
  timesText,
  type Appointment,
  type CalendarViewName,
} from "./calendar-days";

type CalendarViewProps = {
  /** Those that the search has found. */
  rows: readonly OrganizerItem[];
  search: string;
  onEdit: (row: OrganizerItem) => void;
  onDelete: (row: OrganizerItem) => void;
};

export function CalendarView({ rows, search, onEdit, onDelete }: CalendarViewProps) {
  const today = useToday();
  const [selected, setSelected] = useState(() => new Date(today));
  const [view, setView] = useStoredView();
  // Read anew in another time zone, even if only its summer time differs.
  const { timeZone } = new Intl.DateTimeFormat().resolvedOptions();
  const read = useMemo(() => appointmentReader(), [timeZone]);
  const appointments = useMemo(() => rows.map(read), [rows, read]);
  const days = daysShown(view, selected);
  const range = `${days[0]!.getTime()} ${days.length}`;
  const placed = useMemo(() => appointmentsOn(days, appointments), [range, appointments]);

  const listed = useMemo(() => {
    if (search) return appointments;
    if (view === "Agenda") return [...new Set(placed.flat())];
    return placed[days.findIndex((day) => isSameDay(day, selected))] ?? [];
  }, [search, view, placed, appointments, selected.getTime()]);

  function step(direction: 1 | -1) {
    if (view === "Month") setSelected(firstOfMonth(selected, direction));
    else setSelected(addDays(selected, direction * days.length));
  }

  const heading = search ? "Search results" : view === "Agenda" ? view : dayTitle(selected);
  return (
    <div className="calendar-view">
      <header>
        <h2>{titleOf(view, days, selected)}</h2>
        <label>
          View{" "}
          <select
            aria-label="Calendar view"
            value={view}
            onChange={({ target }) => setView(target.value as CalendarViewName)}
          >
            {calendarViews.map((name) => (
              <option key={name}>{name}</option>
            ))}
          </select>
        </label>
        <IconButton
          label={`Previous ${view.toLowerCase()}`}
          icon={ChevronLeft}
          onClick={() => step(-1)}
        />
        <button type="button" onClick={() => setSelected(new Date(today))}>
          Today
        </button>
        <IconButton
          label={`Next ${view.toLowerCase()}`}
          icon={ChevronRight}
          onClick={() => step(1)}
        />
      </header>
      {(view === "Month" || view === "Week") && (
        <DayGrid
          days={days}
          placed={placed}
          selected={selected}
          today={new Date(today)}
          onSelect={setSelected}
        />
      )}
      <section className="day-list" aria-label={heading}>
        <h3>{heading}</h3>
        {listed.length === 0 ? (
          <p className="nothing">{search ? "No matching events." : "No events scheduled."}</p>
        ) : (
          <div className="item-list" role="list">
            <LazyList items={listed} usualHeight={usualHeight}>
              {(appointment) => (
                <ItemRow
                  key={`${appointment.row.id} ${appointment.start}`}
                  item={appointment.row}
                  canDelete={!appointment.row.readOnly}
                  onOpen={onEdit}
                  onDelete={onDelete}
                >
                  <AppointmentText
                    appointment={appointment}
                    withDate={search !== "" || view === "Agenda"}
                  />
                </ItemRow>
              )}
            </LazyList>
          </div>
        )}
      </section>
    </div>
  );
}

const usualHeight = 61; // px

function titleOf(view: CalendarViewName, days: Date[], selected: Date): string {
  if (view === "Month") return monthTitle(selected);
  if (view === "Day") return dayTitle(selected);
  return `${shortDate(days[0]!)} – ${shortDate(days.at(-1)!)}`;
}

type DayGridProps = {
  days: Date[];
  placed: Appointment[][];
  selected: Date;
  today: Date;
  onSelect: (day: Date) => void;
};

const arrowSteps: Record<string, number> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -7,
  ArrowDown: 7,
};

/** One step of the Tab key; the arrow keys go from day to day, also into the next month. */
function DayGrid({ days, placed, selected, today, onSelect }: DayGridProps) {
  const grid = useRef<HTMLDivElement>(null);
  const isMoving = useRef(false);

  useLayoutEffect(() => {
    if (isMoving.current) grid.current!.querySelector<HTMLElement>('[tabindex="0"]')!.focus();
    isMoving.current = false;
  });

  function move(event: KeyboardEvent) {
    const days = arrowSteps[event.key];
    if (!days || event.altKey || event.ctrlKey || event.metaKey) return;
    event.preventDefault();
    isMoving.current = true;
    onSelect(addDays(selected, days));
  }

  return (
    <div className="day-grid" ref={grid} onKeyDown={move}>
      {days.slice(0, 7).map((day) => (
        <span key={day.getDay()} className="weekday" aria-hidden="true">
          {shortWeekday(day)}
        </span>
      ))}
      {days.map((day, at) => {
        const appointments = placed[at]!;
        const isSelected = isSameDay(day, selected);
        const isAdjacent = day.getMonth() !== selected.getMonth();
        return (
          <div key={day.getTime()} className={isAdjacent ? "day adjacent" : "day"}>
            <button
              type="button"
              tabIndex={isSelected ? 0 : -1}
              aria-label={`${dayTitle(day)}, ${appointments.length} events`}
              aria-pressed={isSelected}
              aria-current={isSameDay(day, today) ? "date" : undefined}
              onClick={() => onSelect(day)}
            >
              <span>{day.getDate()}</span>
            </button>
            <div aria-hidden="true">
              {appointments.slice(0, 2).map(({ row, start }) => (
                <p key={`${row.id} ${start}`} className="event" style={colorOf(row)}>
                  {lineIn(row, "title")}
                </p>
              ))}
              {appointments.length > 2 && <p>+{appointments.length - 2} more</p>}
            </div>
          </div>
        );
      })}
    </div>
  );
}

type AppointmentTextProps = { appointment: Appointment; withDate: boolean };

function AppointmentText({ appointment, withDate }: AppointmentTextProps) {
  const { row } = appointment;
  const location = lineIn(row, "location");
  return (
    <span className="item-text event" style={colorOf(row)}>
      <small>{timesText(appointment, withDate)}</small>
      <strong>{lineIn(row, "title")}</strong>
      {location && (
        <small>
          <MapPin size={14} aria-hidden="true" /> {location}
        </small>
      )}
    </span>
  );
}

function colorOf({ color }: OrganizerItem): CSSProperties | undefined {
  return isColor(color) ? ({ "--event": color } as CSSProperties) : undefined;
}

const storedView = "tamwick-calendar-view";

function useStoredView() {
  const [view, setView] = useState(readView);
  function choose(view: CalendarViewName) {
    setView(view);
    try {
      localStorage.setItem(storedView, view);
    } catch {
      // Next time it is a month again.
    }
  }
  return [view, choose] as const;
}

function readView(): CalendarViewName {
  try {
    const stored = localStorage.getItem(storedView);
    return calendarViews.find((view) => view === stored) ?? "Month";
  } catch {
    return "Month";
  }
}
