/*
 * Builds small Word packages from XML strings, runs the comment import on them and compares both
 * the comments and the exact list of issues. The helpers at the top write one element each, and
 * `read` packs them into `word/comments.xml` beside any further parts that a test gives. The tests
 * go from plain and formatted text through the state parts of newer files and the named faults to
 * lists. The last test leaves the package out and checks the anchors of replies on a document of
 * the model.
 */
import { describe, expect, test } from "vitest";
import { NS } from "../../../../core/office/office-xml";
import { packageOf } from "../../../../core/office/testing/package-of";
import type { CommentBlock, CommentTextMark } from "../../../model/review-state";
import { documentOf, paragraph, text } from "../../../testing/documents";
import { w14, w15, w16cex, w16cid } from "../../namespaces";
import type { ImportIssues } from "../word-values";
import { readWordComments } from "./comments";
import { normalizeWordReplyAnchors } from "./reply-anchors";

/**
 * Declares the prefixes that the snippets use. `x` stands for a namespace that the import doesn't
 * know.
 */
const word = (root: string, content: string) =>
  `<w:${root} xmlns:w="${NS.word}" xmlns:r="${NS.relationship}" xmlns:w14="${w14}" xmlns:x="urn:x">${content}</w:${root}>`;

/**
 * Without properties there is no `pPr` element at all, since the empty string falls through the
 * `&&`.
 */
const p = (content: string, properties = "") =>
  `<w:p>${properties && `<w:pPr>${properties}</w:pPr>`}${content}</w:p>`;
const r = (value: string) => `<w:r><w:t>${value}</w:t></w:r>`;
const comment = (id: number | string, content = p(r("a")), attributes = "") =>
  `<w:comment w:id="${id}" ${attributes}>${content}</w:comment>`;
/**
 * `id` is a `numId` of the numbering part that the list tests build, and `level` counts from 0.
 */
const numbered = (value: string, id = 1, level = 0) =>
  p(r(value), `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${id}"/></w:numPr>`);
const bold: CommentTextMark = { type: "bold" };

/** Reads the comments, with bold for every run that has properties. */
function read(comments: string, parts: Record<string, string> = {}) {
  // The issues are a set, so a phrase that is added twice appears once, at the place of its first
  // addition. The expected arrays depend on that order.
  const issues: ImportIssues = new Set();
  const files = packageOf({ "word/comments.xml": word("comments", comments), ...parts });
  // There is no `paragraphNumbering` here, so a paragraph gets its list place from its own `numPr`
  // alone.
  const result = readWordComments(files, issues, {
    runMarks: (properties, _, href) => [
      ...(properties ? [bold] : []),
      ...(href ? [{ type: "link" as const, attrs: { href } }] : []),
    ],
  });
  return { ...result, issues: [...issues] };
}

test("a plain comment has text and no body, and lacking fields have defaults", () => {
  // The file's id 0 becomes 1 in the model. The two runs join to "ab", and the empty second
  // paragraph adds only the line break.
  expect(read(comment(0, p(r("a") + r("b")) + p("")))).toEqual({
    comments: [
      { id: 1, text: "ab\n", author: "User", date: "1970-01-01T00:00:00Z", resolved: false },
    ],
    commentIds: new Map([["0", 1]]),
    issues: [],
  });
});

