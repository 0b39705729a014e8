import { documentLayout, type DocumentLayout } from "../../../documents/model/layout";
import { documentColumns } from "../../../documents/model/columns";
import { findPaper } from "../../../core/model/paper";

/** How wide the text of one column is, in twips (1/1440 inch). Tables are fitted to it. */
export function odtAvailableWidth(given?: DocumentLayout): number {
  const layout = documentLayout(given);
  const { count, gap } = documentColumns(layout);
  const paper = findPaper(layout.paper)!;
  const width = layout.landscape ? paper.heightTwips : paper.widthTwips;
  const margins = Math.round((layout.left + layout.right) * 1440);
  return Math.floor((width - margins - Math.round(gap * 1440) * (count - 1)) / count);
}
