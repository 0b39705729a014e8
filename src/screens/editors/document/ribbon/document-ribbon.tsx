// The ribbon of the document editor, drawn from the table of its controls.

import { useState } from "react";
import { Ribbon, RibbonGroup, RibbonRow, RibbonTabs } from "../../ribbon/ribbon";
import { useFindKeys } from "../find/show-find";
import { useDocument } from "../open-document";
import { ControlView } from "./control";
import { ribbonTabs, type ControlGroup, type TabName } from "./controls";

const tabNames = Object.keys(ribbonTabs) as TabName[];

export function DocumentRibbon() {
  const [tab, setTab] = useState<TabName>("Home");
  useFindKeys();
  return (
    <>
      <RibbonTabs label="Document tools" tabs={tabNames} shown={tab} onChoose={setTab} />
      <Ribbon key={tab} className={tab === "Review" ? "review-ribbon" : undefined}>
        {ribbonTabs[tab].map((group, i) => (
          <Group key={i} {...group} />
        ))}
      </Ribbon>
    </>
  );
}

function Group({ caption, layout, shown, controls }: ControlGroup) {
  const isShown = useDocument((document) => shown?.(document) ?? true);
  if (!isShown) return null;
  return (
    <RibbonGroup caption={caption} layout={layout}>
      {controls.map((control, i) =>
        Array.isArray(control) ? (
          <RibbonRow key={i}>
            {control.map((each, j) => (
              <ControlView key={j} control={each} />
            ))}
          </RibbonRow>
        ) : (
          <ControlView key={i} control={control} />
        ),
      )}
    </RibbonGroup>
  );
}
