import type { RibbonControl } from "../ribbon-control";

/** Uses an enabled control as a click would. `choice` is a part, below 1, of what a list offers. */
export function operate<File>(control: RibbonControl<File>, file: File, choice: number): void {
  if (control.enabled?.(file) === false) return;
  if (control.button !== undefined) control.does(file);
  if (control.color !== undefined) control.chosen(file, "#12ab34");
  if (control.check !== undefined) control.chosen(file, choice < 0.5);
  if (control.list === undefined) return;
  const options = control.options(file);
  control.chosen(file, options[Math.floor(choice * options.length)]!.value);
}
