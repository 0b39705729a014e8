// What each section shows while no editor is in front. Players and mail stay in
// the page once they were shown, so that neither music nor a letter breaks off.
// Mail begins by itself soon after the start: it collects what is read later.

import { useEffect, useState, type ReactNode } from "react";
import { useApp, useWindowState } from "../app-context";
import { FaultBoundary } from "../fault-boundary";
import { onDemand, quietStart } from "../on-demand";
import type { Section } from "../sections";
import { visibleFile } from "../visible-file";
import { HomePanel } from "./home-panel";
import type { HostedScreens } from "./hosted-screens";

const TemplateGallery = onDemand(async () => (await import("./template-gallery")).TemplateGallery);

type Screens = { screens: HostedScreens };

export function SectionScreens({ screens }: Screens) {
  const app = useApp();
  const shown = useWindowState((state) => (visibleFile(state) ? null : state.section));
  const connectionGeneration = useWindowState((state) => state.status!.connection.generation);
  const shellSelection = useWindowState((state) => state.shellMedia);
  const isQuiet = useQuietStart();
  const { MediaPlayer, MailPanel } = screens;
  const report = app.messages.at("mail");
  return (
    <>
      {shown && (
        <FaultBoundary key={shown}>
          <SectionScreen section={shown} screens={screens} />
        </FaultBoundary>
      )}
      {(["music", "video"] as const).map((kind) => (
        <Kept key={kind} isShown={shown === kind}>
          <MediaPlayer
            report={app.messages.at(kind)}
            {...{ kind, shellSelection, connectionGeneration }}
          />
        </Kept>
      ))}
      <Kept isShown={shown === "mail"} isWanted={isQuiet}>
        <MailPanel registerFlush={app.registerMailFlush} {...{ connectionGeneration, report }} />
      </Kept>
    </>
  );
}

function SectionScreen({ section, screens }: { section: Section } & Screens) {
  const app = useApp();
  const connectionGeneration = useWindowState((state) => state.status!.connection.generation);
  const serverAvailable = useWindowState((state) => state.status!.connection.libraryAccess);
  const { FilesPanel, LibraryBrowser, OrganizerPanel } = screens;
  const report = app.messages.at(section);

  switch (section) {
    case "documents":
    case "spreadsheets":
      return <HomePanel />;
    case "templates":
      return <TemplateGallery onCreate={(id) => void app.createFromTemplate(id)} />;
    case "files":
      return (
        <div className="files-section">
          <FilesPanel
            initialLocation={app.filesLocation}
            onLocationChange={(location) => (app.filesLocation = location)}
            onOpen={(path) => void app.openFromWorkspace(path)}
          />
          <LibraryBrowser kind="files" {...{ connectionGeneration, report }} />
        </div>
      );
    case "photos":
      return (
        <LibraryBrowser kind="photos" {...{ serverAvailable, connectionGeneration, report }} />
      );
    case "tasks":
    case "calendar":
    case "contacts":
      return (
        <OrganizerPanel
          key={connectionGeneration}
          kind={section}
          registerFlush={app.registerOrganizerFlush}
          report={report}
        />
      );
    case "music":
    case "video":
    case "mail":
      return null; // they are kept
  }
}

/** True once the window has had its time to start. */
function useQuietStart(): boolean {
  const [isQuiet, setQuiet] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setQuiet(true), quietStart);
    return () => clearTimeout(timer);
  }, []);
  return isQuiet;
}

type KeptProps = {
  isShown: boolean;
  /** Out of sight, too. */
  isWanted?: boolean;
  children: ReactNode;
};

/** Built when it is first shown or wanted, and hidden afterwards instead of taken down. */
function Kept({ isShown, isWanted = false, children }: KeptProps) {
  const [wasShown, setWasShown] = useState(isShown);
  if (isShown && !wasShown) setWasShown(true);
  return (
    (isShown || wasShown || isWanted) && (
      <div className="kept" hidden={!isShown}>
        <FaultBoundary>{children}</FaultBoundary>
      </div>
    )
  );
}
