// A command of the ribbon. Its label is what screen readers say and what the pointer
// shows; `text` is the shorter one to read.

import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import { ribbonIconFor } from "./ribbon-icons";

type RibbonButtonProps = {
  label: string;
  text?: string;
  /** In place of the icon of the label's topic. */
  icon?: LucideIcon;
  /** Given only by a button that is on or off. */
  active?: boolean;
  disabled?: boolean;
  /** Among "lines": takes both of them, like a tile. */
  tall?: boolean;
  onClick: () => void;
};

export function RibbonButton({
  label,
  text = label,
  icon: Icon = ribbonIconFor(label),
  active,
  disabled,
  tall,
  onClick,
}: RibbonButtonProps) {
  const classes = ["ribbon-button", active && "pressed", tall && "tall"];
  return (
    <button
      type="button"
      className={classes.filter(Boolean).join(" ")}
      title={label}
      aria-label={label}
      aria-pressed={active}
      disabled={disabled}
      onClick={onClick}
    >
      <Icon size={18} aria-hidden="true" />
      <span className="text">{inTwoLines(text)}</span>
    </button>
  );
}

/** Below an icon there is room for two lines. They break where both stay short. */
function inTwoLines(text: string): ReactNode {
  const spaces = [...text.matchAll(/ /g)].map(({ index }) => index);
  const width = (space: number) => Math.max(space, text.length - space - 1);
  const [middle] = spaces.sort((a, b) => width(a) - width(b));
  if (middle === undefined) return text;
  return (
    <>
      <span>{text.slice(0, middle)}</span> <span>{text.slice(middle + 1)}</span>
    </>
  );
}
