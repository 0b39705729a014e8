// The colours that number format codes name, as OpenDocument writes them.

const colours = new Map([
  ["black", "#000000"],
  ["blue", "#0000ff"],
  ["cyan", "#00ffff"],
  ["green", "#00ff00"],
  ["magenta", "#ff00ff"],
  ["red", "#ff0000"],
  ["white", "#ffffff"],
  ["yellow", "#ffff00"],
]);

export function colourValue(name: string): string | undefined {
  return colours.get(name.toLowerCase());
}

export function colourName(value: string): string | undefined {
  const found = [...colours].find(([, known]) => known === value.toLowerCase());
  return found && found[0][0]!.toUpperCase() + found[0].slice(1);
}
