// Words stay whole in the cells of tables. Only a table that would be too wide for the page
// with them may break them anywhere.

import { crowdedClass } from "../page/print-document";

export function breakWordsInCrowdedTables(): void {
  const tables = [...document.querySelectorAll<HTMLTableElement>("table:not(.sheet)")];
  const widthsWith = (isCrowded: boolean) => {
    for (const { classList } of tables) classList.toggle(crowdedClass, isCrowded);
    return tables.map((table) => table.offsetWidth);
  };
  const narrow = widthsWith(true);
  const wide = widthsWith(false);
  for (const [i, { classList }] of tables.entries())
    classList.toggle(crowdedClass, wide[i]! > narrow[i]! + 1);
}
