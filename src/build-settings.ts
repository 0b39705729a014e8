// What may differ from one build of the application to the next.

export const buildSettings = {
  applicationName: "Tamwick Zezavav",
  /** Says so in the window's title, and can keep its data in another place. */
  isPreview: true,
  /** The maker's web address. While it is empty, the application says that it has none. */
  website: "",
  /** The mail address for feedback. The same holds for it. */
  feedback: "",
};
