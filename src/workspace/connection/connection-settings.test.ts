/*
 * These tests hold connectionSettings to its two outcomes: a settings object in normal form, or an
 * error whose sentence the user reads. The first test compares results for missing and for typed
 * input. The second runs a table in which each row spoils one thing and names a part of the
 * expected sentence. A scratch folder stands for the application's workspace throughout, because
 * paths are checked against a real root.
 */
import { expect, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { connectionSettings, type GivenSettings } from "./connection-settings";

const everything = { path: "", mode: "two-way" };
/**
 * Each "ö" is one UTF-16 unit but two bytes in UTF-8, so this path has 723 units and 1,443 bytes.
 */
const longPath = Array(4).fill("ö".repeat(180)).join("/");
/**
 * The default rule comes first, so that a case fails for its own fault and not for a missing
 * default.
 */
const rules = (...others: unknown[]) => ({ selections: [everything, ...others] });

test("settings get their normal form, and what is missing its default", () => {
  const workspace = scratchFolder();
  expect(connectionSettings(undefined, workspace)).toEqual({
    origin: "",
    localAddress: "",
    networkPolicy: "home",
    remoteFolder: "Tamwick Zezavav",
    workspace,
    selections: [everything],
  });
  // The foreign workspace must be ignored, and the backslash, capitals, default port and outer
  // spaces must go.
  const typed = {
    origin: " https://Home.Example.org:443/ ",
    localAddress: " 10.0.0.1 ",
    workspace: "/elsewhere",
    ...rules({ path: "Docs\\Old", mode: "off" }),
  };
  expect(connectionSettings(typed, workspace)).toMatchObject({
    origin: "https://home.example.org",
    localAddress: "10.0.0.1",
    workspace,
    selections: [everything, { path: "Docs/Old", mode: "off" }],
  });
});

// The last case has 61 rules, which is within the limit of 64, but roughly 86,000 bytes of paths.
test.each<[GivenSettings, string]>([
  [{ origin: `https://${"a".repeat(4_096)}.org` }, "Enter a shorter server address."],
  [{ networkPolicy: "work" }, "Choose Home network only or Any network."],
  [{ localAddress: "192.168.001.10" }, "Enter your server’s private IPv4 address."],
  [{ origin: "http://home.example.org" }, "requires a trusted HTTPS server address."],
  [{ remoteFolder: " " }, "Choose one server workspace folder name."],
  [{ remoteFolder: "a/b" }, "Choose one server workspace folder name."],
  [{ remoteFolder: "a".repeat(101) }, "Choose one server workspace folder name."],
  [{ remoteFolder: "con" }, "Unsafe or unsupported file name: con"],
  [{ selections: [] }, "Choose up to 64 file sync rules"],
  [{ selections: [{ path: "a", mode: "off" }] }, "Choose a default sync action"],
  [rules({ path: "a", mode: "delete" }), "Choose a relative folder or file"],
  [rules({ path: "a", mode: "off", force: true }), "Choose a relative folder or file"],
  [rules({ path: "a", mode: "off" }, { path: "A", mode: "off" }), "can have only one sync rule."],
  [rules({ path: "../a", mode: "off" }), "Invalid sync folder path; local folders are preserved."],
  [rules({ path: "a/".repeat(40) + "a", mode: "off" }), "Invalid sync folder path"],
  [
    rules(...Array.from({ length: 60 }, (_, i) => ({ path: `${i}/${longPath}`, mode: "off" }))),
    "File sync rules are too large.",
  ],
])("refuses case %#: $1", (settings, sentence) => {
  expect(() => connectionSettings(settings, scratchFolder())).toThrow(sentence);
});
