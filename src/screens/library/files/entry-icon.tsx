import {
  File,
  FileText,
  Film,
  Folder,
  Image,
  Music,
  NotepadText,
  Sheet,
  type LucideIcon,
} from "lucide-react";
import type { WorkspaceEntry } from "../../../core/model/workspace-files";

type Kind = { kind: string; icon: LucideIcon; extensions: string };

const kinds: Kind[] = [
  { kind: "document", icon: FileText, extensions: "docx doc docm dotx odt rtf pdf" },
  { kind: "spreadsheet", icon: Sheet, extensions: "xlsx xls xlsm xltx ods csv tsv" },
  { kind: "text", icon: NotepadText, extensions: "txt md" },
  { kind: "picture", icon: Image, extensions: "jpg jpeg png gif webp heic svg" },
  { kind: "music", icon: Music, extensions: "mp3 m4a aac ogg opus wav flac" },
  { kind: "video", icon: Film, extensions: "mp4 m4v webm ogv mov mkv" },
];

const byExtension = new Map(
  kinds.flatMap((kind) => kind.extensions.split(" ").map((extension) => [extension, kind])),
);

export function EntryIcon({ name, directory }: Pick<WorkspaceEntry, "name" | "directory">) {
  const extension = name.slice(name.lastIndexOf(".") + 1).toLowerCase();
  const found = directory ? { kind: "folder", icon: Folder } : byExtension.get(extension);
  const { kind, icon: Icon } = found ?? { kind: "other", icon: File };
  return <Icon className={`entry-icon ${kind}`} size={18} aria-hidden="true" />;
}
