// The sections of the sidebar, in its order.

import {
  BookUser,
  CalendarDays,
  Clapperboard,
  FileText,
  Folder,
  Image,
  LayoutTemplate,
  ListTodo,
  Mail,
  Music,
  Sheet,
  type LucideIcon,
} from "lucide-react";
import type { DocumentKind } from "../../../core/model/document-model";

export type Section =
  | "documents"
  | "spreadsheets"
  | "templates"
  | "files"
  | "photos"
  | "music"
  | "video"
  | "tasks"
  | "calendar"
  | "contacts"
  | "mail";

export const sections: Record<Section, { label: string; icon: LucideIcon }> = {
  documents: { label: "Documents", icon: FileText },
  spreadsheets: { label: "Spreadsheets", icon: Sheet },
  templates: { label: "Templates", icon: LayoutTemplate },
  files: { label: "Files", icon: Folder },
  photos: { label: "Photos", icon: Image },
  music: { label: "Music", icon: Music },
  video: { label: "Video", icon: Clapperboard },
  tasks: { label: "Tasks", icon: ListTodo },
  calendar: { label: "Calendar", icon: CalendarDays },
  contacts: { label: "Contacts", icon: BookUser },
  mail: { label: "Mail", icon: Mail },
};

/** Where an open file shows. */
export function sectionOf(kind: DocumentKind): Section {
  return kind === "workbook" ? "spreadsheets" : "documents";
}
