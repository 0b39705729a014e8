/** The browser's own controls, without what leads out of the application. */
export const mediaControls = {
  controls: true,
  controlsList: "nodownload noremoteplayback",
  disablePictureInPicture: true, // films have a window of their own
  preload: "metadata",
} as const;
