// Who stands behind the application, as the screens name them.

export const maker = {
  name: "Fendaris",
  /** A setting of the build. It may be empty. */
  website: import.meta.env["MAKER_WEBSITE"] as string,
};