test("formatting, breaks and links make a body", () => {
  const link = `<w:hyperlink r:id="a" w:history="1">${r("link")}</w:hyperlink>`;
  // The empty `rPr` is enough for bold here, because `runMarks` asks only whether the element
  // exists. The hard break gets no marks although its run has them.
  const content = `<w:r><w:rPr/><w:t>a</w:t><w:tab/><w:br/></w:r>${link}`;
  // The target has a capital letter and no final slash; the expected link shows the normalized
  // address.
  const rels = `<Relationships xmlns="${NS.package}"><Relationship Id="a" Type="${NS.relationship}/hyperlink" Target="https://Example.org" TargetMode="External"/></Relationships>`;
  const { comments, issues } = read(comment(1, p(content)), {
    "word/_rels/comments.xml.rels": rels,
  });
  expect(issues).toEqual([]);
  expect(comments[0].body!.content).toEqual([
    {
      type: "paragraph",
      content: [
        { type: "text", text: "a", marks: [bold] },
        { type: "text", text: "\t", marks: [bold] },
        { type: "hardBreak" },
        {
          type: "text",
          text: "link",
          marks: [{ type: "link", attrs: { href: "https://example.org/" } }],
        },
      ],
    },
  ]);
});

describe("with what newer files add", () => {
  // The first id is in lower case here and in upper case in the state parts, so the tests fail if
  // case matters.
  const ids = ["0000000a", "0000000B", "0000000C"];
  // Each comment has an empty paragraph without an id before the one that has it, since a comment
  // is known by its last paragraph. The empty initials must survive as an empty string.
  const comments = ids
    .map((id, i) => comment(i, `<w:p/><w:p w14:paraId="${id}"/>`, `w:initials=""`))
    .join("");
  // The first comment is done and the second answers it, naming it in lower case. The third has no
  // entry, which is no fault. The UTC date is reached in two steps: paragraph id 0000000A gives
  // durable id 1234ABCD, and that gives the date.
  const state = {
    "word/commentsExtended.xml": `<e:commentsEx xmlns:e="${w15}"><e:commentEx e:paraId="0000000A" e:done="1"/><e:commentEx e:paraId="0000000B" e:paraIdParent="0000000a" e:done="0"/></e:commentsEx>`,
    "word/commentsIds.xml": `<e:commentsIds xmlns:e="${w16cid}"><e:commentId e:paraId="0000000A" e:durableId="1234abcd"/></e:commentsIds>`,
    "word/commentsExtensible.xml": `<e:commentsExtensible xmlns:e="${w16cex}"><e:commentExtensible e:durableId="1234ABCD" e:dateUtc="2024-05-31T07:00:00Z"/></e:commentsExtensible>`,
  };

  test("replies, done threads and lasting ids are read", () => {
    const result = read(comments, state);
    expect(result.issues).toEqual([]);
    expect(result.comments).toMatchObject([
      { id: 1, resolved: true, durableId: "1234ABCD", dateUtc: "2024-05-31T07:00:00Z" },
      { id: 2, resolved: false, parentId: 1, initials: "" },
      { id: 3, resolved: false },
    ]);
  });

  test("state without comments belongs to nobody", () => {
    // The entries by paragraph id share the first phrase, though two parts have them; the entry by
    // durable id causes the second.
    expect(read("", state).issues).toEqual([
      "orphan Word comment state",
      "orphan extended comment metadata",
    ]);
  });

  const extended = (entries: string) => ({
    "word/commentsExtended.xml": `<e:commentsEx xmlns:e="${w15}">${entries}</e:commentsEx>`,
  });
  // Each row is the only entry of its part, so exactly one phrase may result. The parent 0000000F
  // is well formed but belongs to no comment, while "A" fails because an id needs eight
  // hexadecimal digits.
  test.each([
    [`<e:commentEx e:paraId="0000000A" e:done="maybe"/>`, "invalid comment resolved state"],
    [
      `<e:commentEx e:paraId="0000000A" e:paraIdParent="0000000F"/>`,
      "missing comment reply parent",
    ],
    [`<e:commentEx e:paraId="0000000A" e:new="1"/>`, "unsupported Word comment state attribute"],
    [`<e:commentEx e:paraId="A"/>`, "invalid or duplicate Word comment state identifier"],
    [`<e:more/>`, "unsupported Word comment state extension"],
  ])("%s is named", (entry, issue) => {
    expect(read(comments, extended(entry)).issues).toEqual([issue]);
  });
});

