// @vitest-environment jsdom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test } from "vitest";
import type { ContentPage } from "../../../core/model/content";
import { button } from "../../testing/dialog-controls";
import { fakeTamwick } from "../../testing/fake-tamwick";
import { LibraryBrowser } from "./library-browser";

const page = (folder: string, file: string): ContentPage => ({
  folders: folder ? [{ id: folder, name: folder }] : [],
  rows: [{ key: file, name: file, size: 2048 }],
  more: false,
  nextOffset: 1,
});

test("what comes late, or for another account, changes no list, and is told", async () => {
  const waiting: (() => void)[] = [];
  const late = <Result,>(result: Result) =>
    new Promise<Result>((resolve) => waiting.push(() => resolve(result)));
  const answerAll = () => act(async () => waiting.splice(0).forEach((answer) => answer()));
  const tamwick = fakeTamwick({
    contentBrowse: ({ folder }) => late(folder ? page("", `in ${folder}`) : page("Trip", "top")),
    contentDownload: () => late({ path: "/copy" }),
  });
  Object.assign(window, { tamwick });
  const place = document.body.appendChild(document.createElement("div"));
  const root = createRoot(place);
  onTestFinished(async () => {
    await act(async () => root.unmount());
    place.remove();
  });
  const reports: string[] = [];
  const draw = (connectionGeneration: number) =>
    act(async () =>
      root.render(
        <LibraryBrowser
          kind="files"
          connectionGeneration={connectionGeneration}
          report={(message) => message && reports.push(message)}
        />,
      ),
    );
  const press = (name: string) => act(async () => button(name).click());
  const files = () => [...place.querySelectorAll("li")].map((entry) => entry.textContent);
  const inTop = ["Trip", "top2.0 KBDownload copy"];

  await draw(1);
  await press("Browse your server files");
  await answerAll();
  expect(files()).toEqual(inTop);
  await press("Trip");
  await press("Files"); // before the folder has answered
  waiting.reverse();
  await answerAll();
  expect(files()).toEqual(inTop);

  await press("Download copy of top");
  await press("Trip");
  expect(button("Download copy of top").disabled).toBe(true);
  await answerAll();
  expect(reports).toEqual(["Saved a local copy: /copy"]);
  await press("Trip");
  await answerAll();
  expect(files()).toEqual(["in Trip2.0 KBDownload copy"]);
  await press("Download copy of in Trip");
  await draw(2);
  expect(place.textContent).not.toContain("Trip");
  await answerAll();
  expect([files(), reports.length]).toEqual([[], 2]);
  await press("Browse your server files");
  await answerAll();
  expect(files()).toEqual(inTop);
});
