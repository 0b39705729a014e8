// What the three kinds of items have in common, and where they differ.

import { BookUser, CalendarDays, ListTodo, type LucideIcon } from "lucide-react";
import type { OrganizerItem, OrganizerKind } from "../../../core/model/organizer";
import { strangersLine, strangersText } from "../../../core/model/text/strangers-text";

type KindWords = { one: string; icon: LucideIcon };

export const organizerKinds: Record<OrganizerKind, KindWords> = {
  contacts: { one: "contact", icon: BookUser },
  calendar: { one: "event", icon: CalendarDays },
  tasks: { one: "task", icon: ListTodo },
};

/** The fields of a new item. It gets its id when it is saved. */
export const organizerItemDefaults: Record<OrganizerKind, OrganizerItem> = {
  contacts: { id: "", name: "", email: "", phone: "", notes: "" },
  calendar: {
    id: "",
    title: "",
    description: "",
    start_time: "",
    end_time: "",
    all_day: false,
    color: "#3b82f6",
  },
  tasks: {
    id: "",
    title: "",
    description: "",
    status: "pending",
    priority: "medium",
    due_date: "",
  },
};

/** As a form shows it. What is no text, such as null, is empty. */
export function textIn(item: OrganizerItem, field: string): string {
  return strangersText(item[field]);
}

/** As a list shows it. Strangers send invitations, too. */
export function lineIn(item: OrganizerItem, field: string): string {
  return strangersLine(item[field]);
}

export function labelOf(item: OrganizerItem): string {
  return lineIn(item, "name") || lineIn(item, "title");
}

/** "in_progress" reads "in progress". */
export function wordsOf(value: string): string {
  return value.replaceAll("_", " ");
}

/** The fields that the form has changed, with the id. Nothing, null and "" are alike. */
export function changedFields(edited: OrganizerItem, shown: OrganizerItem): Partial<OrganizerItem> {
  const changed = Object.entries(edited).filter(
    ([field, value]) => (value || "") !== (shown[field] || ""),
  );
  return { ...Object.fromEntries(changed), id: shown.id };
}
