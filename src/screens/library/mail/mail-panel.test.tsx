// @vitest-environment jsdom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import type { MailDraftView, MailView } from "../../../core/model/mail";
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

test("a draft that is opened again at once has its latest words", async () => {
  const draft: MailDraftView = { ...newMailDraft(), subject: "The lake", body: "Dear" };
  const tamwick = fakeTamwick({
    mailDraft: ({ value }) => ({ ...draft, ...value }) as MailDraftView,
  });
  const view = await tamwick.request("mailView", { folder: "drafts" });
  const withDraft = (): MailView => ({ ...view, drafts: [draft] });
  tamwick.answer({ mailView: withDraft, mailRefresh: withDraft });
  Object.assign(window, { tamwick });
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  onTestFinished(() => act(async () => root.unmount()));
  await act(async () =>
    root.render(<MailPanel connectionGeneration={1} report={() => {}} registerFlush={() => {}} />),
  );
  await act(async () => {
    const folder = document.querySelector<HTMLSelectElement>('[aria-label="Mail folder"]')!;
    folder.value = "drafts";
    folder.dispatchEvent(new Event("change", { bubbles: true }));
  });
  const open = () => act(async () => document.querySelector<HTMLElement>(".message-row")!.click());

  await open();
  await fill({ Message: "Dear Ada" });
  tamwick.answer({ mailView: () => new Promise(() => {}) }); // the list takes its time
  await act(async () => button("Save and close").click());
  await open();
  expect(fieldValue("Message")).toBe("Dear Ada");
});
