import { officeFontCss } from "../../documents/model/font-files";

/** Lets the page use the application's own fonts, which stand in for missing Office fonts. */
export function OfficeFonts() {
  return (
    <style href="office-fonts" precedence="default">
      {officeFontCss()}
    </style>
  );
}
