// Whether the organizer's sections show what an ended pairing has left. It can still be removed.

import { useEffect, useState } from "react";
import { zezavavRequest } from "../../../zezavav-request";

export function useEndedAccount(connectionGeneration: number): boolean {
  const [hasEnded, setEnded] = useState(false);
  useEffect(() => {
    let isCurrent = true;
    zezavavRequest("organizerView", { kind: "contacts" }).then(
      (view) => isCurrent && setEnded(view.hasEnded === true),
      () => {}, // its sections tell why it can't be read
    );
    return () => void (isCurrent = false);
  }, [connectionGeneration]);
  return hasEnded;
}
