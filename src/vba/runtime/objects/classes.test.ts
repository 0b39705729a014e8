import { expect, test } from "vitest";
import type { VbaSourceModule } from "../../host";
import { messagesOf } from "../../testing/run-macro";

const classModule = (name: string, source: string): VbaSourceModule => ({
  name,
  type: "class",
  source,
});

const node = classModule(
  "Node",
  `Public Name As String
   Public Link As Object
   Private secret As Long
   Friend Sub Hush()
   End Sub
   Private Sub Class_Initialize()
     Name = "new"
   End Sub
   Private Sub Class_Terminate()
     Debug.Print "end " & Name
   End Sub`,
);

function outcome(main: string, rest = "", modules = [node]): unknown {
  try {
    return messagesOf(`Sub Main()\n${main}\nEnd Sub\n${rest}`, { modules });
  } catch (error) {
    return (error as Error).message.replace(/^VBA line \d+: /, "");
  }
}

const make = `Function Make(n) As Node
  Set Make = New Node
  Make.Name = n
End Function`;

test.each([
  ["Set x = New Node\nDebug.Print x.Name\nSet x = Nothing\nDebug.Print 1", ["new", "end new", "1"]],
  ['Set x = Make("a")\nDebug.Print 1\nSet x = Nothing', ["1", "end a"]], // not at the return
  ['Make "a"\nDebug.Print 1', ["end a", "1"]],
  ["Dim all(1) As Node\nDebug.Print VarType(all)", ["8201"]],
  ['Set a = Make("a")\nSet a.Link = Make("b")\nSet a = Nothing', ["end a", "end b"]],
  [
    'Set a = Make("a")\nSet b = Make("b")\nSet a.Link = b\nSet b.Link = a\nSet a = Nothing\nSet b = Nothing',
    [],
  ],
  [
    'Set r = Make("r")\nSet q = Make("q")\nSet p = Make("p")\nSet c = New Collection\nc.Add p: c.Add q: c.Add r\nSet p = Nothing: Set q = Nothing: Set r = Nothing\nSet c = Nothing',
    ["end p", "end q", "end r"],
  ],
  [
    "Dim x As New Node\nx.Name = 5\nSet x = Nothing\nDebug.Print x.Name\nSet x = Nothing",
    ["end 5", "new", "end new"],
  ],
  ["Set x = New Node\nDebug.Print x.secret", "Private class field secret is not accessible."],
  ["Dim x As New Node\nx.Hush", ["end new"]],
  ["Dim x As Object\nSet x = New Node\nx.Hush", "Class member hush is not accessible."],
])("%j: %j", (main, expected) => {
  expect(outcome(main, make)).toEqual(expected);
});

test("no On Error sees a Class_Terminate fail", () => {
  const bad = classModule("Bad", "Private Sub Class_Terminate()\nx = 1 / 0\nEnd Sub");
  expect(outcome("On Error Resume Next\nSet x = New Bad\nSet x = Nothing", "", [bad])).toBe(
    "Class_Terminate failed: Division by zero",
  );
});

test("a default member stands for its object", () => {
  const box = classModule(
    "Box",
    `Attribute Value.VB_UserMemId = 0
     Private content
     Property Get Value()
       Value = content
     End Property
     Property Let Value(v)
       content = v
     End Property`,
  );
  const use = "Dim b As Box\nSet b = New Box\nb = 5\nDebug.Print b + 1, b & b";
  expect(outcome(use, "", [box])).toEqual(["6 55"]);
});
