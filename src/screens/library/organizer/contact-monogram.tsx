import { useState } from "react";
import { loadableAddress } from "../../../core/bridge/page/loadable-address";
import type { OrganizerItem } from "../../../core/model/organizer";
import { lineIn } from "./organizer-items";

/** A contact's initials, and over them the picture, once it is there. */
export function ContactMonogram({ contact }: { contact: OrganizerItem }) {
  const avatar = lineIn(contact, "avatar");
  // A newer one may load again.
  const [missing, setMissing] = useState("");
  return (
    <span className="contact-monogram">
      <span aria-hidden="true">{initials(lineIn(contact, "name"))}</span>
      {avatar && avatar !== missing && (
        <img
          src={loadableAddress(avatar)}
          alt=""
          loading="lazy"
          onError={() => setMissing(avatar)}
        />
      )}
    </span>
  );
}

function initials(name: string): string {
  const words = name.split(/\s+/).filter(Boolean);
  const letters = words.slice(0, 2).map((word) => [...word][0]);
  return letters.join("").toUpperCase() || "?";
}
