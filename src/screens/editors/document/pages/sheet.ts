// Where pages begin and end on the paper of the editor, which is one long sheet.

export type Sheet = {
  height: number; // of one page; all lengths in pixels, without zoom
  top: number; // margins
  bottom: number;
};

/**
 * How tall each page break is so that what follows it begins on the next page. `breaks` has
 * where they stand and how tall they are now; the height of each one moves all that follow.
 */
export function breakHeights(
  breaks: readonly { top: number; height: number }[],
  sheet: Sheet,
): number[] {
  let moved = 0;
  return breaks.map(({ top, height }) => {
    const reached = sheet.height - ((top + moved) % sheet.height) + sheet.top;
    moved += reached - height;
    return reached;
  });
}

/** `end` is where the last text ends. */
export function pageCount(end: number, { height, bottom }: Sheet): number {
  return Math.max(1, Math.ceil((end + bottom - 0.5) / height));
}

/** Where the number of a page stands. */
export function numberTop(page: number, { height, bottom }: Sheet): number {
  return height * page - Math.max(18, bottom / 2);
}
