// The text takes the mouse on the whole page: a click in the margins, on the notes or below
// the last line puts the cursor to the nearest place in the text, and a selection that is
// drawn beyond the text goes on in it.

import { NodeSelection, Selection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import type { MouseEvent as PageEvent } from "react";

type Place = NonNullable<ReturnType<EditorView["posAtCoords"]>>;

/** The toolkit itself knows no place beside its element. */
export function reachAcrossPage(view: EditorView): void {
  const placeAt = view.posAtCoords.bind(view);
  view.posAtCoords = (point) => {
    const area = view.dom.getBoundingClientRect();
    const { left, right, top, bottom } = area;
    const isBeside = point.left < left || point.left > right;
    if (!isBeside && point.top >= top && point.top <= bottom) return placeAt(point);
    const { content, lastChild } = view.state.doc;
    // Behind a table or picture that ends the text, one writes below it.
    if (point.top > bottom && (lastChild?.isAtom || lastChild?.type.spec.isolating))
      return { pos: content.size, inside: -1, affinity: -1 };
    const place = placeAt({
      left: Math.max(left + 1, Math.min(point.left, right - 1)),
      top: lineNear(view.dom, area, point.top),
    });
    return place && besideChosen(view, place);
  };
}

/** Above and below the text, that of its first and last line. */
function lineNear(text: HTMLElement, area: DOMRect, top: number): number {
  if (top < area.top) return text.firstElementChild!.getBoundingClientRect().top + 1;
  if (top > area.bottom) return text.lastElementChild!.getBoundingClientRect().bottom - 1;
  return top;
}

/** Beside a picture the cursor goes to the text next to it; the picture isn't chosen. */
function besideChosen({ state }: EditorView, place: Place): Place {
  const node = place.inside < 0 ? null : state.doc.nodeAt(place.inside);
  return node?.isAtom && NodeSelection.isSelectable(node) ? { ...place, inside: -1 } : place;
}

const buttons = { left: 0, right: 2 };

/** Hands on a press of the mouse beside the text. */
export function pressBesideText(view: EditorView, event: PageEvent): void {
  const { currentTarget: area, target, nativeEvent } = event;
  const { offsetX, offsetY, clientX, clientY } = nativeEvent;
  const isOnScrollbar =
    target === area && (offsetX >= area.clientWidth || offsetY >= area.clientHeight);
  if (isOnScrollbar || view.dom.contains(target as Node)) return;
  event.preventDefault(); // or the browser would select words of the window
  if (event.button === buttons.left)
    view.dom.dispatchEvent(new MouseEvent("mousedown", nativeEvent));
  if (event.button !== buttons.right) return;
  const { doc, selection, tr } = view.state;
  const { pos } = view.posAtCoords({ left: clientX, top: clientY }) ?? selection.$head;
  const isSelected = !selection.empty && pos >= selection.from && pos <= selection.to;
  if (!isSelected) view.dispatch(tr.setSelection(Selection.near(doc.resolve(pos))));
  view.focus();
}

/** The menu is for the text, also when it was asked for beside it, and for the picture there. */
export function askForMenu(view: EditorView, event: PageEvent): void {
  const target = event.target as Element;
  if (event.defaultPrevented) return;
  if (!view.dom.contains(target)) {
    event.preventDefault();
    view.dom.dispatchEvent(new MouseEvent("contextmenu", event.nativeEvent));
  } else if (target.matches(".document-picture")) {
    const { doc, tr } = view.state;
    view.dispatch(tr.setSelection(NodeSelection.create(doc, view.posAtDOM(target, 0))));
    view.focus();
  }
}
