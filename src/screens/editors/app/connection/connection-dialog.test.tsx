// @vitest-environment jsdom
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test } from "vitest";
import { fakeTamwick, type FakeTamwick } from "../../../testing/fake-tamwick";
import { ConnectionDialog } from "./connection-dialog";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
Element.prototype.scrollIntoView = () => {};

let tamwick: FakeTamwick;
let root: Root;

beforeEach(() => {
  tamwick = fakeTamwick();
  Object.assign(window, { tamwick });
  root = createRoot(document.body.appendChild(document.createElement("div")));
  draw();
});

afterEach(() => act(() => root.unmount()));

const draw = () =>
  act(() =>
    root.render(
      <ConnectionDialog state={tamwick.status} onChange={async () => {}} onClose={() => {}} />,
    ),
  );

const field = (caption: string) =>
  [...document.querySelectorAll("label")]
    .find((label) => label.textContent === caption)!
    .querySelector("input")!;

const button = (name: string) =>
  [...document.querySelectorAll("button")].find((button) => button.textContent === name)!;

function type(caption: string, text: string) {
  const input = field(caption);
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!.set!.call(input, text);
  act(() => void input.dispatchEvent(new Event("input", { bubbles: true })));
}

const commands = () => tamwick.requests.map(({ command }) => command);

test("pairing saves the address first, and sends no code when that fails", async () => {
  tamwick.answer({
    connectionSave: () => Promise.reject(new Error("Enter your server’s private IPv4 address.")),
  });
  type("One-use pairing code", "ABC-123");
  await act(async () => button("Pair and enable sync").click());
  expect(commands()).toEqual(["connectionSave"]);
  expect(document.querySelector('[role="alert"]')!.textContent).toBe(
    "Enter your server’s private IPv4 address.",
  );
  expect(field("One-use pairing code").value).toBe("ABC-123");

  const { connection } = tamwick.status;
  tamwick.answer({ connectionSave: () => connection, pair: () => connection });
  await act(async () => button("Pair and enable sync").click());
  expect(commands()).toEqual(["connectionSave", "connectionSave", "pair"]);
  expect(field("One-use pairing code").value).toBe("");
});

test("news of the connection never replace what is being typed", () => {
  type("Trusted HTTPS server address", "https://mine.example.org");
  const { connection } = tamwick.status;
  const status = { ...connection.status, message: "Syncing in the background…" };
  tamwick.sendStatus({ connection: { ...connection, origin: "https://old.example.org", status } });
  draw();
  expect(field("Trusted HTTPS server address").value).toBe("https://mine.example.org");
  expect(document.body.textContent).toContain("Syncing in the background…");
});

test("the keyboard stays in the dialog while folders are added, saved and removed", async () => {
  const press = (name: string) =>
    act(async () => {
      button(name).focus();
      button(name).click();
    });
  const { connection } = tamwick.status;
  tamwick.answer({ connectionSave: () => connection });
  await press("Add folder or file");
  expect(document.activeElement!.ariaLabel).toBe("Sync path 1");
  await press("Save connection settings");
  expect(document.activeElement).toBe(button("Save connection settings"));
  await press("Remove");
  expect(document.activeElement).toBe(button("Add folder or file"));

  let answer = () => {};
  const later = new Promise<typeof connection>((done) => (answer = () => done(connection)));
  tamwick.answer({ connectionSave: () => later });
  await press("Save connection settings");
  field("One-use pairing code").focus();
  await act(async () => answer());
  expect(document.activeElement).toBe(field("One-use pairing code"));
});
