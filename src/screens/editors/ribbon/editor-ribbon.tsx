// The ribbon of an editor, drawn from the table of its controls: tabs, groups, controls.

import type { ComponentType } from "react";
import { Ribbon, RibbonGroup, RibbonRow, RibbonTabs } from "./ribbon";
import { ControlView, useShown, type RibbonControl, type RibbonFile } from "./ribbon-control";

/** A component is a control that draws itself. */
type Item<File> = RibbonControl<File> | ComponentType;

type ControlGroup<File> = {
  caption?: string;
  layout?: "tiles" | "lines" | "icons";
  shown?: (file: File) => boolean;
  /** A list within it is one row of icons. */
  controls: (Item<File> | Item<File>[])[];
};

/** Groups by the names of their tabs. A component is a group that draws itself. */
export type RibbonTable<File, Tab extends string> = Record<
  Tab,
  (ControlGroup<File> | ComponentType)[]
>;

type EditorRibbonProps<File, Tab extends string> = {
  /** What the row of tabs is called. */
  label: string;
  file: File;
  tabs: RibbonTable<File, Tab>;
  shown: Tab;
  onChoose: (tab: Tab) => void;
  className?: string | undefined;
};

export function EditorRibbon<File extends RibbonFile, Tab extends string>(
  props: EditorRibbonProps<File, Tab>,
) {
  const { label, file, tabs, shown, onChoose, className } = props;
  const names = Object.keys(tabs) as Tab[];
  return (
    <>
      <RibbonTabs label={label} tabs={names} shown={shown} onChoose={onChoose} />
      <Ribbon key={shown} className={className} data-once={shown === "File" || undefined}>
        {tabs[shown].map((Group, i) =>
          typeof Group === "function" ? (
            <Group key={i} />
          ) : (
            <GroupView key={i} file={file} group={Group} />
          ),
        )}
      </Ribbon>
    </>
  );
}

type GroupViewProps<File> = { file: File; group: ControlGroup<File> };

function GroupView<File extends RibbonFile>({ file, group }: GroupViewProps<File>) {
  const isShown = useShown(file, (file) => group.shown?.(file) ?? true);
  if (!isShown) return null;
  return (
    <RibbonGroup caption={group.caption} layout={group.layout}>
      {group.controls.map((item, i) =>
        Array.isArray(item) ? (
          <RibbonRow key={i}>
            {item.map((each, j) => (
              <ItemView key={j} file={file} item={each} />
            ))}
          </RibbonRow>
        ) : (
          <ItemView key={i} file={file} item={item} />
        ),
      )}
    </RibbonGroup>
  );
}

function ItemView<File extends RibbonFile>({ file, item: Item }: { file: File; item: Item<File> }) {
  return typeof Item === "function" ? <Item /> : <ControlView file={file} control={Item} />;
}
