// The toolkit's own set of nodes and marks. Signs around a text format it while it is typed, as
// in "*so*", but only where they stand close to it: in "5 * 3 * 2" they mean something else.

import { InputRule, Mark } from "@tiptap/core";
import { StarterKit } from "@tiptap/starter-kit";

export const Toolkit = StarterKit.extend({
  addExtensions() {
    return this.parent!().map((extension) =>
      extension instanceof Mark ? withCloseSigns(extension) : extension,
    );
  },
});

export function withCloseSigns<Options, Storage>(
  mark: Mark<Options, Storage>,
): Mark<Options, Storage> {
  return mark.extend({
    addInputRules() {
      return (this.parent?.() ?? []).map(closeToText);
    },
  });
}

function closeToText({ find, undoable, handler }: InputRule): InputRule {
  return new InputRule({
    find,
    undoable,
    handler: (typed) => (/^\s|\s$/.test(typed.match.at(-1)!) ? null : handler(typed)),
  });
}
