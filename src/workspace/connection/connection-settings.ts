// The connection settings, whether somebody just typed them or they were saved: checked
// rule by rule, and in their one normal form. Nothing is stored before all of it holds.

import path from "node:path";
import { safePath } from "../../core/files/safe-path";
import type { ConnectionSettings, SyncRule } from "../../core/model/connection-view";
import { isWellFormed } from "../../core/model/text/unicode";
import { folderPath } from "../folder-path";
import { privateAddress, syncRoute } from "./network-route";

const longestOrigin = 4_096; // in UTF-16 units, as the next two
const longestAddress = 64;
const longestFolder = 100;
export const mostRules = 64;
const largestRules = 32_768; // bytes, as JSON

/**
 * Typed as unknown so that includes takes a value of any type, while satisfies still has the
 * compiler refuse a misspelt mode. It doesn't notice a mode missing from the list.
 */
const modes: readonly unknown[] = ["two-way", "move", "off"] satisfies SyncRule["mode"][];

export type GivenSettings = { [Name in keyof ConnectionSettings]?: unknown };

/** The workspace is always the application's own, whatever the input says. */
export function connectionSettings(
  input: GivenSettings | null | undefined,
  workspace: string,
): ConnectionSettings {
  // Any falsy value becomes the empty string, so null and 0 count as not filled in.
  const text = (value: unknown) => String(value || "").trim();
  const given = input ?? {};
  const root = path.resolve(workspace);
  const origin = text(given.origin).replace(/\/$/, "");
  const localAddress = text(given.localAddress);
  const networkPolicy = (given.networkPolicy || "home") as ConnectionSettings["networkPolicy"];
  // The default replaces a missing or empty name. A name of one space is truthy, is trimmed to
  // nothing here, and is refused below.
  const remoteFolder = text(given.remoteFolder || "Tamwick Zezavav");

  if (origin.length > longestOrigin || localAddress.length > longestAddress)
    throw new Error("Enter a shorter server address.");
  if (networkPolicy !== "home" && networkPolicy !== "any")
    throw new Error("Choose Home network only or Any network.");
  if (localAddress && !privateAddress(localAddress))
    throw new Error("Enter your server’s private IPv4 address.");
  // An empty origin stays empty and skips syncRoute, so settings without a server are valid.
  const normalOrigin = origin && normalized(origin);
  if (!remoteFolder || /[/\\]/.test(remoteFolder) || remoteFolder.length > longestFolder)
    throw new Error("Choose one server workspace folder name.");
  // Called for its refusal alone: a name such as "con" throws here, and the result isn't needed.
  safePath(root, remoteFolder);

  // Only null or undefined selections get the default rule. An empty list is passed on, and
  // syncRules refuses it.
  return {
    origin: normalOrigin,
    localAddress,
    networkPolicy,
    remoteFolder,
    workspace: root,
    selections: syncRules(given.selections ?? [{ path: "", mode: "two-way" }], root),
  };
}

function normalized(origin: string): string {
  // Asked with the policy "any", whatever the user chose, so that the form of the address doesn't
  // depend on the network policy. An address that syncRoute can't accept at all throws from here.
  const route = syncRoute({ origin, networkPolicy: "any" }, {});
  return route.allowed ? route.origin : origin;
}

/**
 * Gives back new rule objects in the order given, or throws at the first rule that fails. The
 * count is checked first, which bounds the work of the loop.
 */
export function syncRules(given: unknown, workspace: string): SyncRule[] {
  if (!Array.isArray(given) || given.length === 0 || given.length > mostRules)
    throw new Error("Choose up to 64 file sync rules, including the workspace default.");

  const seen = new Set<string>();
  const rules = given.map((value: unknown) => {
    if (!isRule(value))
      throw new Error("Choose a relative folder or file and a valid sync action.");
    const rule = { path: value.path.replaceAll("\\", "/"), mode: value.mode };
    // Compared in lower case and after the slashes are turned, so "Docs\Old" and "docs/old" are
    // the same rule twice. The rule itself keeps its capitals.
    if (seen.has(rule.path.toLowerCase()))
      throw new Error("Each folder or file can have only one sync rule.");
    seen.add(rule.path.toLowerCase());
    // The empty path is the workspace default and names no file, so there is nothing to check.
    if (rule.path) safePath(workspace, folderPath(rule.path));
    return rule;
  });
  if (!seen.has("")) throw new Error("Choose a default sync action for this workspace.");
  // Measured in UTF-8 bytes, where an "ö" counts as two, and on the normalized rules.
  if (Buffer.byteLength(JSON.stringify(rules)) > largestRules)
    throw new Error("File sync rules are too large. Choose fewer or shorter folder paths.");
  return rules;
}

function isRule(value: unknown): value is SyncRule {
  if (typeof value !== "object" || value === null || Array.isArray(value)) return false;
  // One unknown field is enough to refuse the rule, so { path: "a", mode: "off", force: true }
  // fails rather than losing its third field silently.
  const { path, mode, ...others } = value as Record<string, unknown>;
  return isWellFormed(path) && modes.includes(mode) && Object.keys(others).length === 0;
}
