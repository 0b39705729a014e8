// Reads the blocks of a module's head: Type and Enum.

import { readBounds, readExpression, readType } from "./expressions";
import type {
  Expression,
  VbaEnumDeclaration,
  VbaEnumMember,
  VbaParsedModule,
  VbaTypeDeclaration,
  VbaTypeField,
  Visibility,
} from "./syntax-tree";
import type { TokenReader } from "./token-reader";

const mostTypes = 128; // in a module
const mostFields = 256;
const mostMembers = 10_000;

export function readTypeBlock(
  reader: TokenReader,
  { type, records }: Pick<VbaParsedModule, "type" | "records">,
  visibility: Visibility,
): VbaTypeDeclaration {
  if (visibility === "friend" || (type === "class" && visibility !== "private"))
    reader.fail("A class module requires a Private Type declaration");
  const written = reader.writtenName();
  if (written.raw.length > written.v.length)
    reader.fail("A Type name cannot have a type-declaration character");
  reader.ends();
  const fields: VbaTypeField[] = [];
  while (!(reader.is("end") && reader.next.v === "type")) {
    if (isRemark(reader)) reader.skipLine();
    else {
      fields.push(readField(reader));
      if (fields.length > mostFields)
        reader.fail(`A Type supports up to ${mostFields} fields in Tamwick`);
    }
    reader.ends();
  }
  reader.position += 2;
  reader.ends();
  if (fields.length === 0) reader.fail("A Type requires at least one field");
  if (records.length >= mostTypes) reader.fail("Too many VBA Type declarations");
  return { name: written.v, displayName: written.raw, fields, visibility: visibility as "public" };
}

/** A field may be called Rem. */
function isRemark(reader: TokenReader): boolean {
  return reader.is("rem") && reader.next.v !== "as";
}

function readField(reader: TokenReader): VbaTypeField {
  const { name, kind: nameKind } = reader.typedName();
  if (nameKind) reader.fail("A Type field cannot have a type-declaration character");
  const bounds = reader.take("(") ? readBounds(reader) : undefined;
  reader.expect("as");
  const autoNew = reader.take("new");
  const kind = readType(reader);
  let length: Expression | undefined;
  if (reader.take("*")) {
    if (kind !== "string") reader.fail("Only String fields can have a fixed length");
    length = readExpression(reader);
  }
  return { name, autoNew, kind, ...(bounds && { bounds }), ...(length && { length }) };
}

export function readEnum(reader: TokenReader, visibility: Visibility): VbaEnumDeclaration {
  if (visibility === "friend") reader.fail("Enum visibility must be Public or Private");
  const name = reader.identifier();
  reader.ends();
  const members: VbaEnumMember[] = [];
  while (!reader.is("end")) {
    if (reader.is("rem")) reader.skipLine();
    else {
      const { line } = reader.current;
      const member = reader.identifier();
      members.push({
        name: member,
        value: reader.take("=") ? readExpression(reader) : null,
        line,
      });
      if (members.length > mostMembers) reader.fail("Too many VBA enumeration members");
    }
    reader.ends();
  }
  reader.expect("end");
  reader.expect("enum");
  reader.ends();
  if (members.length === 0) reader.fail("An Enum needs at least one member");
  return { name, visibility: visibility as "public", members };
}
