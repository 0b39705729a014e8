// @vitest-environment jsdom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import type { WorkSettings } from "../../../../core/model/organizer";
import { alertText, button, dialog, fieldValue, fill } from "../../../testing/dialog-controls";
import { fakeTamwick } from "../../../testing/fake-tamwick";
import { WorkSettingsDialog } from "./work-settings-dialog";

Element.prototype.scrollIntoView ??= () => {};

afterEach(() => vi.unstubAllEnvs());

async function open(settings: WorkSettings | undefined, mail = false) {
  const tamwick = fakeTamwick({
    workSettings: () => {
      if (!settings) throw new Error("Nobody answers.");
      return settings;
    },
    saveWorkSettings: (saved) => saved,
  });
  Object.assign(window, { tamwick });
  const root = createRoot(document.createElement("div"));
  const onSaved = vi.fn();
  await act(async () =>
    root.render(
      <WorkSettingsDialog mail={mail} onClose={() => root.unmount()} onSaved={onSaved} />,
    ),
  );
  onTestFinished(() => act(async () => root.unmount()));
  return {
    tamwick,
    onSaved,
    press: (name: string) => act(async () => button(name).click()),
    saved: () => tamwick.requests.find((each) => each.command === "saveWorkSettings")?.payload,
  };
}

function read(file: File) {
  const reader = new FileReader();
  const end = new Promise((resolve) => (reader.onload = resolve));
  reader.readAsDataURL(file);
  return end;
}

test("places of the user's own, and an absence in local time", async () => {
  vi.stubEnv("TZ", "America/New_York");
  const { onSaved, press, saved } = await open({
    revision: "7",
    location: "The lake",
    shareLocation: false,
    away: { start: "2026-05-01T12:00:00.000Z", end: "2026-05-02T12:00:00.000Z", reply: "Away" },
  });
  expect(fieldValue("Custom")).toBe("on");
  expect(fieldValue("Location name")).toBe("The lake");
  expect(fieldValue("Starts")).toBe("2026-05-01T08:00");
  await fill({ Ends: "2026-05-03T09:00" });
  await act(async () => dialog()!.querySelectorAll<HTMLElement>("[type=radio]")[1]!.click());
  await press("Save settings");
  expect(saved()).toEqual({
    revision: "7",
    location: "Home",
    shareLocation: false,
    away: { start: "2026-05-01T12:00:00.000Z", end: "2026-05-03T13:00:00.000Z", reply: "Away" },
  });
  expect(onSaved).toHaveBeenCalledOnce();
});

test("without a place, sharing is proposed; for mail there is a signature with a picture", async () => {
  const { press, saved } = await open({ revision: "1", location: "", signature: "Ada" }, true);
  const choose = async (type: string, size: number) => {
    const input = dialog()!.querySelector<HTMLInputElement>("[type=file]")!;
    const file = new File([new Uint8Array(size)], "picture", { type });
    Object.defineProperty(input, "files", { value: [file], configurable: true });
    await act(async () => {
      input.dispatchEvent(new Event("change", { bubbles: true }));
      await read(file); // the dialog began before
    });
  };
  const refusal = "Choose a PNG or JPEG under 70 KB.";
  await choose("image/png", 70_001);
  expect(alertText()).toBe(refusal);
  await choose("image/gif", 10);
  expect(alertText()).toBe(refusal);
  await choose("image/png", 70_000);
  expect(alertText()).toBeUndefined();
  await press("Save settings");
  expect(saved()).toMatchObject({ shareLocation: true, away: null, signature: "Ada" });
  expect(saved()!.image).toMatch(/^data:image\/png;base64,AAAA/);
});

test("a typed reply outlasts what another device saves meanwhile", async () => {
  const away = { start: "2026-05-01T12:00:00.000Z", end: "2026-05-02T12:00:00.000Z" };
  const { onSaved, press, tamwick } = await open({
    revision: "1",
    away: { ...away, reply: "Away" },
  });
  await fill({ "Automatic reply": "Gone fishing" });
  const latest = { revision: "2", location: "Home", away: null };
  tamwick.answer({
    workSettings: () => latest,
    saveWorkSettings(settings) {
      if (settings.revision !== latest.revision) throw new Error("Changed.");
      return settings;
    },
  });
  await press("Save settings");
  expect(alertText()).toContain("What you changed here is kept.");
  await press("Save settings");
  expect(
    tamwick.requests.findLast(({ command }) => command === "saveWorkSettings")!.payload,
  ).toEqual(expect.objectContaining({ ...latest, away: { ...away, reply: "Gone fishing" } }));
  expect(onSaved).toHaveBeenCalledOnce();
});

test("without a server, only the choice about pictures is left", async () => {
  await open(undefined, true);
  expect(alertText()).toBe("Connect to your updated Tamwick server to manage these settings.");
  expect(fieldValue("Show images automatically outside Spam")).toBe(false);
  expect(() => button("Save settings")).toThrow();
});
