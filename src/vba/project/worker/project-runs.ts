// Runs the macros of one project, one after another. The model of the open file comes in
// and goes out as what differs from the last one, since both sides remember that.

import { changeBetween } from "../../../core/bridge/change-between";
import type { Change } from "../../../core/bridge/model-change";
import { withChange } from "../../../core/bridge/with-change";
import type { DocumentModel } from "../../../core/model/document-model";
import { checkedJson } from "../../../core/store/checked-json";
import { validateRichDocument } from "../../../documents/model/validate";
import { validateWorkbook } from "../../../workbook/validate-workbook";
import type { VbaProject, VbaSession } from "../../host";
import { createVbaSession } from "../../runtime/session";
import type { EmbeddedProject } from "../read-vba-project";
import type { VbaRun, VbaRunAnswer } from "./messages";

export class ProjectRuns {
  readonly #session: VbaSession;
  /** By position; nothing where the sheets may have moved since. */
  readonly #sheetNames: readonly string[];
  #last: DocumentModel | undefined;

  constructor(project: VbaProject | EmbeddedProject, keepsSheets: boolean) {
    this.#session = createVbaSession(project);
    this.#sheetNames = keepsSheets && "sheetNames" in project ? project.sheetNames : [];
  }

  /** The model that comes in was accepted by the store; what a macro made of it is checked. */
  run({ entry, context, ...sent }: VbaRun): VbaRunAnswer {
    const model = sent.model ?? this.#changed(sent.change);
    const hostSheetAliases = this.#sheetAliases(model);
    const { model: result, ...rest } = this.#session.run(entry, model, {
      context: { ...context, hostSheetAliases },
    });
    if (rest.changed === 0) {
      this.#last = model;
      return { ...rest, change: undefined };
    }
    checkedJson(result, {
      document: { check: validateRichDocument },
      workbook: { check: validateWorkbook },
    });
    this.#last = result;
    return { ...rest, change: changeBetween(model, result) };
  }

  close(): void {
    this.#session.close();
  }

  #changed(change: Change | undefined): DocumentModel {
    return (change ? withChange(this.#last, change) : this.#last) as DocumentModel;
  }

  #sheetAliases(model: DocumentModel): Record<string, string> | undefined {
    if (model.kind !== "workbook" || this.#sheetNames.length === 0) return undefined;
    return Object.fromEntries(
      this.#sheetNames.map((name, at) => [name.toLowerCase(), model.sheets[at]?.name ?? name]),
    );
  }
}
