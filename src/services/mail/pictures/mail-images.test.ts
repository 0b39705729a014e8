import { expect, test } from "vitest";
import type { calendarRequest } from "./calendar-network";
import { MailImages } from "./mail-images";
import { messageUrls } from "./message-urls";

const png = Buffer.from("\x89PNG\r\n\x1a\n and so on", "latin1");
const host = "https://news.example";

type Answer = { status?: number; location?: string; body?: string | Buffer };

/** Pictures of one letter. Hosts answer by the path of the address. */
function letterWith(paths: string[], answers: Record<string, Answer | (() => Promise<Answer>)>) {
  const asked: string[] = [];
  const account = { key: "a", generation: 1 };
  const fetch: typeof calendarRequest = async (address) => {
    asked.push(address);
    const answer = answers[address.slice(host.length)]!;
    const {
      status = 200,
      location,
      body = png,
    } = await (answer instanceof Function ? answer() : answer);
    return { status, headers: { location }, body: Buffer.from(body) };
  };
  const html = paths.map((path) => `<img data-remote-src="${host}${path}">`).join("");
  const store = {
    context: () => ({ ...account }),
    requireContext(context: typeof account) {
      if (context.generation !== account.generation) throw new Error("Another account");
    },
    message: async (id: string) => ({ id, html_body: html }),
  };
  const images = new MailImages(store, fetch);
  return {
    images,
    account,
    asked,
    ask: (address: string, { method = "GET", signal = new AbortController().signal } = {}) =>
      images.response({ address, method, headers: new Map(), signal }),
  };
}

test("a picture is what its bytes say, and is fetched once for all its addresses", async () => {
  const { images, ask, asked, account } = letterWith(["/a.png", "/b.png"], {
    "/a.png": {},
    "/b.png": { body: "<script>alert(1)</script>" },
  });
  const first = await images.open("letter");
  const second = await images.open("letter");
  const [one, other] = [first[`${host}/a.png`]!, second[`${host}/a.png`]!];
  expect(one).toMatch(/^tamwick:\/\/zezavav\/mail-image\/[0-9a-f-]{36}$/);
  expect(one).not.toBe(other);
  const served = { status: 200, headers: { "Content-Type": "image/png" }, body: png };
  expect(await ask(one)).toMatchObject(served);
  expect(await ask(other)).toMatchObject(served);
  expect(asked).toHaveLength(1);

  const refused = { status: 404, headers: { "Cache-Control": "no-store" } };
  expect(await ask(first[`${host}/b.png`]!)).toEqual(refused);
  expect(await ask(`${one}?`.concat("tracked"))).toEqual(refused);
  expect(await ask(one, { method: "POST" })).toEqual(refused);
  expect(await ask("tamwick://zezavav/mail-image/unknown")).toEqual(refused);
  account.generation += 1;
  expect(await ask(one)).toEqual(refused);
});

test.each([
  ["four redirects and a picture", ["/1", "/2", "/3", `${host}/4`], 200, 5],
  ["five redirects", ["/1", "/2", "/3", "/4", "/5"], 404, 5],
  ["a redirect away from HTTPS", ["http://news.example/1"], 404, 1],
])("%s", async (_, locations, status, requests) => {
  const answers: Record<string, Answer> = {};
  for (const [at, location] of locations.entries())
    answers[at === 0 ? "/0" : `/${at}`] = { status: 302, location };
  answers[`/${locations.length}`] ??= {};
  const { images, ask, asked } = letterWith(["/0"], answers);
  const { [`${host}/0`]: address } = await images.open("letter");
  expect(await ask(address!)).toMatchObject({ status });
  expect(asked).toHaveLength(requests);
});

test("six are fetched at a time, and a cancelled one gives its turn away", async () => {
  const paths = Array.from({ length: 9 }, (_, at) => `/${at}`);
  const arrive: (() => void)[] = [];
  const slowly = () => new Promise<Answer>((resolve) => arrive.push(() => resolve({})));
  const answers = Object.fromEntries(paths.map((path) => [path, slowly]));
  const { images, ask, asked } = letterWith(paths, answers);
  const addresses = Object.values(await images.open("letter"));
  const cancelled = new AbortController();
  const replies = addresses.map((address, at) =>
    ask(address, at === 6 ? { signal: cancelled.signal } : {}),
  );
  await expect.poll(() => asked.length).toBe(6);
  cancelled.abort();
  arrive[0]!();
  await expect.poll(() => asked.length).toBe(7);
  expect(asked.at(-1)).toBe(`${host}/7`);
  arrive[1]!();
  await expect.poll(() => asked.length).toBe(8);
  for (const each of arrive) each();
  const statuses = (await Promise.all(replies)).map(({ status }) => status);
  expect(statuses).toEqual(paths.map((path) => (path === "/6" ? 404 : 200)));
});

const many = Array.from({ length: 150 }, (_, at) => `<img data-remote-src="${host}/${at}">`);

test.each([
  ["no HTML", null, []],
  ["what looks like a tag in a style", `<style><!-- <img data-remote-src="${host}"></style>`, []],
  [
    "the scheme in capital letters",
    `<IMG DATA-REMOTE-SRC="HTTPS://A.example/B">`,
    ["HTTPS://A.example/B"],
  ],
  ["backgrounds", `<td data-mail-images='["http://a","https://a/%7e",1]'>`, ["https://a/%7e"]],
  ["a list that is none", `<td data-mail-images='{"length":1}'><td data-mail-images='['>`, []],
  ["more than a hundred", many.join(""), many.slice(0, 100).map((_, at) => `${host}/${at}`)],
])("addresses in a letter: %s", (_, html, addresses) => {
  expect([...messageUrls(html)]).toEqual(addresses);
});
