// A button that shows only a picture. Its label is what screen readers say and
// what the pointer shows.

import type { LucideIcon } from "lucide-react";
import type { ButtonHTMLAttributes } from "react";

type IconButtonProps = Omit<ButtonHTMLAttributes<HTMLButtonElement>, "children"> & {
  label: string;
  icon: LucideIcon;
};

export function IconButton({ label, icon: Icon, className = "", ...rest }: IconButtonProps) {
  return (
    <button
      type="button"
      title={label}
      {...rest}
      className={`icon ${className}`.trim()}
      aria-label={label}
    >
      <Icon size={18} aria-hidden="true" />
    </button>
  );
}
