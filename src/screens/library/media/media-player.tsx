// The music section, and the video section: what plays, the queue around it, and the server's
// library to fill it from. It stays while other sections show, and so does the music.

import {
  Clapperboard,
  ExternalLink,
  FolderOpen,
  Library,
  ListMusic,
  Music,
  Save,
  SkipBack,
  SkipForward,
} from "lucide-react";
import {
  useCallback,
  useEffect,
  useRef,
  useState,
  useSyncExternalStore,
  type ComponentProps,
  type Ref,
  type RefObject,
} from "react";
import type { QueueRow } from "../../../core/model/media";
import { strangersLine } from "../../../core/model/text/strangers-text";
import type { HostedScreens } from "../../editors/app/work-area/hosted-screens";
import { useKeptPlace } from "../files/keep-place";
import { Artwork } from "./artwork";
import { LoadPlaylistDialog, SavePlaylistDialog } from "./local-playlists";
import { mediaControls } from "./media-controls";
import "./media-player.css";
import { PlayQueue } from "./play-queue";
import { Player } from "./player";
import { ServerMediaBrowser } from "./server-media-browser";

type MediaPlayerProps = ComponentProps<HostedScreens["MediaPlayer"]>;

const titles = { music: "Your music", video: "Your videos" };

export function MediaPlayer(props: MediaPlayerProps) {
  const { kind, connectionGeneration, shellSelection, report } = props;
  const [player] = useState(() => new Player(kind, report));
  const state = useSyncExternalStore(player.subscribe, () => player.state);
  const [isBrowsing, setIsBrowsing] = useState(false);
  const [dialog, setDialog] = useState<"save" | "load">();
  const stage = useRef<HTMLElement>(null);
  const { queue, selected, saved, isBusy } = state;
  const row = queue.find(({ id }) => id === selected);
  const panel = useRef<HTMLDivElement>(null);
  const { onFocus } = useKeptPlace(panel, !isBusy && !dialog, ".play-queue li button");

  useEffect(() => (kind === "video" ? player.followWindow() : undefined), [player, kind]);
  useEffect(() => void player.reload(), [player, connectionGeneration]);
  useEffect(() => {
    if (!shellSelection) return;
    player.playShellFile(shellSelection);
    if (shellSelection.kind === kind) giveKeyboard();
  }, [player, kind, shellSelection]);

  /** So the space bar pauses what plays, and doesn't press once more what was clicked. */
  function giveKeyboard() {
    requestAnimationFrame(() => {
      const element = stage.current?.querySelector<HTMLElement>("audio, video");
      // The server may answer when somebody writes already, here or in another section.
      const place = document.activeElement;
      const isWriting = place?.matches(":read-write") && place.checkVisibility();
      if (element?.checkVisibility() && !isWriting) element.focus({ preventScroll: true });
    });
  }

  function playQueue(rows: QueueRow[]) {
    player.playQueue(rows);
    requestAnimationFrame(() => stage.current?.scrollIntoView({ block: "center" }));
    giveKeyboard();
  }

  return (
    <div className={`media-player ${kind}`} ref={panel} onFocus={onFocus}>
      <header>
        <div>
          <p className="overline">{isBrowsing ? "SERVER LIBRARY" : "ON THIS COMPUTER"}</p>
          <h2>{titles[kind]}</h2>
          <p>Browse covers and stream from your server. Open a local file for offline playback.</p>
        </div>
        <div className="media-actions">
          <button
            type="button"
            aria-expanded={isBrowsing}
            onClick={() => setIsBrowsing(!isBrowsing)}
          >
            <Library size={18} aria-hidden="true" />
            {isBrowsing ? "Hide server library" : "Browse server library"}
          </button>
          <button
            type="button"
            disabled={isBusy || queue.length === 0 || row?.remote}
            onClick={() => setDialog("save")}
          >
            <Save size={18} aria-hidden="true" />
            Save playlist
          </button>
          <button type="button" disabled={isBusy} onClick={() => setDialog("load")}>
            <ListMusic size={18} aria-hidden="true" />
            Saved playlists
          </button>
          <button
            type="button"
            className="primary"
            disabled={isBusy}
            onClick={() => void player.openFiles()}
          >
            <FolderOpen size={18} aria-hidden="true" />
            Open {kind === "music" ? "music" : "videos"}
          </button>
        </div>
      </header>
      {isBrowsing && (
        <ServerMediaBrowser
          key={`${kind} ${connectionGeneration}`}
          kind={kind}
          onQueue={playQueue}
          report={report}
        />
      )}
      {saved.warning && (
        <p className="notice" role="status">
          {saved.warning}
        </p>
      )}
      <div className="media-work" onClick={({ detail }) => detail > 0 && giveKeyboard()}>
        <Stage player={player} row={row} ref={stage} />
        <PlayQueue
          kind={kind}
          queue={queue}
          selected={selected}
          isPlaying={state.isPlaying}
          onSelect={(id) => player.select(id, true)}
          onClear={() => void player.clear()}
        />
      </div>
      {dialog === "save" && (
        <SavePlaylistDialog player={player} onClose={() => setDialog(undefined)} />
      )}
      {dialog === "load" && (
        <LoadPlaylistDialog player={player} onClose={() => setDialog(undefined)} />
      )}
    </div>
  );
}

