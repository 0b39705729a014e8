// jsdom neither marks texts nor knows what is in sight. Tests that need more bring their own.

class Marks extends Set<Range> {}

class Sight {
  observe() {}
  unobserve() {}
  disconnect() {}
}

if (typeof document !== "undefined") {
  Object.assign((globalThis.CSS ??= {} as typeof CSS), { highlights: new Map() });
  globalThis.Highlight ??= Marks as unknown as typeof Highlight;
  globalThis.IntersectionObserver ??= Sight as unknown as typeof IntersectionObserver;
}
