// A search that begins with its button or with Enter, because the answer comes from a server.

import { Search } from "lucide-react";
import type { InputHTMLAttributes } from "react";

type SearchFormProps = Pick<InputHTMLAttributes<HTMLInputElement>, "placeholder" | "maxLength"> & {
  /** What screen readers say. */
  label: string;
  value: string;
  isBusy: boolean;
  onChange: (words: string) => void;
  onSearch: () => void;
};

export function SearchForm({ label, isBusy, onChange, onSearch, ...field }: SearchFormProps) {
  return (
    <form
      role="search"
      onSubmit={(event) => {
        event.preventDefault();
        onSearch();
      }}
    >
      <input
        type="search"
        aria-label={label}
        {...field}
        onChange={({ target }) => onChange(target.value)}
      />
      <button type="submit" disabled={isBusy}>
        <Search size={18} aria-hidden="true" />
        Search
      </button>
    </form>
  );
}
