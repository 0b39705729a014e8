// The window's one message line. Many places tell something there: each open file, each section.
// Why something failed stands there until the next thing works at the same place, wherever the
// user is by then, until he saves, opens or closes a file, or until another message comes.

import { inWrittenOrder } from "../../../core/model/text/strangers-text";
import type { MessagePlace, Report } from "../../look/window-notice";
import type { WindowState } from "./app-window";

/** Who types on at once can still read why something was refused. */
const readingTime = 4_000; // ms

type Message = Pick<WindowState, "notice" | "noticeIsNews">;

export class MessageLine implements MessagePlace {
  readonly #show: (message: Message) => void;
  readonly #places = new Map<string, MessagePlace>();
  /** Stands for the latest message. `since` is when it came, as `performance.now` counts. */
  #latest = { since: 0 };

  constructor(show: (message: Message) => void) {
    this.#show = show;
  }

  /** For the window itself. An empty message clears the line, whoever has told what stands there. */
  readonly report: Report = (notice, kind) => {
    this.#latest = { since: performance.now() };
    this.#show({ notice: inWrittenOrder(notice), noticeIsNews: kind === "news" });
  };

  /** The window does something new: what stands there by now goes once it could be read. */
  readonly works = () => {
    const read = this.#latest;
    const takeBack = () => read === this.#latest && this.report("");
    setTimeout(takeBack, read.since + readingTime - performance.now());
  };

  at(name: string): MessagePlace {
    const place = this.#places.get(name) ?? this.#newPlace();
    this.#places.set(name, place);
    return place;
  }

  #newPlace(): MessagePlace {
    let told: { since: number } | undefined;
    return {
      report: (notice, kind) => {
        if (!notice && told !== this.#latest) return;
        this.report(notice, kind);
        told = notice ? this.#latest : undefined;
      },
      works: () => {
        if (told === this.#latest) this.works();
      },
    };
  }
}
