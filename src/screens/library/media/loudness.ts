// How loud songs are, and films. Each title has an element of its own, a film also in its own
// window, and none may be louder than the user has set the one before.

type Loudness = Pick<HTMLMediaElement, "volume" | "muted">;

/** Makes an element as loud as the last one of its kind, and the next one as loud as this. */
export function keepLoudness(element: HTMLMediaElement): void {
  const place = `tamwick-loudness-${element.localName}`;
  const kept = localStorage.getItem(place);
  if (kept) Object.assign(element, JSON.parse(kept) as Loudness);
  element.addEventListener("volumechange", () => {
    const { volume, muted }: Loudness = element;
    localStorage.setItem(place, JSON.stringify({ volume, muted }));
  });
}
