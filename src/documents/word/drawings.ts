// How Word files hold pictures: as drawings, with their own namespaces and unit.

const drawing = "http://schemas.openxmlformats.org/drawingml/2006";

export const drawingMain = `${drawing}/main`;
export const drawingInText = `${drawing}/wordprocessingDrawing`;
export const drawingPicture = `${drawing}/picture`;

export const emuPerPixel = 9_525;
export const twipsPerPixel = 15;
