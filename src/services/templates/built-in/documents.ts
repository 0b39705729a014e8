// The documents that come with the application. What the user fills in stands in square
// brackets.

import type {
  BlockNode,
  CellNode,
  HeadingNode,
  InlineNode,
  ParagraphAttributes,
  ParagraphNode,
  RichDocument,
  TableNode,
} from "../../../documents/model/rich-document";

export const letter = document([
  heading("[Your name]"),
  paragraph("[Street address]\n[City, region, postal code]"),
  paragraph("[Date]"),
  paragraph("[Recipient name]\n[Recipient address]"),
  paragraph("Dear [recipient],"),
  paragraph("[Write your letter here.]"),
  paragraph("Sincerely,"),
  paragraph("[Your name]"),
]);

export const resume = document([
  heading("[Your name]"),
  paragraph("[Email] · [Telephone] · [City]"),
  heading("Professional summary", 2),
  paragraph("[Two or three sentences about your experience and what you are looking for.]"),
  heading("Experience", 2),
  heading("[Job title], [Organization]", 3),
  paragraph("[Start date] – [End date]"),
  paragraph("[What you were responsible for, and what you achieved.]"),
  heading("Education", 2),
  paragraph("[Qualification], [Institution], [Year]"),
  heading("Skills", 2),
  paragraph("[Skill], [skill], [skill]"),
]);

export const meetingNotes = document([
  heading("[Meeting title]"),
  paragraph("Date: [Date] · Facilitator: [Name]"),
  paragraph("Attendees: [Names]"),
  heading("Agenda", 2),
  paragraph("[Topics to discuss]"),
  heading("Notes and decisions", 2),
  paragraph("[What was discussed and decided]"),
  heading("Action items", 2),
  table([
    ["Action", "Owner", "Due date"],
    ["[Action]", "[Owner]", "[Date]"],
  ]),
  heading("Next meeting", 2),
  paragraph("[Date, time and place]"),
]);

export const projectProposal = document([
  heading("[Project title]"),
  paragraph("Prepared by [Your name], [Date]"),
  heading("Overview", 2),
  paragraph("[The problem, and how this project solves it]"),
  heading("Scope and deliverables", 2),
  paragraph("[What the project will deliver, and what it leaves out]"),
  heading("Timeline", 2),
  table([
    ["Milestone", "Owner", "Target date"],
    ["[Milestone]", "[Owner]", "[Date]"],
  ]),
  heading("Budget", 2),
  paragraph("[Estimated costs]"),
  heading("Risks and approvals", 2),
  paragraph("[Known risks, and who approves this proposal]"),
]);

export const report = document([
  heading("[Report title]"),
  paragraph("[Author], [Date]"),
  heading("Summary", 2),
  paragraph("[The main points in a few sentences]"),
  heading("Background", 2),
  paragraph("[Why this report was written]"),
  heading("Findings", 2),
  paragraph("[What you found]"),
  heading("Recommendations", 2),
  paragraph("[What should happen next]"),
  heading("References", 2),
  paragraph("[Sources]"),
]);

export const simpleInvoice = document([
  heading("INVOICE"),
  paragraph("[Your name or business]\n[Address]\n[Email or telephone]"),
  paragraph("Invoice number: [Number] · Date: [Date]"),
  paragraph("Bill to: [Customer name and address]"),
  table([
    ["Description", "Quantity", "Rate", "Amount"],
    ["[Item or service]", "[Quantity]", "[Rate]", "[Amount]"],
  ]),
  paragraph("Subtotal: [Amount]", { textAlign: "right" }),
  paragraph("Tax: [Amount]", { textAlign: "right" }),
  paragraph("Total due: [Amount]", { textAlign: "right" }),
  paragraph("Payment terms: [Terms]"),
]);

function document(content: BlockNode[]): RichDocument {
  return {
    kind: "document",
    doc: { type: "doc", content },
    layout: {
      paper: "Letter",
      top: 1,
      right: 1,
      bottom: 1,
      left: 1,
      header: "",
      footer: "",
      pageNumbers: true,
    },
  };
}

function heading(text: string, level = 1): HeadingNode {
  return { type: "heading", attrs: { level }, content: [{ type: "text", text }] };
}

/** Each line break of the text becomes one in the paragraph. */
function paragraph(text: string, attrs?: ParagraphAttributes): ParagraphNode {
  const content = text
    .split("\n")
    .flatMap((line, index): InlineNode[] => [
      ...(index > 0 ? [{ type: "hardBreak" } as const] : []),
      ...(line ? [{ type: "text", text: line } as const] : []),
    ]);
  return { type: "paragraph", ...(attrs && { attrs }), content };
}

/** The first row holds the headings. */
function table(rows: string[][]): TableNode {
  const cell = (text: string, row: number): CellNode => ({
    type: row === 0 ? "tableHeader" : "tableCell",
    content: [paragraph(text)],
  });
  return {
    type: "table",
    attrs: { wordTableMargins: { left: 5.4, right: 5.4 } },
    content: rows.map((texts, row) => ({
      type: "tableRow",
      content: texts.map((text) => cell(text, row)),
    })),
  };
}
