// What waits to be sent leaves as soon as the computer has a network again. Only the browser hears
// of that, and nobody has to ask for it again and again.

import { zezavavRequest } from "../../zezavav-request";

export function tellNetworkIsBack(): () => void {
  const tell = () => {
    zezavavRequest("networkIsBack").catch(() => {}); // then it leaves with the next sync
  };
  window.addEventListener("online", tell);
  return () => window.removeEventListener("online", tell);
}
