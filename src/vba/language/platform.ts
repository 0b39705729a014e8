// The machine that macros run on, as conditional compilation asks for it. Pages know of
// none, and compile nothing.

type Process = { readonly platform?: string; readonly arch?: string };

export function currentPlatform(): Process {
  return (globalThis as { process?: Process }).process ?? {};
}
