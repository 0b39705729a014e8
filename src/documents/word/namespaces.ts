// The namespaces of Word's later additions, by their usual prefixes. The main ones
// are `NS` of the Office packages.

const extensions = "http://schemas.microsoft.com/office/word";

export const w14 = `${extensions}/2010/wordml`;
export const w15 = `${extensions}/2012/wordml`;
export const w16cid = `${extensions}/2016/wordml/cid`;
export const w16cex = `${extensions}/2018/wordml/cex`;

/** Says how older programs cope with the additions. */
export const compatibility = "http://schemas.openxmlformats.org/markup-compatibility/2006";
