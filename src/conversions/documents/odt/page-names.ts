// The page style of our copies. The first block of the text names it, by which other
// programs know on what page the document begins.

export const masterPage = "TamwickStandard";

/** The style of a first paragraph. A table names the page in its own style. */
export const odtFirstPageStyle = "TamwickPageStart";

export const odtFirstPageDefinition = `<style:style style:name="${odtFirstPageStyle}" style:family="paragraph" style:master-page-name="${masterPage}"/>`;
