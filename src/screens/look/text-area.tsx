// A field of several lines. All of them are made here: the browser would copy their texts into
// its own profile, in the clear, a second after each change, and keep them there.

import type { ComponentProps } from "react";

export function TextArea(props: ComponentProps<"textarea">) {
  return <textarea {...props} autoComplete="off" />;
}
