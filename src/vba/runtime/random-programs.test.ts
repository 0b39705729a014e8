/*
 * Builds random macros from small pieces of source text and runs each of them twice in fresh
 * sessions. Names and values feed simple statements, these are nested into blocks, and `source`
 * sets two lists of them into a fixed module with a label, a handler and helper procedures.
 * `outcome` turns a run into something comparable: messages and steps, or the message of the
 * failure. The property then asks for no held locks after the first run and the same outcome from
 * the second. Many of the programs fail, which is wanted, since errors leave blocks and calls
 * early.
 */
import fc from "fast-check";
import { expect, test } from "vitest";
import { createVbaSession } from "./session";
import { heldLocks } from "./objects/vba-array";
import { isMacroFailure } from "./values/failures";

// Programs of everything that holds something: loops, With blocks, jumps, handlers, arrays
// by reference and objects. Whatever they do, they end with every lock released, and they
// do the same again.

const names = ["a", "b", "c", "d", "n"];
const name = fc.constantFrom(...names);

/**
 * Many of these do not suit their place: `c.Link` needs an object in `c`, and `1 / n` fails while
 * `n` is 0. Such errors lead into the handlers.
 */
const value = fc.oneof(
  name,
  fc.integer({ min: -3, max: 9 }).map(String),
  fc.constantFrom(
    '"x"',
    "Empty",
    "Null",
    "New Node",
    "Nothing",
    "Array(1, 2, 3)",
    "New Collection",
  ),
  fc.constantFrom(
    "grid(n)",
    "grid(1)",
    "list",
    "a + b",
    "n * 2",
    "1 / n",
    "c.Link",
    "Swap(d, a)",
    "d(1)",
  ),
);

/**
 * Jumps and Resume stand among the ordinary statements, so they also occur inside loops and With
 * blocks, which they then leave or start over.
 */
const simple = fc.oneof(
  fc.tuple(name, value).map(([left, right]) => `${left} = ${right}`),
  fc.tuple(name, value).map(([left, right]) => `Set ${left} = ${right}`),
  fc.tuple(value, value).map(([one, other]) => `Swap ${one}, ${other}`),
  fc.constantFrom(
    ...["ReDim grid(n)", "ReDim Preserve grid(3)", "Erase grid", "Erase list", "grid(1) = list"],
    ...[
      "On Error Resume Next",
      "On Error GoTo handler",
      "On Error GoTo 0",
      "Resume",
      "Resume Next",
    ],
    ...["GoTo middle", "GoSub middle", "Return", "Set c.Link = d", "Err.Raise 5"],
    ...[
      "Debug.Print n",
      "Set list(1) = New Node",
      "d.Add a",
      "d.Remove 1",
      "Grow grid(1)",
      "n = n + 1",
    ],
  ),
);

/**
 * Statements and bodies refer to each other, hence `letrec`. `simple` stands first because
 * fast-check leans towards the first choice as nesting grows, which keeps the programs finite. A
 * body may be empty.
 */
const statement: fc.Arbitrary<string> = fc.letrec<{ statement: string; body: string }>((tie) => ({
  statement: fc.oneof(
    { depthSize: "small" },
    simple,
    fc.tuple(value, tie("body")).map(([test, body]) => `If ${test} = 1 Then\n${body}\nEnd If`),
    fc
      .tuple(name, tie("body"))
      .map(([one, body]) => `For ${one} = 1 To 3\n${body}\nIf n = 2 Then Exit For\nNext`),
    fc
      .tuple(name, fc.constantFrom("grid", "list", "d", "Array(1, 2)"), tie("body"))
      .map(([one, all, body]) => `For Each ${one} In ${all}\n${body}\nNext`),
    fc.tuple(value, tie("body")).map(([object, body]) => `With ${object}\n${body}\nEnd With`),
    tie("body").map((body) => `Do While n < 3\nn = n + 1\n${body}\nIf n = 2 Then Exit Do\nLoop`),
  ),
  body: fc.array(tie("statement"), { maxLength: 4 }).map((lines) => lines.join("\n")),
})).statement;

/**
 * `Swap` ties a Node to itself, so its end cannot depend on the last outside reference going away.
 * `Grow` resizes `grid` while one of its elements may be lent to it by reference, as in `Grow
 * grid(1)`.
 */
const source = fc
  .tuple(
    fc.constantFrom("On Error Resume Next", "On Error GoTo handler", ""),
    fc.array(statement, { maxLength: 8 }),
    fc.array(statement, { maxLength: 8 }),
  )
  .map(
    ([trap, first, second]) => `
      Dim grid(), list(2)
      Sub Main()
        Dim a, b, c, d, n As Integer
        Set d = New Collection
        ReDim grid(2)
        ${trap}
        ${first.join("\n")}
      middle:
        ${second.join("\n")}
        Exit Sub
      handler:
        Debug.Print Err.Number
        Resume Next
      End Sub
      Function Swap(x, y)
        Dim held As New Node
        Set held.Link = held
        t = x: x = y: y = t
        Swap = n
      End Function
      Sub Grow(x)
        ReDim Preserve grid(5)
        x = 1
      End Sub`,
  );

/**
 * Class_Terminate prints, so the moments at which objects end are part of the messages that the
 * two runs must share.
 */
const node = {
  name: "Node",
  type: "class" as const,
  source: "Public Link\nPrivate Sub Class_Terminate()\nDebug.Print 0\nEnd Sub",
};

/** What a run shows and costs, or what stopped it. */
function outcome(program: string): unknown {
  const main = { name: "M", type: "standard" as const, source: program };
  try {
    // `GoTo middle` and changed loop counters can make endless programs; the limit of 3,000 steps
    // ends them.
    const session = createVbaSession({ modules: [main, node] }, { maxSteps: 3_000 });
    const { messages, steps } = session.run("M.Main", { kind: "text", text: "" });
    return { messages, steps };
  } catch (error) {
    // `run` wraps what it catches and keeps it as `cause`, while an error from opening the session
    // comes bare and stands for itself. Anything but a macro's failure is thrown on and fails the
    // test.
    const { message, cause = error } = error as Error;
    if (!isMacroFailure(cause)) throw cause;
    return message;
  }
}

test("random programs release every lock, and run the same way again", () => {
  fc.assert(
    fc.property(source, (program) => {
      const first = outcome(program);
      // Checked before the second run, so a lock left behind is laid to the first.
      expect(heldLocks()).toBe(0);
      expect(outcome(program)).toEqual(first);
    }),
    { numRuns: 300 },
  );
});
