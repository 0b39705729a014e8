// Asks for thumbnails in the order in which people look: the tiles that came into sight last are
// served first, from the top down, and one that has left again before its turn isn't asked for at
// all. So a folder can be scrolled at any speed.

import { zezavavRequest } from "../../zezavav-request";

const mostAtOnce = 4; // two are drawn at a time, and the next two are ready

type ThumbnailWish = {
  key: string;
  onPicture: (address: string) => void;
  onFailure: () => void;
};

/** The next one last. */
const waiting: ThumbnailWish[] = [];
/** Where those stand that have just come into sight together. */
let together: number | undefined;
const underWay = new Set<ThumbnailWish>();
let asked = 0;

/** Gives a way to take the wish back. After that, neither function is called. */
export function wishForThumbnail(wish: ThumbnailWish): () => void {
  if (together === undefined) {
    together = waiting.length;
    setTimeout(() => (together = undefined));
  }
  waiting.splice(together, 0, wish);
  askForNext();
  return () => {
    underWay.delete(wish);
    if (waiting.includes(wish)) waiting.splice(waiting.indexOf(wish), 1);
  };
}

function askForNext() {
  if (asked === mostAtOnce) return;
  const wish = waiting.pop();
  if (!wish) return;
  asked += 1;
  underWay.add(wish);
  const answer = (give: () => void) => {
    asked -= 1;
    if (underWay.delete(wish)) give();
    askForNext();
  };
  zezavavRequest("photoThumbnail", { key: wish.key }).then(
    ({ url }) => answer(() => wish.onPicture(url)),
    () => answer(wish.onFailure),
  );
}