// Each row gives the content of the comments part and its phrases in the order in which reading
// meets the faults. The first row has two bad ids but one phrase. The id 2,147,483,647 is refused
// because the model's id would be one higher.
test.each([
  [comment("01") + comment(""), ["invalid comment identifiers"]],
  [comment(2_147_483_647), ["invalid comment identifiers"]],
  [comment(1) + comment(1), ["invalid comment identifiers"]],
  ["<w:note/>", ["unsupported Word comments content"]],
  [comment(1, p(r("a")) + "<w:tbl/>"), ["unsupported comment structure"]],
  [
    comment(1, p("<x:a/><w:fldSimple/>")),
    ["unsupported comment content", "unsupported rich comment content: fldSimple"],
  ],
  [
    comment(1, p("<w:r><x:a/><w:drawing/></w:r>")),
    ["unsupported comment run content", "unsupported rich comment run: drawing"],
  ],
  [comment(1, p(`<w:r><w:br w:type="page"/></w:r>`)), ["unsupported comment break"]],
  [comment(1, p(r("a"), "<w:jc/>")), ["unsupported comment paragraph formatting"]],
  [
    comment(1, p(`<w:hyperlink w:anchor="a">${r("a")}<w:r/><w:ins/></w:hyperlink>`)),
    [
      "internal or unsupported comment hyperlink",
      "unsupported comment hyperlink metadata",
      "complex comment hyperlink",
    ],
  ],
])("%s is named", (comments, issues) => {
  expect(read(comments).issues).toEqual(issues);
});

test("a comment without paragraphs ends the import", () => {
  // An empty comment is the one case tested here that throws instead of adding a phrase.
  expect(() => read(comment(1, ""))).toThrow("Invalid rich comment body.");
});

