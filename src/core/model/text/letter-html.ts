// Strangers write the HTML of letters, also so that reading it takes a browser minutes: with a
// tag of 100,000 attributes, or elements nested as deeply. Here it is read in one pass, whatever
// it is, and written anew: each tag in one plain form that nobody can read in another way, and
// not more of them than can be dealt with at once. A letter beyond that keeps its words alone.

const mostAttributes = 200; // of one element
const mostFormats = 12; // open at once

/** What sanitising costs, roughly, in µs. */
const cost = { element: 16, attribute: 4, openElement: 0.2 };
/** What styling costs, in µs. Most selectors look at an element alone, some at all around it. */
const stylingCost = { selectorAndElement: 0.02, selectorAndPair: 0.0005 };
const mostWork = 1_200_000; // µs

const markup =
  /<!--(?:-?>|[^]*?(?:--!?>|$))|<[!?][^>]*>?|<\/(?![a-z])[^>]*>?|<(\/?)([a-z][^\s/>]*)/gi;
const attribute =
  /[\s/]*([^\s/>][^\s/>=]*)(?:\s*=\s*(?:"([^"]*)"?|'([^']*)'?|([^\s>"'][^\s>]*)))?/y;
const tagEnd = /[\s/]*>?/y;
const plainName = /^[a-z][\w:.-]*$/i;

const names = (list: string) => new Set(list.split(" "));
/** What stands in them is text. */
const textElements = names("style textarea xmp");
/** As well, and nobody sees it. */
const unseenElements = names("script title iframe noembed noframes");
/** The text in a <pre> may have entities, too. The frame has a <body> of its own. */
const shownAs = new Map([
  ["xmp", "pre"],
  ["body", "div"],
]);
/** They end by themselves, so they never stand in each other without others between them. */
const shortElements = names(
  "area base br col embed hr img input link meta param source track wbr html head " +
    "p li dt dd tr td th tbody thead tfoot colgroup caption option optgroup rp rt",
);
/** Where one is left open, browsers open it anew in everything that follows. */
const formats = names("a b big code em font i nobr s small strike strong tt u");
const lines = names("p div br li tr h1 h2 h3 h4 h5 h6 blockquote pre table hr dt dd");

export function plainLetterHtml(html: string): string {
  const written: string[] = [];
  const load = new Load();
  for (const piece of pieces(html)) {
    if (typeof piece === "string") {
      written.push(piece.replaceAll("<", "&lt;"));
      continue;
    }
    const { name, isEnd, attributes, isClosed, content } = piece;
    load.add(piece);
    if (load.isTooMuch) return wordsOf(html);
    if (!plainName.test(name) || name === "plaintext" || unseenElements.has(name)) continue;
    if (isEnd) written.push(`</${name}>`);
    else if (!formats.has(name) || load.formats <= mostFormats)
      written.push(`<${name}${attributes.join("")}>`);
    if (name === "style") load.addStyle(content ?? "");
    if (content !== undefined)
      written.push(name === "style" ? plainStyle(content) : content.replaceAll("<", "&lt;"));
    if (isClosed && load.isInDrawing) written.push(`</${name}>`);
  }
  return load.isTooMuch ? wordsOf(html) : written.join("");
}

/** What a browser will have to do for the tags so far. */
class Load {
  formats = 0;
  readonly #open = new Map<string, number>();
  #depth = 0;
  #work = 0;
  #elements = 0;
  #selectors = 0;
  /** Of the selectors, those that look at the elements around. */
  #wideSelectors = 0;

  get isTooMuch(): boolean {
    const forEach = stylingCost.selectorAndElement * this.#selectors;
    const forPairs = stylingCost.selectorAndPair * this.#wideSelectors * this.#elements;
    return this.#work + (forEach + forPairs) * this.#elements > mostWork;
  }

