// The music or films of the user's server, to be looked through, played and put into
// playlists there.

import {
  ChevronLeft,
  Clapperboard,
  ListPlus,
  ListVideo,
  Music,
  Play,
  Plus,
  RefreshCw,
  Server,
} from "lucide-react";
import { useEffect, useRef, useState } from "react";
import type { MediaKind, MediaRow, PlaylistEntry, QueueRow } from "../../../core/model/media";
import { failureMessage } from "../../failure-message";
import { isInSight } from "../../look/is-in-sight";
import { SearchForm } from "../../look/search-form";
import { zezavavRequest } from "../../zezavav-request";
import { useKeptPlace } from "../files/keep-place";
import { Artwork } from "./artwork";
import { useServerCatalog } from "./server-catalog";
import "./server-media-browser.css";
import {
  membership,
  MembershipDialog,
  NewPlaylistDialog,
  type ChosenItem,
} from "./server-playlists";

type ServerMediaBrowserProps = {
  kind: MediaKind;
  /** Begins to play what was chosen. */
  onQueue: (queue: QueueRow[]) => void;
  report: (message: string) => void;
};

const videoLibraries = {
  "": "All videos",
  movie: "Movies",
  series: "TV shows",
  home: "Home videos",
};

export function ServerMediaBrowser(props: ServerMediaBrowserProps) {
  const { kind, onQueue, report } = props;
  const [category, setCategory] = useState("");
  const [words, setWords] = useState("");
  const [q, setSearch] = useState("");
  const [show, setShow] = useState<{ id: string; name: string }>();
  const [playlists, setPlaylists] = useState<PlaylistEntry[]>([]);
  const [playlist, setPlaylist] = useState("");
  const [isWorking, setIsWorking] = useState(false);
  const [problem, setProblem] = useState("");
  const [dialog, setDialog] = useState<"new playlist" | ChosenItem>();
  const catalog = useServerCatalog({ kind, category, q, show: show?.id ?? "" });
  const isBusy = catalog.isLoading || isWorking;
  const failure = problem || catalog.failure;
  const isInShow = catalog.show !== "";
  const panel = useRef<HTMLElement>(null);
  const { beginAnew, onFocus } = useKeptPlace(panel, !isBusy && !dialog, ".entry-play");

  useEffect(() => {
    // Without them, all else is there.
    zezavavRequest("serverMediaPlaylists", { kind }).then(setPlaylists, () => {});
  }, [kind]);

  async function work(task: () => Promise<unknown>) {
    setIsWorking(true);
    setProblem("");
    try {
      await task();
    } catch (error) {
      setProblem(failureMessage(error));
    }
    setIsWorking(false);
  }

  /** Songs and episodes go on with those after them. */
  function play(row: MediaRow) {
    const { rows } = catalog;
    const chosen = kind === "music" || isInShow ? rows.slice(rows.indexOf(row)) : [row];
    const ids = chosen.map(({ id }) => id);
    void work(async () => onQueue(await zezavavRequest("serverMediaQueue", { kind, ids })));
  }

  function playPlaylist() {
    const chosen = { kind, id: playlist };
    void work(async () => onQueue(await zezavavRequest("serverMediaPlaylistQueue", chosen)));
  }

  function addToPlaylist(item: Omit<ChosenItem, "playlists">) {
    void work(async () => {
      const playlists = await membership(item);
      // In another section, a dialog would take the keyboard from what somebody writes there.
      if (isInSight(panel.current)) setDialog({ ...item, playlists });
    });
  }

  function browse(change: () => void) {
    setProblem("");
    beginAnew();
    change();
  }

  return (
    <section className="server-media" aria-label="Server library" ref={panel} onFocus={onFocus}>
      <header>
        <h3>
          <Server size={18} aria-hidden="true" />
          {show?.name ?? "Server library"}
        </h3>
        <button type="button" disabled={isBusy} onClick={() => browse(catalog.refresh)}>
          <RefreshCw size={18} aria-hidden="true" />
          Refresh
        </button>
      </header>
      <div className="server-media-tools zezavav-form">
        {show && (
          <button type="button" onClick={() => browse(() => setShow(undefined))}>
            <ChevronLeft size={18} aria-hidden="true" />
            All shows
          </button>
        )}
        {kind === "video" && (
          <label>
            Library
            <select
              value={category}
              onChange={({ target }) =>
                browse(() => {
                  setShow(undefined);
                  setCategory(target.value);
                })
              }
            >
              {Object.entries(videoLibraries).map(([value, label]) => (
                <option key={value} value={value}>
                  {label}
                </option>
              ))}
            </select>
          </label>
        )}
        <SearchForm
          label={kind === "music" ? "Search server music" : "Search server videos"}
          placeholder={kind === "music" ? "Search music" : "Search videos"}
          value={words}
          isBusy={isBusy}
          onChange={setWords}
          onSearch={() => browse(() => setSearch(words.trim()))}
        />
        <button type="button" disabled={isBusy} onClick={() => setDialog("new playlist")}>
          <Plus size={18} aria-hidden="true" />
          New server playlist
        </button>
        {playlists.length > 0 && (
          <label>
            Server playlist
            <select value={playlist} onChange={({ target }) => setPlaylist(target.value)}>
              <option value="">Choose a playlist</option>
              {playlists.map(({ id, name }) => (
                <option key={id} value={id}>
                  {name}
                </option>
              ))}
            </select>
          </label>
        )}
        {playlist && (
          <button type="button" disabled={isBusy} onClick={playPlaylist}>
            <Play size={18} aria-hidden="true" />
            Play playlist
          </button>
        )}
      </div>
      {failure && (
        <p className="field-error" role="alert">
          {failure}
        </p>
      )}
      <ul className="server-media-rows">
        {catalog.rows.map((row) => (
          <Entry
            key={row.id}
            row={row}
            isInShow={isInShow}
            isBusy={isBusy}
            onPlay={() => play(row)}
            onOpen={() => browse(() => setShow({ id: row.showId, name: row.show || row.name }))}
            onAdd={() => addToPlaylist({ row, wholeShow: isShow(row, isInShow) })}
          />
        ))}
      </ul>
      <p role="status">
        {isBusy
          ? "Loading your server library…"
          : !failure && catalog.rows.length === 0 && "No matching items in this page."}
      </p>
      {catalog.more && (
        <button type="button" disabled={isBusy} onClick={() => void catalog.loadMore()}>
          Load more
        </button>
      )}
      {dialog === "new playlist" && (
        <NewPlaylistDialog
          kind={kind}
          onCreated={(all, id) => {
            setPlaylists(all);
            setPlaylist(id);
          }}
          onClose={() => setDialog(undefined)}
        />
      )}
      {typeof dialog === "object" && (
        <MembershipDialog item={dialog} report={report} onClose={() => setDialog(undefined)} />
      )}
    </section>
  );
}

