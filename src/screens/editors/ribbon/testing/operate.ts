import type { RibbonControl } from "../ribbon-control";

/**
 * Uses an enabled control as a click would, until its work is done. `choice` is a part, below 1,
 * of what a list offers.
 */
export async function operate<File>(
  control: RibbonControl<File>,
  file: File,
  choice: number,
): Promise<void> {
  if (control.enabled?.(file) === false) return;
  if (control.button !== undefined) await control.does(file);
  if (control.color !== undefined) await control.chosen(file, "#12ab34");
  if (control.check !== undefined) await control.chosen(file, choice < 0.5);
  if (control.list === undefined) return;
  const options = control.options(file);
  await control.chosen(file, options[Math.floor(choice * options.length)]!.value);
}
