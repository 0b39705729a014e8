/** It was hidden, so that no half of it was laid out while the page arrived. */
export async function showContent(content: HTMLElement): Promise<void> {
  content.style.display = "flow-root";
  content.getBoundingClientRect(); // only a layout asks for fonts
  await document.fonts.ready;
  if ([...document.fonts].some(({ status }) => status === "error"))
    throw new Error("A bundled font could not be loaded.");
}
