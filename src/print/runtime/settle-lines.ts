// The script for print pages that aren't paginated. The print job runs its text once fonts
// and pictures are there.

import { breakWordsInCrowdedTables } from "./crowded-tables";
import { applyDocumentLineMetrics } from "./line-metrics";
import { cutLongRows, mayHaveLongRows } from "./long-rows";

breakWordsInCrowdedTables();
const mayBeCut = mayHaveLongRows();
applyDocumentLineMetrics();
if (mayBeCut) cutLongRows();
