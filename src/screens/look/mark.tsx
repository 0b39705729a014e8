// The application's mark: two sheets, one of them ruled into a grid.

export function Mark() {
  return (
    <svg className="mark" viewBox="0 0 32 32" aria-hidden="true">
      <rect width="32" height="32" rx="8" fill="var(--accent)" />
      <path d="M8 9.5h16M16 9.5V24" stroke="#fff" strokeWidth="3.4" strokeLinecap="round" />
      <circle cx="23" cy="22.5" r="2.3" fill="#9fd8b8" />
    </svg>
  );
}
