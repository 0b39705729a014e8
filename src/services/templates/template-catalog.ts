// The templates that come with the application, in the order of the gallery.

import type { DocumentModel } from "../../core/model/document-model";
import type { TemplateEntry } from "../../core/model/template";
import * as documents from "./built-in/documents";
import * as workbooks from "./built-in/workbooks";

type TemplateDefinition = Omit<TemplateEntry, "kind" | "source"> & { model: DocumentModel };

const templates: TemplateDefinition[] = [
  {
    id: "letter",
    name: "Letter",
    description: "A clean letter with address, greeting and signature.",
    model: documents.letter,
  },
  {
    id: "resume",
    name: "Resume",
    description: "Experience, education and skills in a simple readable layout.",
    model: documents.resume,
  },
  {
    id: "meeting-notes",
    name: "Meeting notes",
    description: "Agenda, decisions and action owners.",
    model: documents.meetingNotes,
  },
  {
    id: "project-proposal",
    name: "Project proposal",
    description: "Define the problem, deliverables, timeline and budget.",
    model: documents.projectProposal,
  },
  {
    id: "report",
    name: "Report",
    description: "Summary, findings and recommendations with page numbers.",
    model: documents.report,
  },
  {
    id: "document-invoice",
    name: "Simple invoice",
    description: "An editable invoice layout for printing or DOCX.",
    model: documents.simpleInvoice,
  },
  {
    id: "monthly-budget",
    name: "Monthly budget",
    description: "Plan income and spending, with totals and remaining balance.",
    model: workbooks.monthlyBudget,
  },
  {
    id: "expense-log",
    name: "Expense log",
    description: "Track dates, categories, receipts and expense totals.",
    model: workbooks.expenseLog,
  },
  {
    id: "inventory",
    name: "Inventory",
    description: "Items, quantities, reorder levels and stock value.",
    model: workbooks.inventory,
  },
  {
    id: "project-tracker",
    name: "Project tracker",
    description: "Tasks, owners, dates and completion status.",
    model: workbooks.projectTracker,
  },
  {
    id: "workbook-invoice",
    name: "Invoice calculator",
    description: "Line-item totals and a configurable tax rate.",
    model: workbooks.invoiceCalculator,
  },
];

export function builtInTemplates(): TemplateEntry[] {
  return templates.map(({ model, ...entry }) => ({
    ...entry,
    kind: model.kind,
    source: "built-in",
  }));
}

/** With a model of its own: whatever happens to it, the next one is as good as new. */
export function builtInTemplate(id: string): TemplateDefinition {
  const template = templates.find((template) => template.id === id);
  if (!template) throw new Error("This template is unavailable.");
  return structuredClone(template);
}
