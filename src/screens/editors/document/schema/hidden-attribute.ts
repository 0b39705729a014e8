/**
 * An attribute that no HTML of its own shows. Either another attribute of the same element
 * writes it, or a view does. `parseHTML` finds it again in what is pasted.
 */
export function hidden(
  defaultValue: unknown = null,
  parseHTML: (element: HTMLElement) => unknown = () => null,
) {
  return { default: defaultValue, rendered: false, parseHTML };
}
