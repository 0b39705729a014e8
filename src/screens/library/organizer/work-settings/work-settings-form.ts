// The settings as the dialog shows them, and back.

import type { WorkSettings } from "../../../../core/model/organizer";
import { readableRows } from "../../../../core/model/server-rows";
import { strangersLine } from "../../../../core/model/text/strangers-text";
import { localDateTimeValue, shownTime, storedTime } from "../local-time";

/** Places that everybody knows. Any other one is the user's own. */
const usualLocations = ["Office", "Home", "Remote"] as const;

export type WorkSettingsForm = {
  location: string;
  isOwnLocation: boolean;
  shareLocation: boolean;
  isAway: boolean;
  /** Local times, as fields show them. */
  start: string;
  end: string;
  reply: string;
  signature: string;
  /** A data address. */
  image: string;
};

export type WorkSettingsPart = {
  form: WorkSettingsForm;
  onChange: (changes: Partial<WorkSettingsForm>) => void;
};

const day = 86_400_000; // ms

export function formOf(settings: WorkSettings, now: number): WorkSettingsForm {
  const { location, shareLocation, away, signature, image } = settings;
  return {
    location: location ?? "",
    isOwnLocation: !!location && !(usualLocations as readonly string[]).includes(location),
    shareLocation: shareLocation === true || !location,
    isAway: !!away,
    start: away ? shownTime(away.start) : localDateTimeValue(now),
    end: away ? shownTime(away.end) : localDateTimeValue(now + day),
    reply: away?.reply || "I am out of the office and will respond when I return.",
    signature: signature ?? "",
    image: image ?? "",
  };
}

type Field = keyof WorkSettingsForm;

const absence: Field[] = ["isAway", "start", "end", "reply"];

/** An absence is one thing: who changes a part of it means the rest as he sees it. */
export function changesOf(
  form: WorkSettingsForm,
  given: WorkSettingsForm,
): Partial<WorkSettingsForm> {
  const changed = (Object.keys(form) as Field[]).filter((field) => form[field] !== given[field]);
  const isAbsence = changed.some((field) => absence.includes(field));
  const fields = isAbsence ? [...changed, ...absence] : changed;
  return Object.fromEntries(fields.map((field) => [field, form[field]]));
}

/** Where other people of the server work. */
export function othersIn({ serverLocations }: WorkSettings = {}) {
  return readableRows(
    Array.isArray(serverLocations) ? serverLocations : [],
    ({ name, location }) => ({ name: strangersLine(name), location: strangersLine(location) }),
    ({ name, location }) => `${name}\n${location}`,
  );
}

/** `revision` is that of the settings that the form shows. */
export function settingsOf(form: WorkSettingsForm, revision: unknown, mail: boolean): WorkSettings {
  const { location, shareLocation, isAway, start, end, reply, signature, image } = form;
  return {
    revision,
    location,
    shareLocation,
    away: isAway ? { start: storedTime(start), end: storedTime(end), reply } : null,
    ...(mail && { signature, image }),
  };
}
