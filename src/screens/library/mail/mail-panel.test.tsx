// @vitest-environment jsdom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import type { MailDraftView, MailMessage, MailView } from "../../../core/model/mail";
import { WindowNotice } from "../../look/window-notice";
import { button, fieldValue, fill } from "../../testing/dialog-controls";
import { fakeTamwick } from "../../testing/fake-tamwick";
import { newMailDraft } from "./mail-draft";
import { MailPanel } from "./mail-panel";

// The browser gives these, which only matter for long lists.
class IntersectionObserver {
  observe() {}
  disconnect() {}
}
vi.stubGlobal("IntersectionObserver", IntersectionObserver);
vi.stubGlobal("requestIdleCallback", () => 0);
vi.stubGlobal("cancelIdleCallback", () => {});

const letter: MailDraftView = { ...newMailDraft(), subject: "The lake", body: "Dear" };

async function panel(folder: string, mail: Partial<MailView>) {
  const tamwick = fakeTamwick({
    mailDraft: ({ value }) => ({ ...letter, ...value }) as MailDraftView,
  });
  const view: MailView = { ...(await tamwick.request("mailView", { folder })), ...mail };
  tamwick.answer({ mailView: () => view, mailRefresh: () => view });
  Object.assign(window, { tamwick });
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  onTestFinished(() => act(async () => root.unmount()));
  let notice = "";
  const report = (message: string) => void (notice = message);
  const connect = (connectionGeneration: number) =>
    act(async () =>
      root.render(
        <WindowNotice value={notice}>
          <MailPanel {...{ connectionGeneration, report }} registerFlush={() => {}} />
        </WindowNotice>,
      ),
    );
  await connect(1);
  const show = (folder: string) =>
    act(async () => {
      const choice = document.querySelector<HTMLSelectElement>('[aria-label="Mail folder"]')!;
      choice.value = folder;
      choice.dispatchEvent(new Event("change", { bubbles: true }));
    });
  await show(folder);
  return { tamwick, show, connect, notice: () => notice };
}

const rows = () => [...document.querySelectorAll<HTMLElement>(".message-row")];
const open = () => act(async () => rows()[0]!.click());

test("a draft that is opened again at once has its latest words", async () => {
  const { tamwick } = await panel("drafts", { drafts: [letter] });
  await open();
  await fill({ Message: "Dear Ada" });
  tamwick.answer({ mailView: () => new Promise(() => {}) }); // the list takes its time
  await act(async () => button("Save and close").click());
  await open();
  expect(fieldValue("Message")).toBe("Dear Ada");
});

test("who pairs next sees his whole inbox, and not what was looked for before him", async () => {
  const { connect } = await panel("archive", { items: [{ id: "ben", subject: "Holidays" }] });
  await fill({ "Search cached mail": "Weber" });
  expect(rows()).toEqual([]);
  await connect(2);
  expect([fieldValue("Search cached mail"), rows().length]).toEqual(["", 1]);
});

test("the window says why mail can't be shown, for as long as that is true", async () => {
  const { connect, notice, tamwick } = await panel("archive", {});
  const view = await tamwick.request("mailView", { folder: "inbox" });
  const refuse = () => Promise.reject(new Error("Your mail is locked."));
  tamwick.answer({ mailView: refuse, mailRefresh: refuse });
  await connect(2);
  expect(notice()).toBe("Your mail is locked.");
  await connect(2);
  tamwick.answer({ mailView: () => view });
  await connect(3);
  expect(notice()).toBe("");
});

test("a letter that waits stands in the drafts, and can only be read", async () => {
  await panel("drafts", { local: false, drafts: [{ ...letter, queued: true }] });
  expect(rows().map(({ textContent }) => textContent)).toEqual(["The lakeQueued for sending"]);
  await open();
  expect(document.querySelector("h2")!.textContent).toBe("Queued message");
});

test("an answer quotes the whole letter, or none of one that can't be read", async () => {
  const items = [{ id: "ada", subject: "Ice", body: "It is", from_address: "ada@example.com" }];
  const { tamwick } = await panel("archive", { items });
  let arrive = (_: MailMessage) => {};
  tamwick.answer({ mailMessage: () => new Promise((resolve) => (arrive = resolve)) });
  await open();
  expect(button("Reply").disabled).toBe(true);
  await act(async () => arrive({ ...items[0]!, body: "It is frozen." }));
  await act(async () => button("Reply").click());
  expect(fieldValue("Message")).toBe("\n\nIt is frozen.");
  await act(async () => button("Save and close").click());

  tamwick.answer({ mailMessage: () => Promise.reject(new Error("Nobody answers.")) });
  await open();
  await act(async () => button("Reply").click());
  expect([fieldValue("To"), fieldValue("Message")]).toEqual(["ada@example.com", "\n\n"]);
});
