// The objects that pages get to speak with the main process. The page has no
// other way out: no files, no network, no operating system.

import type { DocumentView } from "../model/document-session";
import type { ZezavavStatus } from "../model/zezavav-status";
import type { VideoWindowState } from "../model/media";
import type { CommandName, CommandPayload, CommandResult, Nothing } from "./commands";

/** Ends the subscription. */
export type Unsubscribe = () => void;

/** A command whose fields may all be missing can go without a payload. */
type PayloadArgument<Payload> =
  Partial<Payload> extends Payload ? [payload?: Payload] : [payload: Payload];

/** The application window's `window.tamwick`. */
export type Tamwick = {
  /**
   * Fails with the sentence for the user, and with the main process's `code` where
   * it gave one. Models in payloads must never change afterwards: the bridge sends
   * only what is different from the last one.
   */
  request<Name extends CommandName>(
    command: Name,
    ...payload: PayloadArgument<CommandPayload<Name>>
  ): Promise<CommandResult<Name>>;
  /** A file was handed over and waits: ask for "nextShellFile" until it answers `null`. */
  onShellOpen(callback: () => void): Unsubscribe;
  /** A large workbook can be looked at already, while the request that opens it is under way. */
  onFirstLook(callback: (view: DocumentView) => void): Unsubscribe;
  /** It did not open after all. */
  onLookEnded(callback: (id: string) => void): Unsubscribe;
  onStatus(callback: (status: ZezavavStatus) => void): Unsubscribe;
  onVideoWindowChange(callback: (state: VideoWindowState) => void): Unsubscribe;
  /** The window closes, and its user is asked whether to save the file of this id. */
  onAskedAbout(callback: (id: string) => void): Unsubscribe;
  /** The window wants to close. It waits for the callback, and stays open if that fails. */
  onFlush(callback: () => void | Promise<void>): Unsubscribe;
};

/** How far the video window is with its film. */
export type VideoReport = {
  id: string;
  /** In seconds, as `duration`, which is 0 while it isn't known. */
  time: number;
  duration: number;
  playing: boolean;
};

export type VideoControls = {
  state: { payload: Nothing; result: VideoWindowState };
  status: { payload: VideoReport; result: true };
  pin: { payload: { enabled: boolean }; result: true };
  step: { payload: { direction: number; ended?: boolean }; result: boolean };
};

/** The video window's `window.tamwickVideo`. */
export type TamwickVideo = {
  request<Name extends keyof VideoControls>(
    control: Name,
    ...payload: PayloadArgument<VideoControls[Name]["payload"]>
  ): Promise<VideoControls[Name]["result"]>;
  onState(callback: (state: VideoWindowState) => void): Unsubscribe;
};

/** The print preview's `window.tamwickPrint`. What fails is said in a dialog over the window. */
export type TamwickPrint = {
  request(action: PreviewAction): Promise<void>;
};

export const previewActions = ["print", "exportPdf", "zoomIn", "zoomOut", "close"] as const;
export type PreviewAction = (typeof previewActions)[number];
