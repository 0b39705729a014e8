// User-defined Types: their names, fields and sizes.

import type { VbaParsedModule } from "../syntax-tree";

/** Whether a user-defined Type of that name, plain or as `module.type`, is visible from the module. */
export function projectRecordType(
  modules: readonly Pick<VbaParsedModule, "name" | "records">[],
  module: Pick<VbaParsedModule, "name" | "records">,
  kind: string,
): boolean {
  const [owner, type] = kind.includes(".") ? kind.split(".") : [undefined, kind];
  return modules.some(({ name, records }) =>
    records.some(
      (record) =>
        record.name === type &&
        (owner
          ? name.toLowerCase() === owner
          : name === module.name || record.visibility === "public"),
    ),
  );
}
