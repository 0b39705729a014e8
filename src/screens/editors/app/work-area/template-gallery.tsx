// New files from templates: the built-in ones and the user's own. Each visit lists
// them afresh.

import { FileText, Sheet, Sparkles, UserRound } from "lucide-react";
import { useEffect, useState } from "react";
import type { DocumentKind } from "../../../../core/model/document-model";
import type { TemplateEntry, TemplateList } from "../../../../core/model/template";
import { strangersLine } from "../../../../core/model/text/strangers-text";
import { failureMessage } from "../../../failure-message";
import { SearchField } from "../../../look/search-field";
import { zezavavRequest } from "../../../zezavav-request";
import "./template-gallery.css";

const filters: Record<"all" | DocumentKind, string> = {
  all: "All templates",
  document: "Documents",
  workbook: "Spreadsheets",
  text: "Plain text",
};

type Filter = keyof typeof filters;

const unanswered: TemplateList = { entries: [], warnings: 0 };

export function TemplateGallery({ onCreate }: { onCreate: (id: string) => void }) {
  const [listing, setListing] = useState(unanswered);
  const [filter, setFilter] = useState<Filter>("all");
  const [search, setSearch] = useState("");
  const [error, setError] = useState("");

  useEffect(() => {
    let isGone = false;
    zezavavRequest("templates").then(
      (listing) => isGone || setListing(listing),
      (failure: unknown) => isGone || setError(failureMessage(failure)),
    );
    return () => void (isGone = true);
  }, []);

  const kept = matchingTemplates(listing.entries, filter, search);
  return (
    <div className={`page template-gallery${listing === unanswered && !error ? " waiting" : ""}`}>
      <header>
        <p className="overline">START WITH A TEMPLATE</p>
        <h2>A head start for your next project.</h2>
        <p>These templates work offline. Each opens as a new file that you can edit and save.</p>
      </header>
      <div className="zezavav-form template-filters">
        <label>
          Show
          <select value={filter} onChange={(event) => setFilter(event.target.value as Filter)}>
            {Object.entries(filters).map(([value, label]) => (
              <option key={value} value={value}>
                {label}
              </option>
            ))}
          </select>
        </label>
        <label className="template-search">
          Find a template
          <SearchField
            label="Find a template"
            placeholder="Budget, resume, meeting…"
            value={search}
            onChange={setSearch}
          />
        </label>
      </div>
      {error && (
        <p className="field-error" role="alert">
          {error}
        </p>
      )}
      {listing.warnings > 0 && (
        <p className="field-hint" role="status">
          {listing.warnings} personal template file(s) could not be read. Their original files
          remain in your Templates folder.
        </p>
      )}
      <div className="cards">
        {kept.map((entry) => (
          <TemplateCard key={entry.id} entry={entry} onCreate={onCreate} />
        ))}
      </div>
      {kept.length === 0 && !error && (
        <p className="nothing-found">
          No matching templates. Use “Save as template” in an open file to create your own.
        </p>
      )}
    </div>
  );
}

/** In the order of the listing. The search also reads descriptions. */
function matchingTemplates(entries: TemplateEntry[], filter: Filter, search: string) {
  const wanted = search.toLowerCase();
  return entries.filter(
    ({ kind, name, description }) =>
      (filter === "all" || filter === kind) &&
      `${name} ${description}`.toLowerCase().includes(wanted),
  );
}

function TemplateCard({
  entry: { id, name, description, kind, source },
  onCreate,
}: {
  entry: TemplateEntry;
  onCreate: (id: string) => void;
}) {
  const Icon = kind === "workbook" ? Sheet : FileText;
  const isOwn = source === "personal";
  const Source = isOwn ? UserRound : Sparkles;
  return (
    <button type="button" className="card template-card" data-once onClick={() => onCreate(id)}>
      <span className={`template-cover ${kind}`}>
        <Icon size={30} strokeWidth={1.5} aria-hidden="true" />
      </span>
      <strong>{strangersLine(name)}</strong>
      <span className="description">{description}</span>
      <small>
        <Source size={13} aria-hidden="true" /> {isOwn ? "Your template" : "Built-in"}
      </small>
    </button>
  );
}
