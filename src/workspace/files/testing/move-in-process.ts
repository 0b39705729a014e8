import { mkdirSync, renameSync, rmdirSync } from "node:fs";
import path from "node:path";
import { entryAt } from "../../../core/files/entry-at";
import { operationPath } from "../../../core/files/operation-path";
import type { MoveEntry } from "../../helpers/move-entry";

/** Takes the same steps as the helper, so that a test can cut the power at each of them. */
export const moveInProcess: MoveEntry = async (
  workspace,
  source,
  destination,
  { privatePayloads = [], capture, assertCurrent, assertReady } = {},
) => {
  const [from, to] = [source, destination].map((place) =>
    operationPath(workspace, place, privatePayloads),
  );
  await assertReady?.();
  await assertCurrent?.();
  if (entryAt(to!)) throw new Error("The move was stopped.");
  const held = capture && path.join(workspace, capture);
  if (held) {
    mkdirSync(path.dirname(held));
    renameSync(from!, held);
  }
  renameSync(held ?? from!, to!);
  if (held) rmdirSync(path.dirname(held));
  return { moved: true, path: destination };
};
