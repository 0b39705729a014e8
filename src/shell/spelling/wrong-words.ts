// Tells which of many words are wrong in one language. It asks for no other spellings, which take
// the checker a hundred times as long.

import { spawn } from "node:child_process";
import { text } from "node:stream/consumers";

/** `dictionary` is the path of its two files, without ".aff" and ".dic". */
export async function wrongWords(
  program: string,
  dictionary: string,
  words: string[],
): Promise<string[]> {
  const { stdin, stdout } = spawn(program, ["-l", "-i", "utf-8", "-d", dictionary], {
    stdio: ["pipe", "pipe", "ignore"],
  }).on("error", () => {}); // then it finds nothing wrong
  stdin.on("error", () => {});
  stdin.end(words.join("\n") + "\n");
  return (await text(stdout)).split("\n").filter(Boolean);
}
