import type { WheelEvent } from "react";

/** Lets an ordinary mouse wheel move a row that only scrolls to the sides. */
export function scrollSideways({ currentTarget, deltaY }: WheelEvent): void {
  currentTarget.scrollBy({ left: deltaY });
}
