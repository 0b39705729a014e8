// The film's own window: the film, and the way through its queue.

import { SkipBack, SkipForward } from "lucide-react";
import { useCallback, useEffect, useRef, useState, type RefObject } from "react";
import type { QueueRow, VideoWindowState } from "../../core/model/media";
import { failureMessage } from "../failure-message";
import { mediaControls } from "../library/media/media-controls";
import { followState, showFilm } from "./film";
import "./video-window.css";

export function VideoWindow() {
  const [state, setState] = useState<VideoWindowState>();
  const [message, setMessage] = useState("");
  const [isOnTop, setIsOnTop] = useState(false);
  /** Raised when the film is to be tried with a new element. */
  const [attempt, setAttempt] = useState(0);
  const hasFailed = useRef(false);
  const latest = useRef<VideoWindowState>(undefined);
  const element = useRef<HTMLVideoElement>(null);
  const film = state?.rows.find(({ id }) => id === state.id);

  const run = useCallback(async (work: () => Promise<unknown>) => {
    try {
      await work();
    } catch (failure) {
      setMessage(failureMessage(failure));
    }
  }, []);

  useEffect(() => {
    function take(state: VideoWindowState) {
      if (state.id !== latest.current?.id || hasFailed.current) {
        setMessage("");
        setAttempt((count) => count + 1);
        hasFailed.current = false;
      }
      latest.current = state;
      setState(state);
    }
    const stop = window.tamwickVideo.onState(take);
    void run(async () => {
      const first = await window.tamwickVideo.request("state");
      if (!latest.current) take(first);
    });
    return stop;
  }, [run]);

  // After the element of a new film has taken the place of the old one.
  useEffect(() => {
    if (state && element.current && element.current.readyState > 0)
      followState(element.current, state, setMessage);
  }, [state]);

  function go(direction: 1 | -1, ended = false) {
    void run(() => window.tamwickVideo.request("step", { direction, ended }));
  }

  function pin(enabled: boolean) {
    void run(async () => {
      await window.tamwickVideo.request("pin", { enabled });
      setIsOnTop(enabled);
    });
  }

  return (
    // So the space bar pauses the film, and doesn't press once more what was clicked.
    <main className="video-window" onClick={({ detail }) => detail > 0 && element.current?.focus()}>
      <header>
        <h1>{film?.name ?? "Tamwick Video"}</h1>
        <label>
          <input type="checkbox" checked={isOnTop} onChange={({ target }) => pin(target.checked)} />
          Stay on top
        </label>
      </header>
      <div className="stage">
        {film && (
          <Film
            key={attempt}
            film={film}
            element={element}
            latest={() => latest.current!}
            say={setMessage}
            onFailure={(message) => {
              hasFailed.current = true;
              setMessage(message);
            }}
            onEnd={() => go(1, true)}
          />
        )}
      </div>
      {message && (
        <p className="field-error" role="alert">
          {message}
        </p>
      )}
      <footer>
        <span>Tamwick Zezavav</span>
        <button type="button" onClick={() => go(-1)}>
          <SkipBack size={18} aria-hidden="true" />
          Previous video
        </button>
        <button type="button" onClick={() => go(1)}>
          <SkipForward size={18} aria-hidden="true" />
          Next video
        </button>
      </footer>
    </main>
  );
}

type FilmProps = {
  film: QueueRow;
  element: RefObject<HTMLVideoElement | null>;
  latest: () => VideoWindowState;
  say: (message: string) => void;
  onFailure: (message: string) => void;
  onEnd: () => void;
};

/** Made anew for each film. */
function Film({ film, element, ...options }: FilmProps) {
  useEffect(() => {
    if (document.activeElement === document.body) element.current!.focus({ focusVisible: false });
    return showFilm(element.current!, film, options);
  }, [film.id, film.url]);
  return <video {...mediaControls} ref={element} playsInline aria-label={film.name} />;
}
