/*
 * Checks how addresses in a stream's playlist are replaced, and how StreamAssets turns each
 * address into an id and that id back into a path on the server. Ids are made against one main
 * address and resolved against a later one, as when a ticket is renewed.
 */
import { expect, test } from "vitest";
import { withAddresses } from "./hls-playlist";
import { StreamAssets } from "./stream-assets";

test("only addresses change in a playlist", async () => {
  // The comma in "key?x=1,2" doesn't end the quoted value, and the URI inside NAME is left alone
  // because it is part of another value.
  const playlist =
    '#EXTM3U\r\n# URI="a"\n#EXT-X-KEY:METHOD=AES-128,URI="key?x=1,2",X-URI="b",NAME="c,URI=d"\n\n seg.ts \n';
  expect(await withAddresses(playlist, (address) => `<${address}>`)).toBe(
    '#EXTM3U\n# URI="a"\n#EXT-X-KEY:METHOD=AES-128,URI="<key?x=1,2>",X-URI="b",NAME="c,URI=d"\n\n<seg.ts>\n',
  );
});

const origin = "https://home.example";
const main = "/api/video/hls/film/main.m3u8?ticket=old";
const next = "/api/video/hls/film/main.m3u8?ticket=new";

test.each([
  ["a.ts", "/api/video/hls/film/a.ts?ticket=new"],
  ["a.ts?x=%20&y=1", "/api/video/hls/film/a.ts?x=%20&y=1&ticket=new"],
  ["a.ts?ticket=old&x=1", "/api/video/hls/film/a.ts?ticket=new&x=1"],
  ["/api/video/hls/film/a.ts?ticket=its-own", "/api/video/hls/film/a.ts?ticket=its-own"],
  [`${origin}/api/video/hls/film/a.ts#x`, "/api/video/hls/film/a.ts?ticket=new"],
])("the segment %s is asked for as %s", (address, path) => {
  const assets = new StreamAssets();
  const id = assets.idsIn(main, origin)(address);
  expect(assets.pathOf(id, next)).toBe(path);
  expect(assets.idsIn(main, origin)(address)).toBe(id);
});

test.each([
  ["https://elsewhere.example/api/video/hls/film/a.ts", "must stay on your server"],
  ["http://[", "Invalid streaming segment."],
  ["/api/native/files", "not a permitted library operation"],
])("the segment %s is refused", (address, message) => {
  expect(() => new StreamAssets().idsIn(main, origin)(address)).toThrow(message);
});

// Asking for 7.ts again takes no new place, so only the 20,001st different segment is refused.
test("a stream has 20,000 segments at most", () => {
  const idOf = new StreamAssets().idsIn(main, origin);
  for (let segment = 0; segment < 20_000; segment += 1) idOf(`${segment}.ts`);
  idOf("7.ts");
  expect(() => idOf("20000.ts")).toThrow("too many segments");
});
