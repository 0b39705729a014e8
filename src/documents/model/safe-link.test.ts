import { expect, test } from "vitest";
import { commentLinkHref } from "../review/comment-link";
import { isSafeLink } from "./safe-link";

// What a browser takes and Node doesn't, or the other way round, ended all saving.
test.each([
  ["https://xn--a.org/x", true], // encodes nothing, which only Node minds
  ["https://xn--a.org:8443", true],
  ["https://a\u0660.org", true], // only browsers mind
  ["https://xn--a", true],
  ["https://my site", false],
  ["https://my%20site", false],
  ["https://%78n--a.org", false],
  ["https://ada@münchen.de", false],
  ["https://ada:secret@xn--a.org", false],
  ["https://münchen.de:x", false],
  ["http://xn--a.org", false],
])("%s may be a link: %s", (link, isSafe) => {
  expect(isSafeLink(link)).toBe(isSafe);
});

test("a comment keeps the form that a browser gave its link", () => {
  expect(commentLinkHref("https://xn--a.org/?q=%C3%BC")).toBe("https://xn--a.org/?q=%C3%BC");
  expect(() => commentLinkHref("https://ada@xn--a.org/")).toThrow("Use ");
});
