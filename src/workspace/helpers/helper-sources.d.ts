// Programs in other languages come into the bundle as their text.

declare module "*.py" {
  const source: string;
  export default source;
}

declare module "*.cs" {
  const source: string;
  export default source;
}
