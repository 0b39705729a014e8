// The Photos section: a grid of photos, from the server or from the Photos folder.

import { HardDrive, ImagePlus, Images, RefreshCw, Search, Server } from "lucide-react";
import { useCallback, useEffect, useRef, useState, type FormEvent } from "react";
import type { ContentRow } from "../../../core/model/content";
import { IconButton } from "../../look/icon-button";
import type { Report } from "../../look/window-notice";
import { zezavavRequest } from "../../zezavav-request";
import { useKeptPlace } from "../files/keep-place";
import { PhotoCard } from "./photo-card";
import "./photo-library.css";
import { PhotoViewer } from "./photo-viewer";
import { useContent, type ContentQuestion } from "./use-content";

type PhotoLibraryProps = {
  serverAvailable: boolean;
  connectionGeneration: number;
  report: Report;
};

type Source = ContentQuestion["source"];

const sources = [
  { source: "server", label: "Server library", icon: Server },
  { source: "local", label: "On this computer", icon: HardDrive },
] as const;

export function PhotoLibrary({ serverAvailable, connectionGeneration, report }: PhotoLibraryProps) {
  // Only the first render reads `serverAvailable`. If it changes later, the chosen source stays as
  // it is.
  const [source, setSource] = useState<Source>(serverAvailable ? "server" : "local");
  // What stands in the field. It becomes the search `q` only on submit, so typing alone asks for
  // no new list.
  const [words, setWords] = useState("");
  const [q, setSearch] = useState("");
  /** The photo that is looked at, in the list as it was then: a newer one may be on its way. */
  const [open, setOpen] = useState<{ rows: ContentRow[]; initialKey: string }>();
  const list = useContent({ kind: "photos", source, folder: "", q, connectionGeneration });
  const { rows, more, isBusy, failure } = list;
  const panel = useRef<HTMLElement>(null);
  // The selector matches the button that covers each PhotoCard. The second argument is false while
  // the list is loading or the viewer is open.
  const { beginAnew, onFocus } = useKeptPlace(panel, !isBusy && !open, ".photo-open");
  // Keeps its identity until `rows` changes. Typing in the search field therefore does not redraw
  // the memoized cards.
  const openPhoto = useCallback((initialKey: string) => setOpen({ rows, initialKey }), [rows]);
  // Another source, search or connection makes the opened rows foreign to the list, so the viewer
  // closes. A refresh or a further page changes none of these three and leaves it open.
  useEffect(() => setOpen(undefined), [source, q, connectionGeneration]);

  // A click on the source that is already pressed returns early, or it would wipe the search.
  // React applies the state changes of one click together, so useContent never sees the new source
  // with the old search.
  function choose(next: Source) {
    if (next === source) return;
    clearSearch();
    setSource(next);
  }

  // Both must go: with `words` alone the list would stay filtered, with `q` alone the field would
  // still show the old text.
  function clearSearch() {
    setWords("");
    setSearch("");
  }

  // Without preventDefault the browser would submit the form and reload the page. The words are
  // trimmed for the search only, so " pier " looks for "pier" while the field keeps its spaces.
  function search(event: FormEvent) {
    event.preventDefault();
    setSearch(words.trim());
  }

  // beginAnew is called first, while the old rows are still on the screen.
  function refresh() {
    beginAnew();
    void list.refresh();
  }

  // The request is passed as a function, so it is list.act that starts it, and `report` goes along
  // for messages.
  function importPhotos() {
    void list.act(() => zezavavRequest("photosImport"), report);
  }

  // Rows stay drawn during loading and after a failure. The empty panel needs all three
  // conditions: a list that is still loading or has failed says nothing about whether there are
  // photos.
  return (
    <section className="photo-library" aria-label="Photos" ref={panel} onFocus={onFocus}>
      <header>
        <div className="photo-sources" role="group" aria-label="Photo source">
          {sources.map(({ source: each, label, icon: Icon }) => (
            <button
              key={each}
              type="button"
              className="quiet"
              aria-pressed={each === source}
              onClick={() => choose(each)}
            >
              <Icon size={18} aria-hidden="true" />
              {label}
            </button>
          ))}
        </div>
        {source === "server" && (
          <form role="search" onSubmit={search}>
            <input
              type="search"
              aria-label="Search server photos"
              placeholder="Search photos"
              maxLength={160}
              value={words}
              onChange={({ target }) => {
                setWords(target.value);
                // An emptied field ends the search at once, without a submit. Any other change
                // waits for Enter or the button.
                if (!target.value) setSearch("");
              }}
            />
            <IconButton type="submit" label="Search photos" icon={Search} />
          </form>
        )}
        <span role="status">{isBusy && "Loading photos…"}</span>
        {source === "local" && (
          <button type="button" className="primary" disabled={isBusy} onClick={importPhotos}>
            <ImagePlus size={18} aria-hidden="true" />
            Import photos
          </button>
        )}
        <IconButton label="Refresh photos" icon={RefreshCw} disabled={isBusy} onClick={refresh} />
      </header>
      {failure && (
        <p className="field-error" role="alert">
          {failure}
        </p>
      )}
      <ul>
        {rows.map((row) => (
          <PhotoCard key={row.key} row={row} onOpen={openPhoto} />
        ))}
      </ul>
      {!isBusy && !failure && rows.length === 0 && (
        <NoPhotos source={source} isSearch={q !== ""} onClear={clearSearch} />
      )}
      {more && (
        <button type="button" disabled={isBusy} onClick={() => void list.loadMore()}>
          Load more
        </button>
      )}
      {open && <PhotoViewer {...open} onClose={() => setOpen(undefined)} report={report} />}
    </section>
  );
}

type NoPhotosProps = { source: Source; isSearch: boolean; onClear: () => void };

function NoPhotos({ source, isSearch, onClear }: NoPhotosProps) {
  // The local source is tested first, so `isSearch` matters for the server alone: "server" with a
  // search gives "search", without one "server". `emptyTexts` may stand further down, as it is
  // read only when this component renders.
  const [title, line] = emptyTexts[source === "local" ? "local" : isSearch ? "search" : "server"];
  return (
    <div className="quiet-panel">
      <Images aria-hidden="true" />
      <h2>{title}</h2>
      <p>{line}</p>
      {source === "server" && isSearch && (
        <button type="button" onClick={onClear}>
          Clear search
        </button>
      )}
    </div>
  );
}

/**
 * With `as const` each entry is a pair of fixed length, so taking it apart yields two strings that
 * TypeScript knows to be there.
 */
const emptyTexts = {
  local: ["No photos on this computer", "Import JPEG or PNG images to browse them offline."],
  search: ["No matching photos", "Try another name or clear your search."],
  server: ["No server photos yet", "Photos added to your server will appear here."],
} as const;
