// Gives lines the height and the baseline that word processors give them, which follow
// from the metrics of the fonts and not from CSS. The editor, print pages and paged
// print all measure with this one function. Printing sends its text to a window, so
// that it holds everything it needs and imports nothing.

type LinePlan = {
  paragraph: HTMLElement;
  line: number; // the height of its lines, in pixels
  top: number; // how far the paragraph moves down, in pixels
};

type LineMetrics = {
  adjusted?: number; // paragraphs, when the results were applied
  plans?: LinePlan[]; // when they were only measured
  fontFacesMeasured: number;
};

/**
 * Measures every paragraph and heading below `root` that has a line rule, and applies the
 * results unless `apply` is false. When it throws, the page is as it was.
 */
export function applyDocumentLineMetrics({
  root = document,
  apply = true,
}: { root?: ParentNode; apply?: boolean } = {}): LineMetrics {
  const mostFaces = 256;
  const className = "tamwick-word-line-metrics";

  /** From the top of a line to its baseline, in 1/2048 of the font size. */
  const baselines = new Map([
    ["times new roman", 1912],
    ["arial", 1921],
    ["courier new", 1705],
    ["tamwick liberation serif", 1912],
    ["tamwick liberation sans", 1921],
    ["tamwick liberation mono", 1705],
  ]);

  type Font = { face: string; size: number; baseline: number | undefined };
  type Paragraph = {
    element: HTMLElement;
    rule: string;
    multiple: number;
    computedLine: number;
    fonts: Font[];
    textStart: { parent: Node; before: Node | null };
  };
  type Plan = { at: Paragraph; line: number; top: number; baseline?: number };
  /** Of a face's own line, as multiples of its size. */
  type FaceLine = {
    leading: number; // its height
    rise: number; // from the middle down to the baseline
  };

  const elements = [
    ...root.querySelectorAll<HTMLElement>(":is(p, h1, h2, h3, h4, h5, h6)[data-tamwick-line-rule]"),
  ];
  if (elements.length === 0) return { adjusted: 0, fontFacesMeasured: 0 };

  const faces = new Map<string, Pick<CSSStyleDeclaration, FaceProperty>>();
  type FaceProperty = "fontFamily" | "fontWeight" | "fontStyle";

  const offScreen = document.createElement("div");
  offScreen.style.cssText =
    "position:fixed;left:-100000px;top:0;visibility:hidden;margin:0;padding:0;border:0";
  document.body.append(offScreen);

  try {
    // What is read together stands together: reading after a change lays out the page.
    const paragraphs = elements.map(readParagraph);
    const faceLines = measureFaces();
    const plans = paragraphs.flatMap((paragraph) => planOf(paragraph, faceLines));
    measureOffsets(plans.filter(({ baseline }) => baseline !== undefined));

    const results = plans.map(({ at, line, top }) => ({ paragraph: at.element, line, top }));
    if (!apply) return { plans: results, fontFacesMeasured: faces.size };
    for (const { paragraph, line, top } of results) {
      paragraph.style.setProperty("--tamwick-line-height", `${line}px`);
      paragraph.style.setProperty("--tamwick-line-offset", `${top}px`);
      paragraph.classList.add(className);
    }
    return { adjusted: results.length, fontFacesMeasured: faces.size };
  } finally {
    offScreen.remove();
  }

  function readParagraph(element: HTMLElement): Paragraph {
    const rule = element.dataset.tamwickLineRule!;
    const written = element.style.lineHeight;
    const multiple = /^(\d+|\d*\.\d+)$/.test(written) ? Number(written) : NaN;
    const parts = [...element.querySelectorAll("span, strong, em, u, s, code")].filter(isInSight);
    const fonts = [element, ...parts].flatMap(readFont);
    const computedLine = Number.parseFloat(getComputedStyle(element).lineHeight);
    if (rule === "exact" && !(computedLine > 0)) throw new Error("Invalid exact line height.");
    if (isMultiple(rule) && (multiple <= 0 || multiple > 10))
      throw new Error("Invalid paragraph line multiple.");
    return { element, rule, multiple, computedLine, fonts, textStart: textStart(element) };
  }

  /** Text that a review display hides is as good as gone, with all that is only around it. */
  function isInSight(node: Node): boolean {
    if (!(node instanceof Element)) return true;
    if (!node.checkVisibility()) return false;
    return !node.hasChildNodes() || [...node.childNodes].some(isInSight);
  }

  function isMultiple(rule: string): boolean {
    return ["single", "oneAndHalf", "double", "multiple"].includes(rule);
  }

  function readFont(element: Element): Font[] {
    const { fontFamily, fontWeight, fontStyle, fontSize } = getComputedStyle(element);
    const size = Number.parseFloat(fontSize);
    if (!(size > 0)) return [];
    const face = JSON.stringify([fontFamily, fontWeight, fontStyle]);
    if (!faces.has(face) && faces.size === mostFaces)
      throw new Error("The document exceeds the font-layout limit. Print a smaller selection.");
    faces.set(face, { fontFamily, fontWeight, fontStyle });
    return [{ face, size, baseline: baselines.get(firstFamily(fontFamily)) }];
  }

  function firstFamily(families: string): string {
    const first = /^\s*("[^"]*"|'[^']*'|[^,]*)/.exec(families)![1]!.trim();
    return first.replace(/^(["'])(.*)\1$/, "$2").toLowerCase();
  }

  /**
   * Before the first text in sight. Raised and lowered text has another baseline than its
   * line.
   */
  function textStart(element: HTMLElement): Paragraph["textStart"] {
    const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()) {
      const parent = texts.currentNode.parentElement!;
      if (parent !== element && !isInSight(parent)) continue;
      const shifted = parent.closest("sup, sub");
      if (shifted && element.contains(shifted))
        return { parent: shifted.parentNode!, before: shifted };
      return { parent, before: texts.currentNode };
    }
    return { parent: element, before: element.firstChild };
  }

  function measureFaces(): Map<string, FaceLine> {
    const probes = [...faces].map(([face, style]) => {
      const probe = document.createElement("div");
      probe.style.cssText =
        "font-size:1000px;line-height:normal;margin:0;padding:0;border:0;white-space:nowrap";
      Object.assign(probe.style, style);
      const marker = baselineMarker();
      probe.append("M", marker);
      return { face, probe, marker };
    });
    offScreen.append(...probes.map(({ probe }) => probe));
    return new Map(
      probes.map(({ face, probe, marker }) => {
        const { top, height } = probe.getBoundingClientRect();
        const leading = height / 1000;
        if (!(leading >= 0.5 && leading <= 4))
          throw new Error("The font leading could not be measured.");
        const baseline = (marker.getBoundingClientRect().top - top) / 1000;
        return [face, { leading, rise: baseline - leading / 2 }];
      }),
    );
  }

  function baselineMarker(): HTMLElement {
    const marker = document.createElement("span");
    marker.style.cssText =
      "display:inline-block;visibility:hidden;width:0;height:0;margin:0;padding:0;border:0;" +
      "font-size:0;line-height:0;vertical-align:baseline!important";
    return marker;
  }

  /** No plan for a paragraph that keeps the lines CSS gives it. */
  function planOf(at: Paragraph, faceLines: Map<string, FaceLine>): Plan[] {
    const { rule, multiple, computedLine, fonts } = at;
    const ownLines = fonts.map(({ face, size }) => {
      const { leading, rise } = faceLines.get(face)!;
      return { height: size * leading, rise: size * rise };
    });
    const natural = Math.max(0, ...ownLines.map(({ height }) => height));
    const isKnown = fonts.every(({ baseline }) => baseline !== undefined);
    const baseline = Math.max(
      0,
      ...fonts.map(({ size, baseline = 0 }) => (size * baseline) / 2048),
    );

    if (rule === "exact") return [{ at, line: computedLine, top: 0, baseline: 0.8 * computedLine }];
    if (rule === "atLeast") {
      if (!isKnown) return [];
      const line = Math.max(natural, computedLine);
      return [{ at, line, top: 0, baseline: Math.max(baseline, 0.8 * computedLine) }];
    }
    if (!isMultiple(rule) || Number.isNaN(multiple)) return [];
    const line = natural * multiple;
    if (isKnown) return [{ at, line, top: 0, baseline }];
    // The paragraph's own font, which is the first, places the baseline in its lines. It
    // belongs where the highest font has it.
    const highest = ownLines.find(({ height }) => height === natural);
    const lower = highest ? highest.rise - ownLines[0]!.rise : 0;
    return [{ at, line, top: (-natural * (multiple - 1)) / 2 + lower }];
  }

  /** Lays the paragraphs out with their new lines for a moment to find the first baselines. */
  function measureOffsets(plans: Plan[]): void {
    const prepared = plans.map((plan) => {
      const { element, textStart } = plan.at;
      const marker = baselineMarker();
      const before = ["class", "style"].map((name) => [name, element.getAttribute(name)] as const);
      textStart.parent.insertBefore(marker, textStart.before);
      element.style.setProperty("--tamwick-line-height", `${plan.line}px`);
      element.classList.add(className);
      return { plan, element, marker, before };
    });
    try {
      for (const { plan, element, marker } of prepared) {
        const found = marker.getBoundingClientRect().top - element.getBoundingClientRect().top;
        plan.top = plan.baseline! - found;
      }
    } finally {
      for (const { element, marker, before } of prepared) {
        marker.remove();
        for (const [name, value] of before)
          if (value === null) element.removeAttribute(name);
          else element.setAttribute(name, value);
      }
    }
  }
}
