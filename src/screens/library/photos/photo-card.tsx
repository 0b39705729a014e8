// One photo of the grid. Its picture is fetched when the tile comes near the visible area.

import { Image, ImageOff } from "lucide-react";
import { memo, useEffect, useRef, useState } from "react";
import { loadableAddress } from "../../../core/bridge/page/loadable-address";
import type { ContentRow } from "../../../core/model/content";
import { strangersLine } from "../../../core/model/text/strangers-text";
import { photoSize } from "../../size-text";
import { wishForThumbnail } from "./thumbnail-requests";

const near = "160px";
const mostLosses = 3; // one after the other

type PhotoCardProps = {
  row: ContentRow;
  /** Changes when the user asks for the list again, and with it for pictures that failed. */
  attempt: number;
  onOpen: (key: string) => void;
};

export const PhotoCard = memo(function PhotoCard({ row, attempt, onOpen }: PhotoCardProps) {
  const { key, size } = row;
  const name = strangersLine(row.name);
  const tile = useRef<HTMLLIElement>(null);
  const [isNear, setNear] = useState(false);
  const [address, setAddress] = useState("");
  const [hasFailed, setFailed] = useState(false);
  const losses = useRef(0);

  useEffect(() => {
    const observer = new IntersectionObserver(([seen]) => setNear(seen!.isIntersecting), {
      rootMargin: near,
      scrollMargin: near, // the grid scrolls within the window
    });
    observer.observe(tile.current!);
    return () => observer.disconnect();
  }, []);

  useEffect(() => {
    losses.current = 0;
    setFailed(false);
  }, [attempt]);

  useEffect(() => {
    if (!isNear || address || hasFailed) return undefined;
    const onFailure = () => setFailed(true);
    return wishForThumbnail({ key, onPicture: setAddress, onFailure });
  }, [key, isNear, address, hasFailed]);

  /** The main process keeps only the latest pictures: this one is drawn anew. */
  function replaceLost() {
    losses.current += 1;
    setAddress("");
    if (losses.current === mostLosses) setFailed(true);
  }

  return (
    <li className="card photo-card" ref={tile}>
      <button
        type="button"
        className="photo-open"
        aria-label={`Open ${name}`}
        title={name}
        data-opens
        onClick={() => onOpen(key)}
      />
      <span className="photo-picture">
        {address ? (
          <img
            src={loadableAddress(address)}
            alt=""
            loading="lazy"
            decoding="async"
            onLoad={() => (losses.current = 0)}
            onError={replaceLost}
          />
        ) : (
          <>
            {hasFailed ? <ImageOff aria-hidden="true" /> : <Image aria-hidden="true" />}
            {hasFailed ? "Preview unavailable" : "Loading preview…"}
          </>
        )}
      </span>
      <strong>{name}</strong>
      <small>{photoSize(size)}</small>
    </li>
  );
});
