// The modules of the VBA library, through which its functions can be named.

export type VbaFunctionModule = { readonly name: string; readonly members: readonly string[] };

export function vbaFunctionModule(_name: string): VbaFunctionModule | undefined {
  return undefined;
}

/** Whether the module lists the function; one written with a dollar sign stands for itself. */
export function vbaModuleFunction(
  module: VbaFunctionModule,
  name: string,
  stringReturn = false,
): boolean {
  return module.members.includes(stringReturn ? `${name}$` : name);
}
