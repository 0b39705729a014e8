// The application window as one component: the way to all sections at the side,
// the open files and their editors in the middle, dialogs above.

import { useEffect, type ReactNode } from "react";
import { Mark } from "../../look/mark";
import { NoticeIsNews, WindowNotice, WindowReport } from "../../look/window-notice";
import { AppContext, useApp, useWindowState } from "./app-context";
import type { AppWindow } from "./app-window";
import { WindowDialogs } from "./dialogs/window-dialogs";
import { BusyPointer } from "./frame/busy-pointer";
import { FileTabs } from "./frame/file-tabs";
import { FullScreenBar } from "./frame/full-screen-bar";
import { Header } from "./frame/header";
import { Notices } from "./frame/notices";
import { Sidebar } from "./frame/sidebar";
import { dropSecondClicks } from "./second-click";
import { useVisibleFile } from "./visible-file";
import { listenToWindow } from "./window-events";
import { EditorPanel } from "./work-area/editor-panel";
import { hostedScreens, type HostedScreens } from "./work-area/hosted-screens";
import { SectionScreens } from "./work-area/section-screens";

type AppRootProps = { app: AppWindow; screens?: HostedScreens };

export function AppRoot({ app, screens = hostedScreens }: AppRootProps) {
  useEffect(() => {
    void app.start();
    const stopListening = [listenToWindow(app), dropSecondClicks()];
    return () => {
      for (const stop of stopListening) stop();
      app.stop();
    };
  }, [app]);

  return (
    <AppContext value={app}>
      <NoticeForDialogs>
        <AfterStart>
          <AppScreen screens={screens} />
          <WindowDialogs screens={screens} />
          <BusyPointer />
        </AfterStart>
      </NoticeForDialogs>
    </AppContext>
  );
}

function NoticeForDialogs({ children }: { children: ReactNode }) {
  const app = useApp();
  const notice = useWindowState((state) => state.notice);
  const isNews = useWindowState((state) => state.noticeIsNews);
  return (
    <WindowReport value={app.report}>
      <NoticeIsNews value={isNews}>
        <WindowNotice value={notice}>{children}</WindowNotice>
      </NoticeIsNews>
    </WindowReport>
  );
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

function AppScreen({ screens }: { screens: HostedScreens }) {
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
