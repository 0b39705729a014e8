/**
 * Calls back when a font that stands in for an Office font has loaded: only then is text as
 * wide and as high as it stays. Gives the function that stops it.
 */
export function onOfficeFontsLoaded(callBack: () => void): () => void {
  const listener = ({ fontfaces }: FontFaceSetLoadEvent) => {
    if (fontfaces.some(({ family }) => family.includes("Tamwick Liberation"))) callBack();
  };
  document.fonts.addEventListener("loadingdone", listener);
  return () => document.fonts.removeEventListener("loadingdone", listener);
}
