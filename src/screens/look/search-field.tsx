// A search field with its lens. Its label is what screen readers say.

import { Search } from "lucide-react";
import type { InputHTMLAttributes } from "react";

type SearchFieldProps = Omit<InputHTMLAttributes<HTMLInputElement>, "onChange"> & {
  label: string;
  onChange: (words: string) => void;
};

export function SearchField({ label, onChange, ...rest }: SearchFieldProps) {
  return (
    <span className="search-field">
      <Search size={16} aria-hidden="true" />
      <input
        type="search"
        placeholder={label}
        {...rest}
        aria-label={label}
        onChange={({ target }) => onChange(target.value)}
      />
    </span>
  );
}
