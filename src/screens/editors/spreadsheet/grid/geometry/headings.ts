// The column letters and row numbers, which cover the edges of the grid.

import { totalSize, type Lines } from "./lines";

/** In pixels. */
export const headings = { height: 30, width: 44 };

/** What the grid scrolls through: all rows below the letters. */
export const sheetHeight = (rows: Lines) => headings.height + totalSize(rows);