type EntryProps = {
  row: MediaRow;
  isInShow: boolean;
  isBusy: boolean;
  onPlay: () => void;
  onOpen: () => void;
  onAdd: () => void;
};

/** The row stands for its whole series. */
const isShow = ({ kind, showId }: MediaRow, isInShow: boolean) =>
  kind === "video" && showId !== "" && !isInShow;

function Entry({ row, isInShow, isBusy, onPlay, onOpen, onAdd }: EntryProps) {
  const isWholeShow = isShow(row, isInShow);
  const title = (isWholeShow && row.show) || row.name;
  const [action, ActionIcon, onAction] = isWholeShow
    ? (["Episodes", ListVideo, onOpen] as const)
    : (["Play", Play, onPlay] as const);
  return (
    <li>
      <Artwork
        // Each episode shows a picture of its own.
        address={isInShow ? row.artwork?.replace("scope=show", "scope=item") : row.artwork}
        icon={row.kind === "music" ? Music : Clapperboard}
      />
      <span className="title">
        <strong>{title}</strong>
        <small>{details(row, isInShow)}</small>
      </span>
      <button
        type="button"
        className="quiet"
        disabled={isBusy}
        aria-label={`Add to playlist: ${title}`}
        onClick={onAdd}
      >
        <ListPlus size={18} aria-hidden="true" />
        Add to playlist
      </button>
      <button
        type="button"
        className="entry-play"
        disabled={isBusy}
        aria-label={`${action}: ${title}`}
        onClick={onAction}
      >
        <ActionIcon size={18} aria-hidden="true" />
        {action}
      </button>
    </li>
  );
}

function details({ kind, artist, album, show, season, episode }: MediaRow, isInShow: boolean) {
  if (kind === "music") return [artist, album].filter(Boolean).join(" · ");
  if (isInShow) return `Season ${season} · Episode ${episode}`;
  return show && "TV show";
}
