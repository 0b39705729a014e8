// The photo in its dark area, which scrolls once the photo is larger.

import { useLayoutEffect, useRef, useState } from "react";
import { loadableAddress } from "../../../core/bridge/page/loadable-address";
import type { PhotoView } from "../../../core/model/content";
import { drawnPhoto, isMeasured, type Size } from "./photo-view";

type PhotoStageProps = {
  /** Nothing while one is being opened. */
  photo: PhotoView | undefined;
  /**
   * Empty when all is well. Any other text takes the place of the photo, even if there is one.
   */
  problem: string;
  rotation: number;
  zoom: number;
  onShown: () => void;
  onLost: () => void;
};

export function PhotoStage({ photo, problem, rotation, zoom, onShown, onLost }: PhotoStageProps) {
  const place = useRef<HTMLDivElement>(null);
  const [area, setArea] = useState<Size>();
  // Computed on each render from the photo, the area and the user's changes. Until the first
  // measurement `area` is undefined, and drawnPhoto falls back to a fixed length.
  const view = photo && drawnPhoto(photo, { area, rotation, zoom });

  // A layout effect, so that the first measurement is applied before the browser paints and the
  // photo does not jump from the provisional size.
  useLayoutEffect(() => {
    const element = place.current!;
    const measure = () => {
      // With the scroll bars, or the photo would change its size as they come and go.
      const { offsetWidth: width, offsetHeight: height } = element;
      // An area no larger than the free border would make the scale zero or negative. Such a
      // measurement is skipped and the last usable one stays.
      if (isMeasured({ width, height })) setArea({ width, height });
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);

  // Gets the size of the stage, not of the image: after a quarter turn the two have their sides
  // exchanged, and it is the stage that scrolls.
  useKeptMiddle(place, view?.stage);

  return (
    <div
      className="photo-area"
      role="region"
      aria-label="Photo viewing area"
      tabIndex={0}
      ref={place}
    >
      {problem ? (
        <p role="alert">{problem}</p>
      ) : photo && view ? (
        <div className="photo-stage" style={view.stage}>
          <img
            src={loadableAddress(photo.url)}
            alt={photo.name}
            draggable={false}
            style={{ ...view.image, transform: `translate(-50%, -50%) rotate(${rotation}deg)` }}
            onLoad={onShown}
            onError={onLost}
          />
        </div>
      ) : (
        <p role="status">Opening photo…</p>
      )}
    </div>
  );
}

/** What is in the middle stays there while the user zooms. */
function useKeptMiddle(place: React.RefObject<HTMLDivElement | null>, stage: Size | undefined) {
  // The stage size of the previous run. The new size is already in the document when the effect
  // runs, so the old one has to be remembered to interpret the scroll position.
  const before = useRef<Size>(undefined);
  // Without a photo the stage counts as 0 × 0. That is remembered too, so the next photo starts
  // from its middle and not from where the last one was scrolled to.
  const { width = 0, height = 0 } = stage ?? {};
  useLayoutEffect(() => {
    const area = place.current!;
    const { clientWidth, clientHeight } = area;
    const old = before.current ?? { width: clientWidth, height: clientHeight };
    // The share of the length that lies in the middle of the visible part. With 1000 px visible of
    // 1536 and a scroll of 268 it is (268 + 500) / 1536 = 0.5; a stage that grows to 3072 is then
    // scrolled to 0.5 × 3072 − 500 = 1036. A stage that fits has nothing to scroll and counts as
    // centred.
    const middle = (scroll: number, visible: number, length: number) =>
      length > visible ? (scroll + visible / 2) / length : 1 / 2;
    const left = middle(area.scrollLeft, clientWidth, old.width);
    const top = middle(area.scrollTop, clientHeight, old.height);
    // Negative for a stage smaller than the area, which the browser turns into 0.
    area.scrollLeft = left * width - clientWidth / 2;
    area.scrollTop = top * height - clientHeight / 2;
    before.current = { width, height };
  }, [place, width, height]);
}
