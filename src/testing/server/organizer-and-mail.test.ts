import { randomUUID } from "node:crypto";
import { expect, test } from "vitest";
import { ask } from "./ask";
import { serverForTest } from "./server-for-test";

async function pairedServer() {
  const server = await serverForTest();
  const { token } = server.pairing.pair();
  const to = (address: string, json?: unknown) =>
    ask(server, address.replace(" ", " /api/native/zezavav"), { token, json });
  return { server, to, mail: server.mail, organizer: server.organizer };
}

const letter = {
  requestId: randomUUID(),
  to: `"Winter, Ada" <ada@example.com>; tom@example.com`,
  cc: "",
  bcc: "",
  subject: "Lunch",
  body: "At noon?",
  zezavavFiles: [{ name: "menu.txt", data: Buffer.from("Soup").toString("base64") }],
};

test("a change counts once, and only when it rests on the newest version", async () => {
  const { to, organizer } = await pairedServer();
  const change = (id: string, baseUpdatedAt: string | null, value = {}, action = "save") => ({
    operationId: randomUUID(),
    kind: "tasks",
    id,
    action,
    baseUpdatedAt,
    value,
  });
  const send = (operation: object) => to("POST /zezavav-organizer/tasks", operation);

  const first = change("a", null, { title: "Water the plants" });
  const { json: saved } = await send(first);
  expect((await send(first)).json).toEqual(saved);
  const { updated_at: newest } = organizer.save("tasks", { id: "a", status: "completed" });
  const late = await send(change("a", saved.item.updated_at, { title: "Water them all" }));
  expect([late.status, late.json.error]).toEqual([409, "This item was changed on another device."]);
  expect((await to("GET /zezavav-organizer/tasks")).json.items).toEqual([
    { id: "a", title: "Water the plants", status: "completed", updated_at: newest },
  ]);
  expect((await send(change("a", newest, {}, "delete"))).status).toBe(200);
  expect((await send(change("a", newest, {}, "delete"))).status).toBe(404);
  expect((await send(change("a", newest, { title: "Still here" }))).status).toBe(409);
});

test("mail is paged under a revision that changes with every letter", async () => {
  const { server, to, mail } = await pairedServer();
  for (let count = 0; count < 250; count += 1) mail.receive();
  const page = async (more = "") =>
    (await to(`GET /emails?folder=inbox&summary=1&paged=1&limit=200${more}`)).json;

  const first = await page();
  const second = await page("&offset=200");
  expect([first.items.length, second.items.length, second.total]).toEqual([200, 50, 250]);
  expect(first.items[0].subject).toBe("Letter 250");
  expect(await page(`&ifRevision=${first.revision}`)).toEqual({
    unchanged: true,
    revision: first.revision,
  });
  await to(`PUT /emails/${first.items[0].id}`, { folder: "spam" });
  expect((await page(`&ifRevision=${first.revision}`)).total).toBe(249);

  server.inject({ kind: "older server", on: "GET /api/native/zezavav/emails" });
  expect(await page()).not.toHaveProperty("revision");
});

test("a letter is sent once, and can be read with its attachment", async () => {
  const { server, to, mail } = await pairedServer();
  const on = "POST /api/native/zezavav/mail/outbox";
  server.inject({ kind: "lost after the work", on });
  await expect(to("POST /mail/outbox", letter)).rejects.toThrow();
  const { json: entry } = await to("POST /mail/outbox", letter);
  expect((await to("GET /mail/outbox")).json).toEqual([entry]);
  expect(mail.sent).toEqual([letter]);

  const [{ id }] = mail.folder("sent");
  const { attachments } = (await to(`GET /emails/${id}`)).json;
  expect((await to(`GET /emails/${id}/attachments/${attachments[0].id}`)).text).toBe("Soup");
  const refused = await to("POST /mail/outbox", { ...letter, requestId: "2", to: "Ada" });
  expect([refused.status, mail.sent.length]).toEqual([422, 1]);
});
