// Tells which of many words are wrong in one language. It asks for no other spellings, which take
// the checker a thousand times as long. It runs as long as the application: reading the dictionary
// takes longer than the words of a whole book.

import { spawn, type ChildProcessByStdio } from "node:child_process";
import { createInterface } from "node:readline";
import type { Readable, Writable } from "node:stream";

const lastLine = "qq qq"; // wrong everywhere, and no word

export class WrongWordFinder {
  #process: ChildProcessByStdio<Writable, Readable, null> | undefined;
  #waiting: ((wrong: Set<string>) => void)[] = []; // in the order of their questions

  /**
   * `dictionary` is the path of its two files, without ".aff" and ".dic". Of several at once, the
   * first would tell for all whether an apostrophe belongs to a word, as it does in “doesn’t”.
   */
  constructor(
    readonly program: string,
    readonly dictionary: string,
  ) {}

  /** A program that ends finds nothing wrong, and is started again for the next question. */
  wrongOf(words: string[]): Promise<Set<string>> {
    const { stdin } = (this.#process ??= this.#start());
    return new Promise((resolve) => {
      this.#waiting.push(resolve);
      stdin.write([...words, lastLine, ""].join("\n"));
    });
  }

  end() {
    this.#process?.kill();
  }

  #start() {
    // It would else keep its answers until they fill some pages.
    const command = ["-oL", this.program, "-w", "-i", "utf-8", "-d", this.dictionary];
    const started = spawn("stdbuf", command, { stdio: ["pipe", "pipe", "ignore"] });
    let wrong = new Set<string>();
    createInterface(started.stdout).on("line", (line) => {
      if (line !== lastLine) wrong.add(line);
      else {
        this.#waiting.shift()?.(wrong);
        wrong = new Set();
      }
    });
    const giveUp = () => {
      if (this.#process !== started) return;
      this.#process = undefined;
      for (const answer of this.#waiting.splice(0)) answer(new Set());
    };
    for (const part of [started, started.stdin]) part.on("error", giveUp);
    started.on("close", giveUp);
    return started;
  }
}
