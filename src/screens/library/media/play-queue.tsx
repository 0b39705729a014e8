import { Clapperboard, ListX, Music } from "lucide-react";
import { memo } from "react";
import type { MediaKind, QueueRow } from "../../../core/model/media";
import { strangersLine } from "../../../core/model/text/strangers-text";
import { IconButton } from "../../look/icon-button";
import { Artwork } from "./artwork";

type PlayQueueProps = {
  kind: MediaKind;
  queue: readonly QueueRow[];
  selected: string | null;
  isPlaying: boolean;
  onSelect: (id: string) => void;
  onClear: () => void;
};

export function PlayQueue({ kind, queue, selected, isPlaying, ...on }: PlayQueueProps) {
  return (
    <section className="play-queue" aria-label="Play queue">
      <header>
        <h3>Play queue</h3>
        <IconButton
          label={`Clear ${kind} play queue`}
          icon={ListX}
          disabled={queue.length === 0}
          onClick={on.onClear}
        />
      </header>
      {queue.length === 0 && <p>Open files to start your queue.</p>}
      <ol>
        {queue.map((row, index) => (
          <Title
            key={row.id}
            kind={kind}
            row={row}
            position={index + 1}
            state={row.id !== selected ? "" : isPlaying ? "Now playing" : "Selected"}
            onSelect={on.onSelect}
          />
        ))}
      </ol>
    </section>
  );
}

type TitleProps = {
  kind: MediaKind;
  row: QueueRow;
  position: number;
  /** Empty for all but the selected one. */
  state: string;
  onSelect: (id: string) => void;
};

/** Of up to a thousand, only those that change are drawn again. */
const Title = memo(
  function Title({ kind, row, position, state, onSelect }: TitleProps) {
    const details = [kind === "music" ? row.artist : row.show, state].filter(Boolean);
    return (
      <li>
        <button
          type="button"
          className="quiet"
          title={strangersLine(row.name)}
          aria-current={state !== ""}
          onClick={() => onSelect(row.id)}
        >
          <span className="position">{position}</span>
          <Artwork address={row.artwork} icon={kind === "music" ? Music : Clapperboard} />
          <span className="title">
            <strong>{strangersLine(row.name)}</strong>
            {details.length > 0 && <small>{details.join(" · ")}</small>}
          </span>
          {!!row.duration && <span className="duration">{durationText(row.duration)}</span>}
        </button>
      </li>
    );
  },
  (before, now) =>
    before.row === now.row && before.state === now.state && before.position === now.position,
);

function durationText(seconds: number): string {
  return `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, "0")}`;
}
