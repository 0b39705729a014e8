// The server's files below those of this computer, folder by folder. Nothing is asked of the
// server before the user wants to see it.

import { CornerLeftUp, Download, File, Folder, RefreshCw, Server } from "lucide-react";
import { useRef, useState } from "react";
import type { ContentFolder, ContentRow } from "../../../core/model/content";
import { strangersLine } from "../../../core/model/text/strangers-text";
import { SearchForm } from "../../look/search-form";
import { useToldFailure, type Report } from "../../look/window-notice";
import { zezavavRequest } from "../../zezavav-request";
import { useKeptPlace } from "../files/keep-place";
import { kilobytes } from "../../size-text";
import "./server-files.css";
import { useContent, type ContentQuestion } from "./use-content";

const largestDownload = 20 * 1024 * 1024; // bytes

type ServerFilesProps = {
  connectionGeneration: number;
  report: Report;
};

export function ServerFiles({ connectionGeneration, report }: ServerFilesProps) {
  const [source, setSource] = useState<ContentQuestion["source"]>("local");
  /** From the top to the folder that shows. */
  const [trail, setTrail] = useState<readonly ContentFolder[]>([]);
  const [words, setWords] = useState("");
  const [q, setSearch] = useState("");
  const folder = trail.at(-1)?.id ?? "";
  const list = useContent({ kind: "files", source, folder, q, connectionGeneration });
  const { rows, folders, more, isBusy, failure } = list;
  const panel = useRef<HTMLElement>(null);
  const { beginAnew, onFocus } = useKeptPlace(panel, !isBusy, ".entry-main");
  useToldFailure(failure, report);

  function goTo(trail: readonly ContentFolder[]) {
    beginAnew();
    setTrail(trail);
  }

  function openFolder(folder: ContentFolder) {
    goTo([...trail, folder]);
    setWords("");
    setSearch("");
  }

  function download({ key }: ContentRow) {
    void list.act(async () => {
      const copy = await zezavavRequest("contentDownload", { key });
      if (copy) report(`Saved a local copy: ${copy.path}`, "news");
    }, report);
  }

  return (
    <section
      className={`server-files ${source}`}
      aria-label="Server files"
      ref={panel}
      onFocus={onFocus}
    >
      <header>
        <h3>
          <Server size={18} aria-hidden="true" />
          Server files
        </h3>
        {source === "local" && (
          <button type="button" className="primary" onClick={() => setSource("server")}>
            Browse your server files
          </button>
        )}
        {source === "server" && (
          <SearchForm
            label="Search this server folder"
            placeholder="Search this folder"
            maxLength={160}
            value={words}
            isBusy={isBusy}
            onChange={setWords}
            onSearch={() => setSearch(words)}
          />
        )}
        <button type="button" disabled={isBusy} onClick={() => void list.refresh()}>
          <RefreshCw size={18} aria-hidden="true" />
          Refresh
        </button>
      </header>
      {source === "server" && (
        <nav aria-label="Server folder path">
          <button
            type="button"
            className="quiet"
            disabled={isBusy || trail.length === 0}
            onClick={() => goTo(trail.slice(0, -1))}
          >
            <CornerLeftUp size={18} aria-hidden="true" />
            Up
          </button>
          <button type="button" className="quiet" onClick={() => goTo([])}>
            Files
          </button>
          {trail.map((folder, depth) => (
            <button
              key={folder.id}
              type="button"
              className="quiet"
              onClick={() => goTo(trail.slice(0, depth + 1))}
            >
              {strangersLine(folder.name)}
            </button>
          ))}
        </nav>
      )}
      <ul>
        {folders.map((folder) => (
          <li key={folder.id}>
            <button
              type="button"
              className="quiet entry-main"
              data-once
              disabled={isBusy}
              onClick={() => openFolder(folder)}
            >
              <Folder size={18} className="entry-icon folder" aria-hidden="true" />
              <span>{strangersLine(folder.name)}</span>
            </button>
          </li>
        ))}
        {rows.map((row) => (
          <li key={row.key}>
            <File size={18} className="entry-icon" aria-hidden="true" />
            <span title={strangersLine(row.name)}>{strangersLine(row.name)}</span>
            <small>{kilobytes(row.size)}</small>
            <button
              type="button"
              className="entry-main"
              disabled={isBusy || row.size > largestDownload}
              aria-label={`Download copy of ${row.name}`}
              onClick={() => download(row)}
            >
              <Download size={18} aria-hidden="true" />
              Download copy
            </button>
          </li>
        ))}
      </ul>
      <p role="status">
        {isBusy
          ? "Loading… Your documents remain available."
          : !failure && rows.length + folders.length === 0 && "No matching files."}
      </p>
      {more && (
        <button type="button" disabled={isBusy} onClick={() => void list.loadMore()}>
          Load more
        </button>
      )}
    </section>
  );
}
