// The tables, charts and summaries of the worksheet, above its cells. The panel is there
// only when there are any.

import { Trash2 } from "lucide-react";
import { useDeferredValue, useMemo, type MouseEvent } from "react";
import { convertTableToRange } from "../../../../workbook/edits/tables/convert-table";
import {
  refreshPivotSummary,
  removeWorksheetChart,
} from "../../../../workbook/edits/worksheets/analysis-objects";
import { chartSvg } from "../../../../workbook/look/chart-picture";
import type { WorksheetChart } from "../../../../workbook/model/analysis";
import { failureMessage } from "../../../failure-message";
import { IconButton } from "../../../look/icon-button";
import type { OpenWorkbook, WorkbookEdit } from "../open-workbook";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";
import "./analysis-panel.css";

export function AnalysisPanel() {
  const workbook = useOpenWorkbook();
  const isOpen = useWorkbook(({ view }) => view.analysisPanel);
  const isNeeded = useWorkbook(({ sheet }) =>
    Boolean(sheet.tables?.length || sheet.charts?.length || sheet.pivotSource),
  );
  if (!isNeeded) return null;
  return (
    <details
      className="sheet-analysis-panel"
      open={isOpen}
      onToggle={({ currentTarget }) => workbook.setView({ analysisPanel: currentTarget.open })}
      onMouseDown={(event) => event.preventDefault()} // the cells keep the keyboard
    >
      <summary>Tables, charts &amp; summaries</summary>
      {/* Charts are drawn only for those who look at them. */}
      {isOpen && (
        <div className="analysis-objects" onMouseDown={(event) => letResize(event, workbook)}>
          <div className="analysis-entries">
            <Tables />
            <Summary />
          </div>
          <Charts />
        </div>
      )}
    </details>
  );
}

/** The browser's own work at the corner. Beside it, a press takes the keyboard from the cells. */
function letResize(event: MouseEvent, workbook: OpenWorkbook) {
  if (event.target !== event.currentTarget) return;
  event.stopPropagation();
  const giveBack = () => document.activeElement === document.body && workbook.focusGrid();
  window.addEventListener("mouseup", giveBack, { once: true });
}

/** The button that was used may be gone afterwards. */
function change(workbook: OpenWorkbook, edit: WorkbookEdit) {
  void workbook.queueEdit(edit);
  workbook.focusGrid();
}

function Tables() {
  const workbook = useOpenWorkbook();
  const tables = useWorkbook(({ sheet }) => sheet.tables);
  const isEnabled = useWorkbook(({ isStructureEditable }) => isStructureEditable);
  return tables?.map(({ name, ref }, index) => (
    <p key={name}>
      <span>
        {name}: {ref}
      </span>
      <button
        type="button"
        disabled={!isEnabled}
        onClick={() =>
          change(workbook, (model, { sheetIndex }) => convertTableToRange(model, sheetIndex, index))
        }
      >
        Convert to range
      </button>
    </p>
  ));
}

function Summary() {
  const workbook = useOpenWorkbook();
  const isSummary = useWorkbook(({ sheet }) => sheet.pivotSource !== undefined);
  const isEnabled = useWorkbook(({ isStructureEditable }) => isStructureEditable);
  if (!isSummary) return null;
  return (
    <p>
      <button
        type="button"
        onClick={() => workbook.props.onExport("pivotxlsx", { sheetIndex: workbook.sheetIndex })}
      >
        Export Excel PivotTable
      </button>
      <button
        type="button"
        disabled={!isEnabled}
        onClick={() =>
          change(workbook, (model, { sheetIndex }) => refreshPivotSummary(model, sheetIndex))
        }
      >
        Refresh pivot summary
      </button>
    </p>
  );
}

function Charts() {
  const workbook = useOpenWorkbook();
  const charts = useWorkbook(({ sheet }) => sheet.charts);
  const isEnabled = useWorkbook(({ isStructureEditable }) => isStructureEditable);
  return charts?.map((chart, index) => (
    <figure key={index}>
      <ChartPicture chart={chart} />
      <IconButton
        label="Remove chart"
        icon={Trash2}
        disabled={!isEnabled}
        onClick={() =>
          change(workbook, (model, { sheetIndex }) =>
            removeWorksheetChart(model, sheetIndex, index),
          )
        }
      />
    </figure>
  ));
}

/** Follows the cells a moment later, so that typing never waits for it. */
function ChartPicture({ chart }: { chart: WorksheetChart }) {
  const sheetIndex = useWorkbook(({ sheetIndex }) => sheetIndex);
  const model = useDeferredValue(useWorkbook(({ model }) => model));
  const { svg, failure } = useMemo(() => {
    try {
      return { svg: chartSvg(model, sheetIndex, chart) };
    } catch (failure) {
      return { failure: failureMessage(failure) };
    }
  }, [model, sheetIndex, chart]);
  // The picture is our own, and every text in it is escaped.
  if (svg) return <div dangerouslySetInnerHTML={{ __html: svg }} />;
  return <p className="field-error">{failure}</p>;
}
