// One photo of the grid. Its picture is fetched when the tile comes near the visible area.

import { Image, ImageOff } from "lucide-react";
import { memo, useEffect, useRef, useState } from "react";
import { loadableAddress } from "../../../core/bridge/page/loadable-address";
import type { ContentRow } from "../../../core/model/content";
import { strangersLine } from "../../../core/model/text/strangers-text";
import { photoSize } from "../../size-text";
import { wishForThumbnail } from "./thumbnail-requests";

const near = "160px";

type PhotoCardProps = {
  row: ContentRow;
  onOpen: (key: string) => void;
};

/**
 * The memo only helps while `row` and `onOpen` stay the same objects, so a parent that passes a
 * new function on each render would redraw the whole grid.
 */
export const PhotoCard = memo(function PhotoCard({ row, onOpen }: PhotoCardProps) {
  const { key, size } = row;
  const name = strangersLine(row.name);
  const tile = useRef<HTMLLIElement>(null);
  const [isNear, setNear] = useState(false);
  // Once set, the address stays for as long as the tile is mounted, so scrolling away and back
  // does not fetch the picture again.
  const [address, setAddress] = useState("");
  // Set both when the thumbnail request fails and when the image itself cannot be loaded. Nothing
  // resets it, so a failed tile keeps its notice until it is mounted anew.
  const [hasFailed, setFailed] = useState(false);

  useEffect(() => {
    const observer = new IntersectionObserver(([seen]) => setNear(seen!.isIntersecting), {
      rootMargin: near,
      scrollMargin: near, // the grid scrolls within the window
    });
    observer.observe(tile.current!);
    return () => observer.disconnect();
  }, []);

  // Asks only while the tile is near and has neither a picture nor a failure. What
  // wishForThumbnail returns becomes the cleanup of this effect: React runs it when the tile moves
  // away, gets its picture, fails or is unmounted.
  useEffect(() => {
    if (!isNear || address || hasFailed) return undefined;
    const onFailure = () => setFailed(true);
    return wishForThumbnail({ key, onPicture: setAddress, onFailure });
  }, [key, isNear, address, hasFailed]);

  return (
    <li className="card photo-card" ref={tile}>
      <button
        type="button"
        className="photo-open"
        aria-label={`Open ${name}`}
        title={name}
        onClick={() => onOpen(key)}
      />
      <span className="photo-picture">
        {address && !hasFailed ? (
          <img
            src={loadableAddress(address)}
            alt=""
            loading="lazy"
            decoding="async"
            onError={() => setFailed(true)}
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
