// Who stands behind the application. The address is a setting of the build and
// may be empty.

export const maker = {
  name: "Fendaris",
  website: (import.meta.env["VITE_MAKER_WEBSITE"] as string | undefined) ?? "",
};
