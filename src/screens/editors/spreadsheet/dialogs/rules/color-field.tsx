type ColorFieldProps = { caption: string; value: string; onChange: (color: string) => void };

export function ColorField({ caption, value, onChange }: ColorFieldProps) {
  return (
    <label>
      {caption}
      <input type="color" value={value} onChange={({ target }) => onChange(target.value)} />
    </label>
  );
}
