// The namespaces of Word's later additions, by their usual prefixes. The main ones
// are `NS` of the Office packages.

const extensions = "http://schemas.microsoft.com/office/word";

export const w14 = `${extensions}/2010/wordml`;
export const w15 = `${extensions}/2012/wordml`;
export const w16cid = `${extensions}/2016/wordml/cid`;
export const w16cex = `${extensions}/2018/wordml/cex`;

// Pictures.

const drawing = "http://schemas.openxmlformats.org/drawingml/2006";

export const drawingMain = `${drawing}/main`;
export const drawingInText = `${drawing}/wordprocessingDrawing`;
export const drawingPicture = `${drawing}/picture`;
