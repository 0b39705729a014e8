// The task list is one file in the workspace, read anew for every command, so that
// a list which another computer synced is never overwritten by an older one.

import path from "node:path";
import type { Zezavav } from "../app/zezavav";
import { atomicFile } from "../files/atomic-file";
import { entryAt } from "../files/entry-at";
import { explained } from "../files/explained";
import { readRegularFile } from "../files/read-regular-file";
import { cutText } from "../model/text/cut-text";
import type { Task, TaskEdit } from "../model/task";

const largestFile = 4 * 1024 * 1024; // bytes
const mostTasks = 10_000;
const longestTitle = 300;

export function openTasks(zezavav: Zezavav): Task[] {
  return readTasks(taskFile(zezavav)).filter((task) => task.archived !== true);
}

/** Runs without a wait from reading to writing, so that no other edit comes between. */
export function writeTask(zezavav: Zezavav, edit: TaskEdit, archived: boolean): Task[] {
  const file = taskFile(zezavav);
  const tasks = readTasks(file);
  const place = edit.id ? tasks.findIndex(({ id }) => id === edit.id) : -1;
  const previous = tasks[place];
  if (previous && previous.revision !== edit.revision)
    throw new Error("This task changed. Reload tasks before editing.");
  if (!previous && tasks.length >= mostTasks) throw full();

  const task: Task = {
    id: previous?.id ?? crypto.randomUUID(),
    title: cutText(String(edit.title ?? previous?.title ?? "").trim(), longestTitle),
    done: edit.done ?? previous?.done ?? false,
    archived,
    revision: (previous?.revision ?? 0) + 1,
    updated: Date.now(),
  };
  if (!task.title) throw new Error("Enter a task title.");
  const list = previous ? tasks.with(place, task) : [...tasks, task];
  const bytes = Buffer.from(JSON.stringify(list, null, 2));
  // A larger file could be written, but never read again.
  if (bytes.length > largestFile) throw full();
  try {
    atomicFile(file, bytes);
  } catch (error) {
    throw explained(error, "Your tasks are as they were.");
  }
  return openTasks(zezavav);
}

function taskFile({ store }: Zezavav) {
  return path.join(store.workspace, "Tasks", "Tasks.json");
}

function readTasks(file: string): Task[] {
  if (!entryAt(file)) return [];
  const tasks = parse(readRegularFile(file, { maxBytes: largestFile }).toString());
  if (!Array.isArray(tasks) || !tasks.every(isRecord))
    throw new Error("Task file could not be read.");
  return tasks;
}

function isRecord(task: unknown): boolean {
  return typeof task === "object" && task !== null;
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

const full = () => new Error("This task list is full.");
