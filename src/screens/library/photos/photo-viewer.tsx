// One photo at a time, over a list of them: to be stepped through, turned and zoomed. Only the
// view changes; a saved copy is the original.

import {
  ChevronLeft,
  ChevronRight,
  Maximize,
  Pause,
  Play,
  RotateCw,
  ZoomIn,
  ZoomOut,
} from "lucide-react";
import { useEffect, useState } from "react";
import type { ContentRow } from "../../../core/model/content";
import { strangersLine } from "../../../core/model/text/strangers-text";
import { Modal } from "../../editors/dialogs/modal";
import { attempt } from "../../attempt";
import { IconButton } from "../../look/icon-button";
import type { Report } from "../../look/window-notice";
import { zezavavRequest } from "../../zezavav-request";
import { PhotoStage } from "./photo-stage";
import "./photo-viewer.css";
import { useOpenPhoto } from "./use-open-photo";

const slideTime = 5_000; // ms, once the photo is in sight
const leastZoom = 0.5;
const largestZoom = 4;
/**
 * A quarter is exact in binary, so repeated steps meet both limits exactly: two steps down from 1
 * give 0.5, twelve steps up give 4.
 */
const zoomStep = 0.25;

type PhotoViewerProps = {
  /** Never empty. */
  rows: ContentRow[];
  initialKey: string;
  onClose: () => void;
  report: Report;
};

export function PhotoViewer({ rows, initialKey, onClose, report }: PhotoViewerProps) {
  // Computed on the first render only; a later `initialKey` has no effect. A key that is not in
  // the list gives −1, which becomes the first photo.
  const [index, setIndex] = useState(() =>
    Math.max(
      0,
      rows.findIndex(({ key }) => key === initialKey),
    ),
  );
  const [isPlaying, setPlaying] = useState(false);
  // Falls back to the first photo if the list has become shorter than the index. This relies on
  // there being at least one row.
  const row = rows[index] ?? rows[0]!;
  const canStep = rows.length > 1;
  const { photo, problem, isShown, onShown, onLost } = useOpenPhoto(row.key);
  // The key tells which photo the rotation and zoom belong to.
  const [view, setView] = useState({ rotation: 0, zoom: 1, key: row.key });
  // Another photo starts upright and at zoom 1 in the very render that shows it. Resetting in an
  // effect would first draw it with the values of the photo before.
  const { rotation, zoom } = view.key === row.key ? view : { rotation: 0, zoom: 1 };
  const [saving, setSaving] = useState("");
  // `saving` holds the id of the photo being saved, so the button is blocked for that photo only,
  // and another one can be saved meanwhile.
  const isSaving = saving !== "" && saving === photo?.id;

  // Builds on the values in force, not on the stored ones, which may belong to another photo. What
  // `changes` leaves out stays as it is.
  const change = (changes: { rotation?: number; zoom?: number }) =>
    setView({ rotation, zoom, ...changes, key: row.key });
  // Adding the length keeps the remainder from going negative: of three photos, one step back from
  // the first is (0 − 1 + 3) % 3 = 2, the last. The updater form lets quick steps add up.
  const step = (by: number) => setIndex((at) => (at + by + rows.length) % rows.length);

  // Stepping by hand ends the slideshow, or it would soon move on from the photo that the user has
  // just picked.
  function stepByHand(by: number) {
    setPlaying(false);
    step(by);
  }

  function press(event: KeyboardEvent) {
    // Undefined for all other keys, which are left alone, as are arrows with a modifier, since the
    // system may use those itself. With a single photo a step leads back to the same one.
    const by = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    if (!by || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    event.preventDefault();
    stepByHand(by);
  }

  // A photo that cannot be shown never starts the timer, so the slideshow would hang there while
  // its button still said "Pause".
  useEffect(() => {
    if (problem) setPlaying(false);
  }, [problem]);

  // One timer for each photo, started only once it is shown, so slow loading does not shorten its
  // time. The key among the dependencies starts the next one; turning and zooming are not among
  // them and leave the timer running.
  useEffect(() => {
    if (!isPlaying || !isShown || !canStep) return undefined;
    const timer = setTimeout(() => step(1), slideTime);
    return () => clearTimeout(timer);
  }, [isPlaying, isShown, canStep, row.key]);

  async function save() {
    // The button is disabled without a photo, so there is one here. Its id is taken before the
    // wait, because the user may have stepped on by the time the copy is written.
    const { id } = photo!;
    setSaving(id);
    const copy = await attempt(report, () => zezavavRequest("photoSave", { id }));
    if (copy) report(`Photo saved: ${copy.path}`, "news");
    // Clears the mark only if it is still this photo's. If A is still being saved when the user
    // saves B, the end of A must not unblock the button for B.
    setSaving((other) => (other === id ? "" : other));
  }

  // Turning goes round: 270 + 90 gives 0 again. The viewer reacts to keys through the Modal, which
  // gets `press`.
  return (
    <Modal title={strangersLine(row.name)} onClose={onClose} onKey={press}>
      <div className="photo-viewer">
        <div className="photo-controls" role="group" aria-label="Photo controls">
          <IconButton
            label="Previous photo"
            icon={ChevronLeft}
            disabled={!canStep}
            onClick={() => stepByHand(-1)}
          />
          <span aria-live="polite">
            {index + 1} of {rows.length}
          </span>
          <IconButton
            label="Next photo"
            icon={ChevronRight}
            disabled={!canStep}
            onClick={() => stepByHand(1)}
          />
          <button
            type="button"
            className="quiet"
            disabled={!canStep || problem !== ""}
            onClick={() => setPlaying(!isPlaying)}
          >
            {isPlaying ? (
              <Pause size={18} aria-hidden="true" />
            ) : (
              <Play size={18} aria-hidden="true" />
            )}
            {isPlaying ? "Pause slideshow" : "Start slideshow"}
          </button>
          <IconButton
            label="Rotate photo clockwise"
            icon={RotateCw}
            disabled={!photo}
            onClick={() => change({ rotation: (rotation + 90) % 360 })}
          />
          <IconButton
            label="Zoom out"
            icon={ZoomOut}
            disabled={!photo || zoom <= leastZoom}
            onClick={() => change({ zoom: Math.max(leastZoom, zoom - zoomStep) })}
          />
          <IconButton
            label="Zoom in"
            icon={ZoomIn}
            disabled={!photo || zoom >= largestZoom}
            onClick={() => change({ zoom: Math.min(largestZoom, zoom + zoomStep) })}
          />
          <button
            type="button"
            className="quiet"
            disabled={!photo}
            onClick={() => change({ rotation: 0, zoom: 1 })}
          >
            <Maximize size={18} aria-hidden="true" />
            Fit
          </button>
        </div>
        <PhotoStage {...{ photo, problem, rotation, zoom, onShown, onLost }} />
        <footer>
          {photo && (
            <strong>
              {photo.width} × {photo.height}
            </strong>
          )}
          <span>Zoom and rotation affect this view. Original files stay unchanged.</span>
          <button type="button" disabled={!photo || isSaving} onClick={() => void save()}>
            Save original copy
          </button>
          <button type="button" className="primary" onClick={onClose}>
            Close
          </button>
        </footer>
      </div>
    </Modal>
  );
}