type StageProps = {
  player: Player;
  row: QueueRow | undefined;
  ref: Ref<HTMLElement>;
};

function Stage({ player, row, ref }: StageProps) {
  const { advance, choice, error, isInWindow, repeat } = useSyncExternalStore(
    player.subscribe,
    () => player.state,
  );
  const { kind } = player;
  const hadKeyboard = useRef(false);
  return (
    <section className="media-stage" aria-label="Player" ref={ref}>
      {kind === "music" ? (
        <>
          <Artwork address={row?.artwork} icon={Music} description="Album cover" />
          <h3>{row ? strangersLine(row.name) : "Choose a song"}</h3>
        </>
      ) : (
        (!row || isInWindow) && (
          <div className="no-video">
            <Clapperboard size={40} aria-hidden="true" />
            <p>{isInWindow ? "Video is open in a separate window" : "Choose a video"}</p>
            {isInWindow && <ShowWindowButton {...{ player, hadKeyboard }} />}
          </div>
        )
      )}
      {row && !isInWindow && <MediaElement key={choice} {...{ player, row, hadKeyboard }} />}
      {error && (
        <p className="field-error" role="alert">
          {error}
        </p>
      )}
      <div className="media-controls">
        {!isInWindow && (
          <>
            <button type="button" disabled={!player.canStep(-1)} onClick={() => player.step(-1)}>
              <SkipBack size={18} aria-hidden="true" />
              Previous
            </button>
            <button type="button" disabled={!player.canStep(1)} onClick={() => player.step(1)}>
              <SkipForward size={18} aria-hidden="true" />
              Next
            </button>
          </>
        )}
        {kind === "video" && row && !isInWindow && (
          <button type="button" data-once onClick={() => void player.popOut()}>
            <ExternalLink size={18} aria-hidden="true" />
            Open in separate window
          </button>
        )}
        <div>
          <label>
            <input
              type="checkbox"
              checked={advance}
              onChange={({ target }) => player.configure({ advance: target.checked })}
            />
            Play next
          </label>
          <label>
            <input
              type="checkbox"
              checked={repeat}
              onChange={({ target }) => player.configure({ repeat: target.checked })}
            />
            Repeat queue
          </label>
        </div>
      </div>
    </section>
  );
}

type InPlace = {
  player: Player;
  /** Whether what stood in this place had the keyboard. Then what comes next gets it. */
  hadKeyboard: RefObject<boolean>;
};

/** Stands for the film while that has a window, which a button opened that is gone by now. */
function ShowWindowButton({ player, hadKeyboard }: InPlace) {
  const keepKeyboard = useCallback(
    (button: HTMLButtonElement | null) => () => {
      hadKeyboard.current = document.activeElement === button;
    },
    [hadKeyboard],
  );
  return (
    <button type="button" autoFocus ref={keepKeyboard} onClick={() => void player.focusWindow()}>
      Show video window
    </button>
  );
}

/** Made anew for each choice. */
function MediaElement({ player, row: { id, name }, hadKeyboard }: InPlace & { row: QueueRow }) {
  const attach = useCallback(
    (element: HTMLMediaElement | null) => {
      if (!element) return undefined;
      if (hadKeyboard.current) element.focus({ preventScroll: true });
      const detach = player.attach(element, id);
      return () => {
        hadKeyboard.current = document.activeElement === element;
        detach();
      };
    },
    [player, id, hadKeyboard],
  );
  const shared = { ...mediaControls, ref: attach, "aria-label": name };
  return player.kind === "music" ? <audio {...shared} /> : <video {...shared} playsInline />;
}
