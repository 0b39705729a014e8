// The application window as one component: the way to all sections at the side,
// the open files and their editors in the middle, dialogs above.

import { useEffect, type ReactNode } from "react";
import { Mark } from "../../look/mark";
import { WindowNotice } from "../../look/window-notice";
import { AppContext, useWindowState } from "./app-context";
import type { AppWindow } from "./app-window";
import { Dialogs } from "./dialogs";
import { EditorPanel } from "./editor-panel";
import { FileTabs } from "./file-tabs";
import { FullScreenBar } from "./full-screen-bar";
import { Header } from "./header";
import { hostedScreens, type HostedScreens } from "./hosted-screens";
import { Notices } from "./notices";
import { SectionScreens } from "./section-screens";
import { Sidebar } from "./sidebar";
import { useVisibleFile } from "./visible-file";
import { listenToWindow } from "./window-events";

type AppRootProps = { app: AppWindow; screens?: Partial<HostedScreens> };

export function AppRoot({ app, screens = hostedScreens }: AppRootProps) {
  useEffect(() => {
    void app.start();
    const stopListening = listenToWindow(app);
    return () => {
      stopListening();
      app.stop();
    };
  }, [app]);

  return (
    <AppContext value={app}>
      <NoticeForDialogs>
        <AfterStart>
          <AppScreen screens={screens} />
          <Dialogs screens={screens} />
        </AfterStart>
      </NoticeForDialogs>
    </AppContext>
  );
}

function NoticeForDialogs({ children }: { children: ReactNode }) {
  const notice = useWindowState((state) => state.notice);
  return <WindowNotice value={notice}>{children}</WindowNotice>;
}

function AfterStart({ children }: { children: ReactNode }) {
  const isStarted = useWindowState((state) => state.status !== null);
  const notice = useWindowState((state) => state.notice);
  if (isStarted) return children;
  return (
    <main className="starting">
      <Mark />
      <h1>Tamwick Zezavav</h1>
      <p role="status">{notice || "Opening your local workspace…"}</p>
    </main>
  );
}

function AppScreen({ screens }: { screens: Partial<HostedScreens> }) {
  const files = useWindowState((state) => state.files);
  const isFullScreen = useWindowState((state) => state.status!.fullScreen);
  const toolbarShown = useWindowState((state) => state.toolbarShown);
  const visible = useVisibleFile();
  const classes = ["workspace"];
  if (isFullScreen) classes.push("workspace-fullscreen");
  if (isFullScreen && toolbarShown) classes.push("fullscreen-toolbar-visible");
  return (
    <div className={classes.join(" ")}>
      {isFullScreen && <FullScreenBar />}
      <Sidebar />
      <main>
        <Header />
        <FileTabs />
        <div className="work-area">
          {files.map(({ id }) => (
            <EditorPanel key={id} id={id} isShown={id === visible?.id} screens={screens} />
          ))}
          <SectionScreens screens={screens} />
        </div>
        <Notices />
      </main>
    </div>
  );
}
