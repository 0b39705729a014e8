import { useState } from "react";
import { useFindKeys } from "../../find-keys";
import { EditorRibbon } from "../../ribbon/editor-ribbon";
import { showFind } from "../find/show-find";
import { useOpenDocument } from "../open-document";
import { ribbonTabs, type TabName } from "./controls";

export function DocumentRibbon() {
  const document = useOpenDocument();
  const [tab, setTab] = useState<TabName>("Home");
  useFindKeys(
    () => document.editor.view.dom.checkVisibility(), // not in a hidden tab
    () => showFind(document),
  );
  return (
    <EditorRibbon
      label="Document tools"
      file={document}
      tabs={ribbonTabs}
      shown={tab}
      onChoose={setTab}
      className={tab === "Review" ? "review-ribbon" : undefined}
    />
  );
}
