// A cover, over the picture that stands for a title without one.

import type { LucideIcon } from "lucide-react";
import { useState } from "react";
import { loadableAddress } from "../../../core/bridge/page/loadable-address";

type ArtworkProps = {
  address: string | undefined;
  icon: LucideIcon;
  /** Nothing where the title stands beside it. */
  description?: string;
};

export function Artwork({ address, icon: Icon, description = "" }: ArtworkProps) {
  // Another one may load again.
  const [missing, setMissing] = useState<string>();
  return (
    <span className="artwork">
      <Icon aria-hidden="true" />
      {address && address !== missing && (
        <img
          src={loadableAddress(address)}
          alt={description}
          loading="lazy"
          decoding="async"
          onError={() => setMissing(address)}
        />
      )}
    </span>
  );
}
