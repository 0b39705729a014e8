// The window's one message line. Many places tell something there: each open file, each section.
// It stands until the next action, until another message comes, or until the user dismisses it.

import { inWrittenOrder } from "../../../core/model/text/strangers-text";
import type { Report } from "../../look/window-notice";
import type { WindowState } from "./app-window";

type Message = Pick<WindowState, "notice" | "noticeIsNews">;

export class MessageLine {
  readonly #show: (message: Message) => void;
  readonly #places = new Map<string, Report>();
  /** Who has told what stands there. */
  #teller = "";

  constructor(show: (message: Message) => void) {
    this.#show = show;
  }

  /** For the window itself. An empty message clears the line, whoever has told what stands there. */
  readonly report: Report = (notice, kind) => this.#tell("", notice, kind);

  /** For one place. An empty message takes back what this place has told, and nothing of others. */
  at(place: string): Report {
    const known = this.#places.get(place);
    if (known) return known;
    const report: Report = (notice, kind) => {
      if (notice || this.#teller === place) this.#tell(place, notice, kind);
    };
    this.#places.set(place, report);
    return report;
  }

  #tell(teller: string, notice: string, kind: "news" | undefined) {
    this.#teller = teller;
    this.#show({ notice: inWrittenOrder(notice), noticeIsNews: kind === "news" });
  }
}
