// The frame of an editor's commands: a row of tabs, and below it the groups of the
// shown one, always of one height. A click in it leaves the keyboard and the selection
// where they are; only lists and fields take it.

import { Fragment, useEffect, useId, useRef, type ComponentProps, type ReactNode } from "react";
import { scrollSideways } from "../../look/scroll-sideways";
import { keepKeyboardOutsideFields } from "../keep-keyboard";
import "./ribbon.css";

type RibbonTabsProps<Tab extends string> = {
  label: string;
  tabs: readonly Tab[];
  shown: Tab;
  onChoose: (tab: Tab) => void;
};

export function RibbonTabs<Tab extends string>({
  label,
  tabs,
  shown,
  onChoose,
}: RibbonTabsProps<Tab>) {
  const { row, leaveRibbon } = useWayBack();
  const choose = (tab: Tab) => {
    // The control that has the keyboard goes away with its tab.
    if (document.activeElement?.closest(".ribbon")) leaveRibbon();
    onChoose(tab);
  };
  return (
    <nav
      ref={row}
      className="ribbon-tabs"
      aria-label={label}
      onPointerDown={keepKeyboardOutsideFields}
    >
      {tabs.map((tab) => (
        <button
          key={tab}
          type="button"
          className={tab === shown ? "selected" : undefined}
          aria-current={tab === shown ? "true" : undefined}
          onClick={() => choose(tab)}
        >
          {tab}
        </button>
      ))}
    </nav>
  );
}

/** Gives the row of tabs, and the way from the ribbon back to where the keyboard was. */
function useWayBack() {
  const row = useRef<HTMLElement>(null);
  const content = useRef<Element>(null);

  useEffect(() => {
    const editor = row.current!.parentElement!;
    let latest: EventTarget | null = null; // to which the keyboard came
    const enter = ({ target, relatedTarget: from }: FocusEvent) => {
      latest = target;
      const isContent = from instanceof Element && editor.contains(from) && !isInRibbon(from);
      if (isInRibbon(target) && isContent) content.current = from;
    };
    editor.addEventListener("focusin", enter);
    // A command that has nothing more to do would lose the keyboard to nowhere. Some browsers
    // take it away at once, others leave it there.
    const disabling = new MutationObserver(() => {
      const { activeElement: active } = document;
      const hasKeyboard = active === latest || active === document.body;
      if (hasKeyboard && latest instanceof Element && latest.matches(".ribbon :disabled"))
        goTo(content.current);
    });
    disabling.observe(editor, { subtree: true, attributeFilter: ["disabled"] });
    return () => {
      editor.removeEventListener("focusin", enter);
      disabling.disconnect();
    };
  }, []);

  return { row, leaveRibbon: () => goTo(content.current) };
}

function goTo(place: Element | null) {
  if (place instanceof HTMLElement) place.focus({ preventScroll: true });
}

function isInRibbon(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest(".ribbon-tabs, .ribbon") !== null;
}

export function Ribbon({ className = "", ...rest }: ComponentProps<"div">) {
  return (
    <div
      {...rest}
      className={`ribbon scrolling-row ${className}`.trim()}
      onPointerDown={keepKeyboardOutsideFields}
      onWheel={scrollSideways}
    />
  );
}

type RibbonGroupProps = {
  caption?: string;
  /**
   * "tiles" are icons above their texts; "lines" are two lines of smaller buttons, icon
   * beside text, filled column by column; "icons" are `RibbonRow`s of icons alone.
   */
  layout?: "tiles" | "lines" | "icons";
  children: ReactNode;
};

export function RibbonGroup({ caption, layout = "tiles", children }: RibbonGroupProps) {
  const id = useId();
  const controls = <div className={`ribbon-controls ${layout}`}>{children}</div>;
  if (!caption) return <div className="ribbon-group">{controls}</div>;
  return (
    <section className="ribbon-group" aria-labelledby={id}>
      <h2 id={id}>{caption}</h2>
      {controls}
    </section>
  );
}

/** One of the two rows of a group with the layout "icons". */
export function RibbonRow({ children }: { children: ReactNode }) {
  return <div className="ribbon-row">{children}</div>;
}

/** A sentence beside the commands, or the path of the file, which breaks between folders. */
export function RibbonHint({ children }: { children: string }) {
  return (
    <p className="ribbon-hint" title={children}>
      {children.split(/(?<=[\\/])/).map((part, i) => (
        <Fragment key={i}>
          {part}
          <wbr />
        </Fragment>
      ))}
    </p>
  );
}

/** A value between the commands that change it. */
export function RibbonValue({ children }: { children: ReactNode }) {
  return <output className="ribbon-value">{children}</output>;
}
