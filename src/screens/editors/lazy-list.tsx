// A long list of which only the parts in sight, or near it, are drawn. The others keep
// their place by their height.

import { useEffect, useRef, useState, type ReactNode } from "react";

const partLength = 20;
const drawnAhead = "800px";

type LazyListProps<Item> = {
  items: readonly Item[];
  /** Of one item with the space around it, in px. The real ones take over when drawn. */
  usualHeight: number;
  children: (item: Item) => ReactNode;
};

export function LazyList<Item>({ items, usualHeight, children }: LazyListProps<Item>) {
  const starts = Array.from(
    { length: Math.ceil(items.length / partLength) },
    (_, i) => i * partLength,
  );
  return starts.map((start) => (
    <Part
      key={start}
      isFirst={start === 0}
      usualHeight={Math.min(partLength, items.length - start) * usualHeight}
    >
      {() => items.slice(start, start + partLength).map(children)}
    </Part>
  ));
}

type PartProps = { isFirst: boolean; usualHeight: number; children: () => ReactNode };

function Part({ isFirst, usualHeight, children }: PartProps) {
  const place = useRef<HTMLDivElement>(null);
  const [isNear, setNear] = useState(isFirst);
  const [height, setHeight] = useState<number>();

  useEffect(() => {
    const root = scrollerOf(place.current!);
    const observer = new IntersectionObserver(
      ([part]) => {
        const { height } = part!.boundingClientRect;
        if (height === 0) return; // in a tab that is hidden now
        setNear(part!.isIntersecting);
        if (!part!.isIntersecting) setHeight(height);
      },
      { root, rootMargin: drawnAhead },
    );
    observer.observe(place.current!);
    return () => observer.disconnect();
  }, []);

  return (
    <div
      ref={place}
      className="list-part"
      style={isNear ? undefined : { height: height ?? usualHeight }}
    >
      {isNear && children()}
    </div>
  );
}

function scrollerOf(element: Element): Element | null {
  const parent = element.parentElement;
  if (!parent || getComputedStyle(parent).overflowY === "auto") return parent;
  return scrollerOf(parent);
}
