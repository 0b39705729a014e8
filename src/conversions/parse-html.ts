// Parses web pages into a tree of plain nodes, by the rules that browsers follow. A page
// of a few kilobytes can stand for millions of nodes, so the caller says how many there
// may be, and parsing ends at the first one beyond.

import { Parser, Token, TokenizerMode, type TreeAdapter, type TreeAdapterTypeMap } from "parse5";

export type HtmlElement = {
  kind: "element";
  name: string; // in lower case; "#document" for the root
  namespace: string;
  attributes: readonly HtmlAttribute[];
  children: HtmlNode[]; // those of a template included
  parent: HtmlElement | undefined;
};

type HtmlAttribute = { name: string; value: string };

/** Character references are resolved, line ends are line feeds. */
type HtmlText = { kind: "text"; text: string; parent: HtmlElement | undefined };
type HtmlComment = { kind: "comment"; parent: HtmlElement | undefined };

export type HtmlNode = HtmlElement | HtmlText | HtmlComment;

export function parseHtml(source: string, { maxNodes }: { maxNodes: number }): HtmlElement {
  const tree = boundedTree(maxNodes);
  const parser = new BoundedParser(tree, { maxNodes, isXml: /^\s*<\?xml\s/.test(source) });
  parser.tokenizer.write(source, true);
  tree.joinWords();
  return parser.document;
}

function refuse(): never {
  throw new Error("This web document is too complex. The original is unchanged.");
}

/** The value of an attribute, or nothing when the element hasn't got it. */
export function htmlAttribute({ attributes }: HtmlElement, name: string): string | undefined {
  return attributes.find((attribute) => attribute.name === name)?.value;
}

type Tree = TreeAdapterTypeMap<
  HtmlNode,
  HtmlElement,
  HtmlNode,
  HtmlElement,
  HtmlElement,
  HtmlElement,
  HtmlComment,
  HtmlText,
  HtmlElement,
  never
>;

const mostWords = 1_000; // of a text, before they are joined

class BoundedParser extends Parser<Tree> {
  readonly #maxNodes: number;
  readonly #isXml: boolean;

  constructor(tree: TreeAdapter<Tree>, { maxNodes, isXml }: { maxNodes: number; isXml: boolean }) {
    // Nothing runs scripts, so a page is read as it shows without them.
    super({ treeAdapter: tree, scriptingEnabled: false });
    this.#maxNodes = maxNodes;
    this.#isXml = isXml;
  }

  /**
   * `<title/>` is whole in a page that is written as XML. By the rules for other pages, all
   * that follows would belong to the title.
   */
  override onStartTag(token: Token.TagToken) {
    super.onStartTag(token);
    if (!this.#isXml || !token.selfClosing || token.ackSelfClosing) return;
    this.onEndTag({ ...token, type: Token.TokenType.END_TAG, selfClosing: false, attrs: [] });
    this.tokenizer.state = TokenizerMode.DATA;
  }

  override onCharacter(token: Token.CharacterToken) {
    this.#boundWaitingWords();
    super.onCharacter(token);
  }

  override onWhitespaceCharacter(token: Token.CharacterToken) {
    this.#boundWaitingWords();
    super.onWhitespaceCharacter(token);
  }

  /** Text between the rows of a table waits word by word until the next tag. */
  #boundWaitingWords() {
    if (this.pendingCharacterTokens.length > this.#maxNodes) refuse();
  }
}

/** Builds the tree for the parser. Nobody asks for document types or places in the source. */
function boundedTree(maxNodes: number): TreeAdapter<Tree> & { joinWords(): void } {
  let nodes = 0;
  // Text arrives word by word. Joined as soon as the next text grows, most of a long page's
  // words are gone before they cost time.
  let growing: HtmlText | undefined;
  let words: string[] = [];
  let mode: ReturnType<TreeAdapter["getDocumentMode"]>;

  function count() {
    nodes += 1;
    if (nodes > maxNodes) refuse();
  }

  function element(name: string, namespace = "", attributes: Token.Attribute[] = []): HtmlElement {
    count();
    return { kind: "element", name, namespace, attributes, children: [], parent: undefined };
  }

  function text(value: string): HtmlText {
    count();
    return { kind: "text", text: value, parent: undefined };
  }

  /** The place of a child. The parser nearly always asks for one of the last. */
  const placeOf = (parent: HtmlElement, node: HtmlNode) => parent.children.lastIndexOf(node);

  function insert(parent: HtmlElement, node: HtmlNode, place: number) {
    node.parent = parent;
    parent.children.splice(place, 0, node);
  }

  function insertText(parent: HtmlElement, value: string, place: number) {
    const before = parent.children[place - 1];
    if (before?.kind !== "text") insert(parent, text(value), place);
    else {
      if (before !== growing || words.length === mostWords) joinWords();
      growing = before;
      words.push(value);
    }
  }

  function joinWords() {
    if (growing) growing.text += words.join("");
    words = [];
  }

  return {
    joinWords,
    createDocument: () => element("#document"),
    createDocumentFragment: () => element("#fragment"),
    createElement: element,
    createCommentNode() {
      count();
      return { kind: "comment", parent: undefined };
    },
    createTextNode: text,

    appendChild: (parent, node) => insert(parent, node, parent.children.length),
    insertBefore: (parent, node, next) => insert(parent, node, placeOf(parent, next)),
    insertText: (parent, value) => insertText(parent, value, parent.children.length),
    insertTextBefore: (parent, value, next) => insertText(parent, value, placeOf(parent, next)),
    detachNode(node) {
      node.parent?.children.splice(placeOf(node.parent, node), 1);
      node.parent = undefined;
    },
    // Only html and body can stand twice, and nothing reads their attributes.
    adoptAttributes: () => {},
    getTemplateContent: (template) => template,
    setTemplateContent: () => {},

    getAttrList: (node) => [...node.attributes],
    getChildNodes: (node) => node.children,
    getFirstChild: (node) => node.children[0] ?? null,
    getParentNode: (node) => node.parent ?? null,
    getTagName: (node) => node.name,
    getNamespaceURI: (node) => node.namespace as ReturnType<TreeAdapter["getNamespaceURI"]>,
    getTextNodeContent: (node) => node.text,
    getCommentNodeContent: () => "",
    isElementNode: (node) => node.kind === "element",
    isTextNode: (node) => node.kind === "text",
    isCommentNode: (node) => node.kind === "comment",

    getDocumentMode: () => mode,
    setDocumentMode(_, given) {
      mode = given;
    },
    setDocumentType: () => {},
    isDocumentTypeNode: (_node): _node is never => false,
    getDocumentTypeNodeName: () => "",
    getDocumentTypeNodePublicId: () => "",
    getDocumentTypeNodeSystemId: () => "",
    setNodeSourceCodeLocation: () => {},
    getNodeSourceCodeLocation: () => null,
    updateNodeSourceCodeLocation: () => {},
  };
}
