// Starts the real platform.

import path from "node:path";
import { Browser } from "./browser/browser";
import type { FromPage } from "./browser/page-channel-script";
import { printProfiles, profileFolder } from "./browser/prepare-profile";
import { openPrintPage } from "./browser/print-page";
import { credentials, isStoreAsked } from "./credentials";
import { dialogs } from "./dialogs/dialogs";
import { Listeners } from "./listeners";
import { openOutside } from "./open-outside";
import { pictures } from "./pictures";
import type { Sender, Start, StartOptions } from "./shell";
import { claimInstance } from "./single-instance";
import { SystemSpelling } from "./spelling/spelling";
import { dataFolder, documentsFolder } from "./system-folders";
import { followTimeZone } from "./time-zone";
import { letProgramsReadUtf8 } from "./utf8-programs";

const endSignals = ["SIGINT", "SIGTERM", "SIGHUP"] as const;

/** Ctrl+C comes from the terminal, and with some shells once more from npm. */
const sameSignal = 500; // ms

export async function startShell<Handover>(
  options: StartOptions<Handover>,
): Promise<Start<Handover>> {
  followTimeZone();
  const dataDirectory = dataFolder(options.applicationName, options.dataDirectory);
  const ownFolder = path.join(dataDirectory, "shell");
  const secondStarts = new Listeners<Handover>(true);
  const [instance] = await Promise.all([
    claimInstance(ownFolder, options.handover, (handover) =>
      secondStarts.call(handover as Handover),
    ),
    letProgramsReadUtf8(),
  ]);
  if (instance === "second") return "second";

  const endRequests = new Listeners(true);
  let lastSignal = 0;
  for (const signal of endSignals)
    process.on(signal, () => {
      if (Date.now() - lastSignal > sameSignal) endRequests.call();
      lastSignal = Date.now();
    });
  // A closed terminal takes no more words, which must not stop an end in order.
  for (const output of [process.stdout, process.stderr]) output.on("error", () => {});

  const requests = new Map<string, (value: unknown, sender: Sender) => unknown>();
  const listeners = new Map<string, (value: unknown, sender: Sender) => void>();

  async function receive(message: FromPage, sender: Sender) {
    if (message.kind === "message") {
      listeners.get(message.name)?.(message.value, sender);
      return undefined;
    }
    const answer = requests.get(message.name);
    if (!answer) throw new Error(`Nobody answers “${message.name}”.`);
    return answer(message.value, sender);
  }

  const profile = profileFolder(ownFolder);
  let spelling: SystemSpelling | undefined;
  const browser = new Browser(profile, receive);
  let quitting: Promise<void> | undefined;

  return {
    dataDirectory,
    documentsDirectory: documentsFolder(),
    onSecondStart: (listener) => secondStarts.add(listener),
    endHandovers: () => instance.endHandovers(),
    onEndRequest: (listener) => endRequests.add(listener),
    quit() {
      dialogs.closeAll();
      spelling?.end();
      instance.endHandovers();
      quitting ??= browser.end().finally(() => {
        instance.release();
        if (isStoreAsked()) process.kill(process.pid, "SIGKILL");
      });
      return quitting;
    },
    openWindow: (window) => browser.openWindow(window),
    answerAddresses: (handler) => {
      browser.answerAddresses = handler;
    },
    openPrintPage: (page) => openPrintPage(printProfiles(profile), page),
    messages: {
      onRequest: (name, handler) => void requests.set(name, handler),
      onMessage: (name, listener) => void listeners.set(name, listener),
    },
    dialogs,
    credentials,
    pictures,
    get spelling() {
      // It looks for dictionaries, and the first window shall not wait for that.
      return (spelling ??= new SystemSpelling());
    },
    openAddress: openOutside,
  };
}