  addStyle(style: string) {
    this.#selectors += style.match(/[{,]/g)?.length ?? 0;
    // A letter behind a stroke may be part of a hidden ":has".
    this.#wideSelectors += style.match(/~|:has|\\[\da-z]/gi)?.length ?? 0;
  }

  /** Only there have elements no end of their own; elsewhere, the stroke in a tag means nothing. */
  get isInDrawing(): boolean {
    return (this.#open.get("svg") ?? 0) > 0;
  }

  add({ name, isEnd, attributes, isClosed }: Tag) {
    const isFormat = formats.has(name);
    const count = this.#open.get(name) ?? 0;
    this.#work += cost.openElement * this.#depth;
    if (!isFormat) this.#work += cost.element * Math.min(this.formats, mostFormats);
    if (!isEnd) this.#elements += 1;
    if (!isEnd) this.#work += cost.element + cost.attribute * attributes.length;

    const staysOpen = !shortElements.has(name) && !(isClosed && this.isInDrawing);
    const change = isEnd ? -Math.min(count, 1) : Number(staysOpen);
    this.#open.set(name, count + change);
    this.#depth += change;
    if (isFormat) this.formats += change;
  }
}

type Tag = {
  name: string; // in lower case
  isEnd: boolean;
  attributes: string[]; // written anew
  isClosed: boolean; // by a stroke
  /** Of an element that holds text alone. */
  content?: string | undefined;
};

/** The tags, and the text between them as it is written. Comments are left out. */
function* pieces(html: string): Generator<string | Tag> {
  let at = 0;
  markup.lastIndex = 0;
  for (let found; (found = markup.exec(html)); markup.lastIndex = at) {
    if (found.index > at) yield html.slice(at, found.index);
    at = markup.lastIndex;
    if (found[2] === undefined) continue; // a comment, or what browsers take for one
    const written = found[2].toLowerCase();
    const name = shownAs.get(written) ?? written;
    const isEnd = found[1] === "/";
    const { end, ...tag } = readTag(html, at);
    at = end;
    const holdsText = !isEnd && (textElements.has(written) || unseenElements.has(written));
    const content = holdsText ? contentUntil(written, html, at) : undefined;
    at += content?.length ?? 0;
    yield { name, isEnd, ...tag, content };
  }
  if (at < html.length) yield html.slice(at);
}

/** Its attributes as they are written anew, from behind its name. */
function readTag(html: string, start: number) {
  const attributes: string[] = [];
  attribute.lastIndex = start;
  let end = start;
  for (let found; (found = attribute.exec(html)); end = attribute.lastIndex) {
    const [, name, ...values] = found;
    if (attributes.length >= mostAttributes || !plainName.test(name!)) continue;
    const value = values.find((each) => each !== undefined) ?? "";
    attributes.push(` ${name}="${value.replaceAll('"', "&quot;")}"`);
  }
  tagEnd.lastIndex = end;
  const [last] = tagEnd.exec(html)!;
  return { attributes, end: tagEnd.lastIndex, isClosed: last.endsWith("/>") };
}

function contentUntil(name: string, html: string, start: number): string {
  const end = new RegExp(`</${name}(?=[\\s/>])|$`, "gi");
  end.lastIndex = start;
  return html.slice(start, end.exec(html)!.index);
}

/** Office programs hide styles from browsers of long ago. Drawings in them may hold tags. */
function plainStyle(style: string): string {
  return style.replace(/<!--|-->/g, "").replaceAll("<", "\\3c ");
}

function wordsOf(html: string): string {
  const words: string[] = [];
  for (const piece of pieces(html)) {
    if (typeof piece === "string") words.push(piece.replaceAll("<", "&lt;"));
    else if (lines.has(piece.name)) words.push("\n");
  }
  const text = words.join("").replace(/\n\s+/g, "\n");
  return (
    "<p><em>The layout of this message is too complex to show. This is its text.</em></p>" +
    `<div style="white-space: pre-wrap">${text}</div>`
  );
}
