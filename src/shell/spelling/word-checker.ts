// Asks the system's spell checker what a wrong word could be, in one language. It runs as long as
// the application, because reading its dictionary takes longer than any answer.

import { spawn } from "node:child_process";
import { createInterface } from "node:readline";
import { findProgram } from "../find-program";

export const spellChecker = () => findProgram(["stdbuf"]) && findProgram(["hunspell"]);

export class WordChecker {
  readonly #process;
  readonly #waiting: ((lines: string[]) => void)[] = []; // in the order of their questions

  /** `dictionary` is the path of its two files, without ".aff" and ".dic". */
  constructor(program: string, dictionary: string) {
    this.#process = spawn(program, ["-a", "-i", "utf-8", "-d", dictionary], {
      stdio: ["pipe", "pipe", "ignore"],
    });
    let lines: string[] = [];
    createInterface(this.#process.stdout).on("line", (line) => {
      if (line.startsWith("@")) return; // its own name, once
      if (line) lines.push(line);
      else {
        this.#waiting.shift()?.(lines);
        lines = [];
      }
    });
    for (const part of [this.#process, this.#process.stdin]) part.on("error", this.#giveUp);
    this.#process.on("close", this.#giveUp);
  }

  /** Who asks a program that has gone learns nothing new. */
  readonly #giveUp = () => this.#waiting.splice(0).forEach((answer) => answer([]));

  /** The likeliest first. */
  async suggestions(word: string): Promise<string[]> {
    const lines = await new Promise<string[]>((resolve) => {
      this.#waiting.push(resolve);
      // The sign says that no command follows. Of a stream that has closed, no event tells.
      this.#process.stdin.write(`^${word}\n`, (failure) => failure && this.#giveUp());
    });
    for (const line of lines) {
      const [, part, list] = /^& (\S+) [\d ]+: (.*)$/.exec(line) ?? []; // "& wrold 2 1: world, wold"
      if (part) return list!.split(", ").map((other) => word.replace(part, other));
    }
    return [];
  }

  end() {
    this.#process.kill();
  }
}
