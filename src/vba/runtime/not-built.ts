// Stands where a function is still to be written. The last one to go takes this along.

export function notBuilt(what: string): never {
  throw new Error(`${what} is not built yet.`);
}
