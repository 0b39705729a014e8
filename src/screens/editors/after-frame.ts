// What a key changes in the text is drawn first, and everything that only counts or lists
// the text follows.

/** Runs `show` right after the next frame, however often it is asked for until then. */
export function afterFrame(show: () => void): () => void {
  let isAsked = false;
  return () => {
    if (isAsked) return;
    isAsked = true;
    requestAnimationFrame(() => {
      setTimeout(() => {
        isAsked = false;
        show();
      });
    });
  };
}