describe("lists", () => {
  // `more` replaces the start element rather than adding to it, so passing an empty string makes a
  // level without a start.
  const level = (ilvl: number, format: string, mark: string, more = `<w:start w:val="1"/>`) =>
    `<w:lvl w:ilvl="${ilvl}">${more}<w:numFmt w:val="${format}"/><w:lvlText w:val="${mark}"/></w:lvl>`;
  // The index of an entry is its `abstractNumId`. The first has a number with a bullet level below
  // it, the second puts a parenthesis after the number, and the third sets a suffix.
  const definitions = [
    level(0, "decimal", "%1.") + level(1, "bullet", "\uF0B7"),
    level(0, "decimal", "%1)") + level(1, "lowerLetter", "%2.") + level(2, "decimal", "%3.", ""),
    level(0, "decimal", "%1.", `<w:start w:val="1"/><w:suff w:val="tab"/>`),
  ];
  const instance = (id: number, abstract: number, more = "") =>
    `<w:num w:numId="${id}"><w:abstractNumId w:val="${abstract}"/>${more}</w:num>`;
  const startAt = (start: number, ilvl = 0) =>
    `<w:lvlOverride w:ilvl="${ilvl}"><w:startOverride w:val="${start}"/></w:lvlOverride>`;
  // Instances 1, 4, 5 and 6 share the first definition. Instance 4 starts at 9,999, instance 5 at
  // 10,000, and 6 is there twice to make it ambiguous.
  const numbering = word(
    "numbering",
    definitions
      .map((levels, i) => `<w:abstractNum w:abstractNumId="${i}">${levels}</w:abstractNum>`)
      .join("") +
      instance(1, 0) +
      instance(2, 1, startAt(5, 2)) +
      instance(3, 2) +
      instance(4, 0, startAt(9_999)) +
      instance(5, 0, startAt(10_000)) +
      instance(6, 0) +
      instance(6, 0),
  );
  // Each argument becomes a comment of its own, with file ids from 0.
  const readLists = (...comments: string[]) =>
    read(comments.map((content, i) => comment(i, content)).join(""), {
      "word/numbering.xml": numbering,
    });

  /** Each list as its start or "•", with its texts and inner lists. */
  const outline = (blocks: CommentBlock[]): unknown[] =>
    blocks.map((block) => {
      // Only the first text of a paragraph is shown, and an empty paragraph gives `undefined`.
      if (block.type === "paragraph") return block.content?.[0].text;
      const items = block.content.flatMap(({ content }) => outline(content));
      return [block.type === "orderedList" ? block.attrs?.start : "•", ...items];
    });

  test("nest, and count on after a paragraph in between", () => {
    // "a" is 1, "b" a bullet inside it and "c" 2. The plain paragraph ends the list, so "d" opens
    // a new one, which must start at 3.
    const content =
      numbered("a") + numbered("b", 1, 1) + numbered("c") + p(r("between")) + numbered("d");
    const { comments, issues } = readLists(content);
    expect(issues).toEqual([]);
    expect(outline(comments[0].body!.content)).toEqual([
      [1, "a", ["•", "b"], "c"],
      "between",
      [3, "d"],
    ]);
  });

  // A level that can't be read gives both phrases: one when its definition is looked up and one
  // when the paragraph falls back to plain text.
  const unsupported = [
    "unsupported or ambiguous Word comment numbering",
    "discontinuous or unsupported Word comment lists",
  ];
  // A level without the one above has a good definition but no item to nest in, so only the second
  // phrase appears. In the last row "a" is 9,999 and "b" 10,000 in the same list, which passes.
  // The empty paragraph ends that list, and "c" would have to start a new one at 10,001.
  test.each([
    ["a parenthesis after the number", numbered("a", 2), unsupported],
    ["a suffix of its own", numbered("a", 3), unsupported],
    ["a start of 10,000", numbered("a", 5), unsupported],
    ["an id that occurs twice", numbered("a", 6), unsupported],
    ["a list that doesn't exist", numbered("a", 99), unsupported],
    ["a level without the one above", numbered("a", 1, 1), [unsupported[1]]],
    [
      "a count beyond 9,999 in a new list",
      numbered("a", 4) + numbered("b", 4) + p("") + numbered("c", 4),
      ["Word comment continuation exceeds the supported start limit"],
    ],
  ])("%s is named, and its text stays", (_, content, issues) => {
    const result = readLists(content);
    expect(result.issues).toEqual(issues);
    expect(result.comments[0].text).toMatch(/^a/);
  });

  test("numbers don’t go on in another comment", () => {
    // The second comment uses level 0 of list 1 again, which is numbered and causes the phrase.
    // Its bullet at level 1 wouldn't.
    const bullets = numbered("a", 1) + numbered("b", 1, 1);
    expect(readLists(numbered("a"), bullets).issues).toEqual([
      "unqualified numbering shared across separate comment stories",
    ]);
  });
});

test("replies share the anchor of their thread", () => {
  const at = (id: number) => ({ type: "comment", attrs: { id } }) as const;
  // Comment 1 is anchored at "a" and "c", and its reply 2 at "a" and "b". The reply's range
  // differs from that of its thread, which is what the test needs.
  const anchored = () =>
    documentOf(paragraph(text("a", at(1), at(2)), text("b", at(2), bold), text("c", at(1)))).doc;
  const comments = [1, 2, 3].map((id) => ({
    id,
    text: "",
    author: "Ada",
    date: "2024-05-31T09:00:00Z",
    resolved: false,
    ...(id === 2 ? { parentId: 1 } : {}),
  }));
  const issues: ImportIssues = new Set();
  const doc = anchored();
  // The document is changed in place. The reply's marks go, "b" keeps its bold, and the marks of
  // comment 1 stay as they were.
  normalizeWordReplyAnchors(doc, comments, issues);
  expect(doc).toEqual(
    documentOf(paragraph(text("a", at(1)), text("b", bold), text("c", at(1)))).doc,
  );
  expect([...issues]).toEqual(["independently anchored comment reply"]);
});
