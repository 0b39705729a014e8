// The text takes the mouse on the whole page: a click in the margins, on the notes or below
// the last line puts the cursor to the nearest place in the text, and a selection that is
// drawn beyond the text goes on in it.

import type { Node as ModelNode, ResolvedPos } from "@tiptap/pm/model";
import { NodeSelection, Selection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import type { MouseEvent as PageEvent } from "react";

type Point = Parameters<EditorView["posAtCoords"]>[0];
type Place = NonNullable<ReturnType<EditorView["posAtCoords"]>>;

/** The toolkit itself knows no place beside its element. */
export function reachAcrossPage(view: EditorView): void {
  const browserPlace = view.posAtCoords.bind(view);
  const placeAt = (point: Point) => nearestLine(view, point, browserPlace);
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

/**
 * Between two paragraphs the browser would go to the beginning of the second, wherever the mouse
 * is. The place is in the line above or below, whichever is nearer.
 */
function nearestLine(
  view: EditorView,
  point: Point,
  placeAt: (point: Point) => Place | null,
): Place | null {
  const place = placeAt(point);
  if (!place || isOnChosen(view, place)) return place;
  const away = ({ top, bottom }: DOMRect) => Math.max(top - point.top, point.top - bottom);
  const [nearest] = paragraphsAt(view, place).sort((one, other) => away(one) - away(other));
  if (!nearest || away(nearest) <= 0) return place;
  const top = nearest.top > point.top ? nearest.top + 1 : nearest.bottom - 1;
  return placeAt({ left: point.left, top });
}

/** The paragraph there, or those before and behind a place that is in none, of the same cell. */
function paragraphsAt(view: EditorView, { pos }: Place): DOMRect[] {
  const $pos = view.state.doc.resolve(pos);
  return [-1, 1].flatMap((direction) => {
    const { $head } = Selection.near($pos, direction);
    const isNear = $head.parent.isTextblock && cellAround($head) === cellAround($pos);
    const element = isNear && view.nodeDOM($head.before());
    return element instanceof Element ? [element.getBoundingClientRect()] : [];
  });
}

function cellAround($pos: ResolvedPos): ModelNode | undefined {
  for (let { depth } = $pos; depth > 0; depth -= 1)
    if ($pos.node(depth).type.spec.isolating) return $pos.node(depth);
  return undefined;
}

/** Above and below the text, that of its first and last line. */
function lineNear(text: HTMLElement, area: DOMRect, top: number): number {
  if (top < area.top) return text.firstElementChild!.getBoundingClientRect().top + 1;
  if (top > area.bottom) return text.lastElementChild!.getBoundingClientRect().bottom - 1;
  return top;
}

/** Beside a picture the cursor goes to the text next to it; the picture isn't chosen. */
function besideChosen(view: EditorView, place: Place): Place {
  return isOnChosen(view, place) ? { ...place, inside: -1 } : place;
}

/** A click there chooses a picture or the like. */
function isOnChosen({ state }: EditorView, { inside }: Place): boolean {
  const node = inside < 0 ? null : state.doc.nodeAt(inside);
  return !!node?.isAtom && NodeSelection.isSelectable(node);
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
