// The page style of our copies. The first block of the text names it, by which other
// programs know on what page the document begins.

export const masterPage = "TamwickStandard";

/** The style of a first paragraph. A table names the page in its own style. */
export const odtFirstPageStyle = "TamwickPageStart";

/**
 * A heading that names a style loses the look that other programs give to headings of its
 * level, unless that style builds on theirs. They find it by its name on the screen.
 */
export function odtFirstPageDefinition(headingLevel?: number): string {
  const parent = headingLevel ? ` style:parent-style-name="Heading ${headingLevel}"` : "";
  return `<style:style style:name="${odtFirstPageStyle}" style:family="paragraph"${parent} style:master-page-name="${masterPage}"/>`;
}
