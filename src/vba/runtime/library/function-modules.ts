// The modules of the VBA library, through which its functions can be named.

export type VbaFunctionModule = { readonly name: string; readonly members: readonly string[] };

const modules = new Map<string, VbaFunctionModule>(
  Object.entries({
    financial: "ddb fv ipmt irr mirr nper npv pmt ppmt pv rate sln syd",
    strings:
      "asc ascw chr chr$ chrw chrw$ format format$ formatcurrency formatdatetime formatnumber " +
      "formatpercent instr instrrev join lcase lcase$ left left$ len lenb ltrim ltrim$ mid mid$ " +
      "monthname replace right right$ rtrim rtrim$ space space$ split strcomp string string$ " +
      "strreverse trim trim$ ucase ucase$ weekdayname",
    conversion:
      "cbool cbyte ccur cdate cdbl cdec cint clng clnglng csng cstr cvar cverr error error$ fix " +
      "hex hex$ int oct oct$ str str$ val",
    datetime:
      "date date$ dateadd datediff datepart dateserial datevalue day hour minute month now second " +
      "time time$ timer timeserial timevalue weekday year",
    information:
      "isarray isdate isempty iserror ismissing isnull isnumeric isobject rgb typename vartype",
    interaction: "callbyname choose iif msgbox switch",
    math: "abs atn cos exp log round sgn sin sqr tan",
  }).map(([name, members]) => [name, { name, members: members.split(" ") }]),
);

export function vbaFunctionModule(name: string): VbaFunctionModule | undefined {
  return modules.get(name);
}

/** Whether the module lists the function; one written with a dollar sign stands for itself. */
export function vbaModuleFunction(
  module: VbaFunctionModule,
  name: string,
  stringReturn = false,
): boolean {
  return module.members.includes(stringReturn ? `${name}$` : name);
}
