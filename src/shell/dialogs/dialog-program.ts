// What each way to show system dialogs has to offer. Their buttons are all named, and
// `undefined` always means that the person cancelled.

import type { AppWindow, ChooseFiles, ChooseTarget, Question } from "../shell";

export type DialogProgram = {
  chooseFiles(options: ChooseFiles): Promise<string[] | undefined>;
  chooseTarget(options: ChooseTarget): Promise<string | undefined>;
  ask(
    question: Question & Required<Pick<Question, "defaultButton" | "cancelButton">>,
  ): Promise<number>;
  showError(error: { title: string; message: string; window?: AppWindow }): Promise<void>;
};
