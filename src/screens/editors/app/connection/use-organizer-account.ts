// What a pairing, or its end, would change in the organizer's sections: people hear of it before.

import { useEffect, useState } from "react";
import type { OrganizerKind } from "../../../../core/model/organizer";
import { zezavavRequest } from "../../../zezavav-request";

type OrganizerAccount = {
  /** They show what is kept on this computer alone, and a pairing would send it. */
  hasOwnItems: boolean;
  /** They show what an ended pairing has left, until it is removed. */
  hasEnded: boolean;
};

const kinds: OrganizerKind[] = ["contacts", "calendar", "tasks"];

export function useOrganizerAccount(connectionGeneration: number): OrganizerAccount {
  const [account, setAccount] = useState<OrganizerAccount>({ hasOwnItems: false, hasEnded: false });
  useEffect(() => {
    let isCurrent = true;
    Promise.all(kinds.map((kind) => zezavavRequest("organizerView", { kind }))).then(
      (views) => {
        if (!isCurrent) return;
        setAccount({
          hasOwnItems: views.some(({ local, items }) => local && items.length > 0),
          hasEnded: views.some(({ hasEnded }) => hasEnded),
        });
      },
      () => {}, // its sections tell why it can't be read
    );
    return () => void (isCurrent = false);
  }, [connectionGeneration]);
  return account;
}
