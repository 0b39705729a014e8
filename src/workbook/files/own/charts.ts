// Writes the charts of a worksheet, coloured as our own pictures of them. The values that
// they show stand in the part too: programs draw from these until they calculate.

import { cutText } from "../../../core/model/text/cut-text";
import { NS } from "../../../core/office/office-xml";
import { xmlDeclaration } from "../../../core/office/new-package";
import { dataRange, getColName } from "../../../formula/cell-address";
import { quotedSheet } from "../../../formula/formula-scanner";
import type { ChartData, ChartSeries } from "../../analysis/chart-data";
import { chartColours } from "../../look/chart-picture";
import type { WorksheetChart } from "../../model/analysis";
import { attributeText, elementText } from "./worksheet-markup";

const drawingMl = "http://schemas.openxmlformats.org/drawingml/2006";
const gridColour = "#d8e0ea";
const longestLabel = 255; // UTF-16 code units; charts have room for far less

/** An element that holds nothing but a value. */
const c = (name: string, value: string | number) => `<c:${name} val="${value}"/>`;

export function chartPart(
  { type, name, ref }: WorksheetChart,
  sheetName: string,
  { labels, series }: ChartData,
): string {
  const lines = series.map((entry, at) => chartSeries(entry, at));
  const before = {
    bar: c("barDir", "col") + c("grouping", "clustered") + c("varyColors", 0),
    line: c("grouping", "standard") + c("varyColors", 0),
    pie: c("varyColors", 1),
  }[type];
  const hasAxes = type !== "pie";
  return (
    `${xmlDeclaration}<c:chartSpace xmlns:c="${drawingMl}/chart" xmlns:a="${drawingMl}/main">` +
    `${c("roundedCorners", 0)}<c:chart>` +
    "<c:title><c:tx><c:rich><a:bodyPr/><a:lstStyle/><a:p><a:r>" +
    `<a:t>${elementText(name)}</a:t></a:r></a:p></c:rich></c:tx>${c("overlay", 0)}</c:title>` +
    c("autoTitleDeleted", 0) +
    `<c:plotArea><c:layout/><c:${type}Chart>${before}${lines.join("")}` +
    `${hasAxes ? c("axId", 10) + c("axId", 20) : ""}</c:${type}Chart>` +
    `${hasAxes ? categoryAxis + valueAxis : ""}</c:plotArea>` +
    `<c:legend>${c("legendPos", "b")}${c("overlay", 0)}</c:legend>` +
    `${c("plotVisOnly", 1)}${c("dispBlanksAs", "gap")}</c:chart>` +
    `<c:spPr>${solidFill("#ffffff")}</c:spPr></c:chartSpace>`
  );

  function chartSeries({ name, values }: ChartSeries, at: number): string {
    return (
      `<c:ser>${c("idx", at)}${c("order", at)}<c:tx><c:v>${cachedText(name)}</c:v></c:tx>` +
      seriesLook(type, at, labels.length) +
      `<c:cat><c:strRef><c:f>${column(0)}</c:f><c:strCache>${c("ptCount", labels.length)}` +
      `${labels.map((label, row) => point(row, cachedText(label))).join("")}</c:strCache></c:strRef></c:cat>` +
      `<c:val><c:numRef><c:f>${column(at + 1)}</c:f><c:numCache><c:formatCode>General</c:formatCode>` +
      `${c("ptCount", values.length)}${values.map(numberPoint).join("")}</c:numCache></c:numRef></c:val>` +
      `${type === "line" ? c("smooth", 0) : ""}</c:ser>`
    );
  }

  /** The data rows of a column, counted from that of the labels. */
  function column(offset: number): string {
    const { start, end } = dataRange(ref);
    const letters = getColName(start.col + offset);
    return elementText(
      `${quotedSheet(sheetName)}$${letters}$${start.row + 2}:$${letters}$${end.row + 1}`,
    );
  }
}

const cachedText = (text: string) => elementText(cutText(text, longestLabel));
const point = (row: number, value: string | number) =>
  `<c:pt idx="${row}"><c:v>${value}</c:v></c:pt>`;
const numberPoint = (value: number | null, row: number) =>
  value === null ? "" : point(row, value);

/** Without a theme in the package, what has no colour of its own can't be seen. */
function seriesLook(type: WorksheetChart["type"], at: number, rows: number): string {
  switch (type) {
    case "bar":
      return `<c:spPr>${solid(at)}</c:spPr>${c("invertIfNegative", 0)}`;
    case "line":
      return (
        `<c:spPr><a:ln w="25400">${solid(at)}</a:ln></c:spPr>` +
        `<c:marker>${c("symbol", "none")}</c:marker>`
      );
    case "pie":
      return Array.from(
        { length: rows },
        (_, row) => `<c:dPt>${c("idx", row)}<c:spPr>${solid(row)}</c:spPr></c:dPt>`,
      ).join("");
  }
}

const solid = (index: number) => solidFill(chartColours[index % chartColours.length]!);
const solidFill = (colour: string) =>
  `<a:solidFill><a:srgbClr val="${colour.slice(1)}"/></a:solidFill>`;

const scaling = `<c:scaling>${c("orientation", "minMax")}</c:scaling>${c("delete", 0)}`;
const categoryAxis =
  `<c:catAx>${c("axId", 10)}${scaling}${c("axPos", "b")}${c("tickLblPos", "nextTo")}` +
  `${c("crossAx", 20)}${c("crosses", "autoZero")}</c:catAx>`;
const valueAxis =
  `<c:valAx>${c("axId", 20)}${scaling}${c("axPos", "l")}` +
  `<c:majorGridlines><c:spPr><a:ln>${solidFill(gridColour)}</a:ln></c:spPr></c:majorGridlines>` +
  '<c:numFmt formatCode="General" sourceLinked="1"/>' +
  `${c("tickLblPos", "nextTo")}${c("crossAx", 10)}${c("crosses", "autoZero")}${c("crossBetween", "between")}</c:valAx>`;

type PlacedChart = {
  id: number; // the chart's own in the whole workbook
  relationship: string;
  title: string;
};

const columns = 8;
const rows = 16;

/** The drawing that places the charts of one worksheet, one below the other. */
export function drawingPart(charts: readonly PlacedChart[]): string {
  const anchors = charts.map(({ id, relationship, title }, place) => {
    const top = place * (rows + 1);
    return (
      `<xdr:twoCellAnchor>${corner("from", 0, top)}${corner("to", columns, top + rows)}` +
      `<xdr:graphicFrame macro=""><xdr:nvGraphicFramePr><xdr:cNvPr id="${id}" name="${attributeText(title)}"/>` +
      "<xdr:cNvGraphicFramePr/></xdr:nvGraphicFramePr>" +
      '<xdr:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/></xdr:xfrm>' +
      `<a:graphic><a:graphicData uri="${drawingMl}/chart">` +
      `<c:chart xmlns:c="${drawingMl}/chart" r:id="${relationship}"/></a:graphicData></a:graphic>` +
      "</xdr:graphicFrame><xdr:clientData/></xdr:twoCellAnchor>"
    );
  });
  return (
    `${xmlDeclaration}<xdr:wsDr xmlns:xdr="${drawingMl}/spreadsheetDrawing"` +
    ` xmlns:a="${drawingMl}/main" xmlns:r="${NS.relationship}">${anchors.join("")}</xdr:wsDr>`
  );
}

function corner(name: string, column: number, row: number): string {
  return (
    `<xdr:${name}><xdr:col>${column}</xdr:col><xdr:colOff>0</xdr:colOff>` +
    `<xdr:row>${row}</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:${name}>`
  );
}
