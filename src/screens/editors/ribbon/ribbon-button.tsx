// A command of the ribbon. Its label is what screen readers say and what the pointer
// shows; `text` is the shorter one to read.

import type { LucideIcon } from "lucide-react";
import { ribbonIconFor } from "./ribbon-icons";

export type RibbonButtonProps = {
  label: string;
  text?: string;
  /** In place of the icon of the label's topic. */
  icon?: LucideIcon;
  /** Given only by a button that is on or off. */
  active?: boolean;
  disabled?: boolean;
  onClick: () => void;
};

export function RibbonButton({
  label,
  text = label,
  icon: Icon = ribbonIconFor(label),
  active,
  disabled,
  onClick,
}: RibbonButtonProps) {
  return (
    <button
      type="button"
      className={active ? "ribbon-button pressed" : "ribbon-button"}
      title={label}
      aria-label={label}
      aria-pressed={active}
      disabled={disabled}
      onClick={onClick}
    >
      <Icon size={18} aria-hidden="true" />
      <span>{text}</span>
    </button>
  );
}
