import { paperSize } from "../../../../core/model/paper";
import type { FullLayout } from "../../../../documents/model/layout";
import { documentTableGridFromProportions } from "../../../../documents/tables/column-widths";

/**
 * The column widths of a table without any, in twips: together as wide as the text.
 * Nothing when there are too many columns for it.
 */
export function equalGrid(columns: number, layout: FullLayout): number[] | undefined {
  const { paper, landscape, left, right } = layout;
  const textWidth = paperSize(paper, landscape).width - left - right;
  try {
    return documentTableGridFromProportions(
      new Array(columns).fill(1),
      Math.round(textWidth * 1440),
    );
  } catch {
    return undefined;
  }
}
