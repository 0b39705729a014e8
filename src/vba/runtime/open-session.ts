// Sessions. A session runs the macros of one project, one after another, each on a model
// of the open file that stays as it is. What the project keeps in its variables lasts until
// the session closes; a run that fails closes it. What Office objects there are is told by
// whoever opens it.

import type { DocumentModel } from "../../core/model/document-model";
import type {
  VbaHost,
  VbaHostResult,
  VbaOfficeModel,
  VbaOfficeObject,
  VbaProject,
  VbaRunContext,
  VbaRunResult,
  VbaSession,
} from "../host";
import { compileVbaHostSheetAliases, rebindProjectHostReferences } from "../host-bindings";
import { VbaScope } from "./binding";
import { compileVbaProject } from "./compile-project";
import type { VbaCompiledModule } from "./compiled-project";
import { clearErr } from "./control/err-object";
import { runFrame } from "./control/run-frame";
import { invoke } from "./evaluate/invoke";
import { procedureReference } from "./evaluate/meaning";
import { projectNames } from "./evaluate/project-names";
import { declareModule } from "./evaluate/variables";
import { declarationFrame, moduleFrame } from "./frame";
import { bindHostModules, forOffice } from "./objects/host-members";
import { VbaLifecycle } from "./objects/lifecycle";
import { type SessionState, tick, type VbaModule } from "./session-state";
import { vbaFailure } from "./values/failures";
import { text } from "./values/text";
import { isOfficeObject, isVbaNumeric, type VbaValue } from "./values/vba-value";

/**
 * The most that a caller may ask for; `usualSteps` applies when nothing is asked.
 */
const mostSteps = 200_000;
const usualSteps = 50_000;

export type SessionOptions = { maxSteps?: number };

/**
 * The project is compiled here, so a project that does not compile fails on opening and not in its
 * first run. The session's state stays in the closure: callers get `run` and `close` alone.
 */
export function openSession(
  project: VbaProject,
  officeModel: VbaOfficeModel,
  { maxSteps = usualSteps }: SessionOptions = {},
): VbaSession {
  // Whole numbers from 1 to 200,000 pass, both ends included. 0, 1.5 and NaN are refused.
  if (!Number.isInteger(maxSteps) || maxSteps < 1 || maxSteps > mostSteps)
    throw vbaFailure("Invalid VBA instruction limit.");
  const session = newState(project, officeModel, maxSteps);
  return {
    run: (entry, model, { context = {} } = {}) => run(session, String(entry), model, context),
    close: () => close(session),
  };
}

/**
 * A function, so that each session has an Err object of its own.
 */
const noErr = () => ({ number: 0, description: "", source: "", helpfile: "", helpcontext: 0 });

function newState(source: VbaProject, officeModel: VbaOfficeModel, maxSteps: number): SessionState {
  const project = compileVbaProject(source);
  const { modules } = project;
  // The lifecycle is given a function that returns the session, because the constant has no value
  // until this literal is complete. Calling that function while the lifecycle is being constructed
  // would throw. Modules are keyed by lower-case name, and lookups have to lower theirs too.
  const session: SessionState = {
    project,
    officeModel,
    names: projectNames(project),
    modules: new Map(modules.map((module) => [module.name.toLowerCase(), newModule(module)])),
    nameMetadataCache: new Map(),
    hostSheetNames: new Map(),
    lifecycle: new VbaLifecycle(() => session),
    lifecycleEnabled: modules.some(({ procedures }) =>
      procedures.some(({ name }) => name === "class_terminate"),
    ),
    initialized: false,
    closed: false,
    busy: false,
    model: undefined,
    host: noHost,
    context: {},
    currentSheetAliases: new Map(),
    hostModules: new Map(),
    err: noErr(),
    messages: [],
    activeFrames: new Set(),
    constructing: new Set(),
    maxSteps,
    ...noCounts,
  };
  return session;
}

function newModule(definition: VbaCompiledModule): VbaModule {
  return { definition, scope: new VbaScope(definition.layout), statics: new Map() };
}

/**
 * Used for a new session and again in `begin`: these counts belong to one run, while module
 * variables and statics last from run to run.
 */
const noCounts = {
  steps: 0,
  calls: 0,
  currentLine: 0,
  instances: 0,
  classInitializers: 0,
  classTerminators: 0,
  recordAllocation: 0,
};

/** Between runs there is no model, and nothing that could ask for one. */
const noHost = undefined as unknown as VbaHost;

/**
 * Marks the session closed, which `run` checks first, and then lets go of everything it held,
 * including the last model and host. The maps and sets are emptied in place.
 */
function close(session: SessionState): void {
  session.closed = true;
  for (const module of session.modules.values()) {
    module.scope.clear();
    module.statics.clear();
  }
  const { hostModules, hostSheetNames, nameMetadataCache, activeFrames, constructing } = session;
  for (const kept of [hostModules, hostSheetNames, nameMetadataCache, activeFrames, constructing])
    kept.clear();
  session.lifecycle.reset();
  Object.assign(session, { model: undefined, host: noHost, context: {}, messages: [] });
}

// --- A run ----------------------------------------------------------------------

function run(
  session: SessionState,
  entry: string,
  model: DocumentModel,
  context: VbaRunContext,
): VbaRunResult {
  if (session.closed) throw vbaFailure("This VBA project session was reset. Start a new session.");
  // Refused before the `try`. Inside it, a nested call would close the session under the run in
  // progress, and `finally` would clear that run's `busy`.
  if (session.busy) throw vbaFailure("The VBA project is already running.");
  session.busy = true;
  try {
    begin(session, model, context);
    runEntry(session, entry);
    return outcome(session);
  } catch (error) {
    const { currentLine } = session;
    close(session);
    const message = messageOf(error);
    throw new Error(currentLine ? `VBA line ${currentLine}: ${message}` : message, {
      cause: error,
    });
  } finally {
    session.busy = false;
  }
}

function messageOf(error: unknown): string {
  // The engine's own words for a full stack say nothing to the macro's author.
  if (error instanceof RangeError && /call stack/i.test(error.message))
    return "The macro calls and nests too deeply. Split its longest statements.";
  return error instanceof Error ? error.message : String(error);
}

/** Puts the session on the model, along with the objects that it kept. */
function begin(session: SessionState, next: DocumentModel, context: VbaRunContext): void {
  Object.assign(session, noCounts, { messages: [], context });
  session.currentSheetAliases = compileVbaHostSheetAliases(context.hostSheetAliases);
  clearErr(session.err);
  const previous = session.model;
  // The kept objects are gathered and moved from the previous model to the next before the new
  // host exists; only then does that host adopt them. In the first run nothing is initialized and
  // there is nothing to keep.
  const kept = session.initialized ? keptObjects(session) : [];
  // Asked of the old host before it is replaced. Without a previous model there is no host at all,
  // and the call would throw, hence the guard.
  const persistentSelection = previous && session.host.wordSelectionObject();
  if (previous) followSheets(session, rebindProjectHostReferences(kept, previous, next));
  session.model = next;
  const host = session.officeModel(next, {
    ...context,
    persistentSelection,
    nameMetadataCache: session.nameMetadataCache,
    // Lets the host charge its own work to the steps of this run.
    tick: () => tick(session),
  });
  session.host = officeValuesOnly(host);
  bindHostModules(session);
  for (const object of kept) host.adopt(object);
}

function keptObjects({ lifecycle }: SessionState): VbaOfficeObject[] {
  return [...lifecycle.reachable()].filter(isOfficeObject);
}

function followSheets(
  { hostSheetNames }: SessionState,
  renamed: ReadonlyMap<string, string> | undefined,
): void {
  // Names are looked up in lower case, and a sheet that was not renamed keeps its name. If
  // `sheet1` maps to `Data`, a module bound to `Sheet1` now follows `Data`. Only existing keys are
  // set, so changing the map while walking it is harmless.
  for (const [module, name] of hostSheetNames)
    hostSheetNames.set(module, renamed?.get(name.toLowerCase()) ?? name);
}

const cellObjects = new Set(["range", "dimension", "sheetDimensions"]);
const isCells = (target: VbaValue) => isOfficeObject(target) && cellObjects.has(target.kind);

/** Members and arguments that take text: `Text`, the `FindText` and `ReplaceWith` of a search. */
const takesText = /text$|^replacewith$/;

/**
 * The object model gets plain floats and texts, except where it keeps kinds of numbers. A date that becomes
 * text is one for people: a float would come into the letter as 46392.
 */
function officeValuesOnly(host: VbaHost): VbaHost {
  // Numbers, dates among them, become text only where the member or argument takes text; other
  // values pass through. The pattern is in lower case, so names must be as well.
  const textFor = (name: string | undefined, value: VbaValue) =>
    takesText.test(name ?? "") && isVbaNumeric(value) ? text(value) : value;
  // Only `write` and `call` are wrapped; everything else is the host's own.
  return {
    ...host,
    write(target, member, value) {
      const given = textFor(member, value);
      // Both flags are for cells alone: one for `value` and `value2`, the other for `formula` and
      // `formular1c1`. They tell `forOffice` which kind of write it prepares.
      const data = isCells(target) && /^value2?$/.test(member);
      const errorData = isCells(target) && /^formula(r1c1)?$/.test(member);
      host.write(target, member, forOffice(given, data, errorData));
    },
    call(target, args) {
      // Position 4 is the fifth argument, Stop in Excel's DataSeries. A date there gets the same
      // flag as a value written to cells.
      const isStop = (at: number, value: VbaValue) =>
        at === 4 && isVbaNumeric(value) && value.kind === "date" && isDataSeries(target);
      // Arguments are known here by position only, so the host is asked for their names. Where it
      // gives none, `textFor` leaves the value as it is.
      const names = host.arguments(target);
      return host.call(
        target,
        args.map((value, at) => forOffice(textFor(names?.[at], value), isStop(at, value))),
      );
    },
  };
}

function isDataSeries(target: VbaValue): boolean {
  return (target as { name?: string } | undefined)?.name === "dataseries";
}

function runEntry(session: SessionState, id: string): void {
  // Upper and lower case do not matter in the entry's id. An id that is not found fails inside the
  // `try` of `run`, so it closes the session like any other failure.
  const entry = session.project.entries.find((one) => one.id.toLowerCase() === id.toLowerCase());
  if (!entry) throw vbaFailure("Choose a public, argument-free Sub macro.");
  if (!session.initialized) initialize(session);
  const module = session.modules.get(entry.module.toLowerCase())!;
  const procedure = module.definition.procedures.find(({ name }) => name === entry.name)!;
  invoke(session, procedureReference(module, procedure), [], moduleFrame(module));
}

/** All modules have their variables before any code runs. */
function initialize(session: SessionState): void {
  // Class modules are left out, because each instance declares its variables in `construct`.
  const modules = [...session.modules.values()].filter(
    ({ definition }) => definition.type !== "class",
  );
  const frames = modules.map(declarationFrame);
  // Two passes over the same frames: if each module were declared and run in turn, the program of
  // the first could meet variables of the second that do not exist yet.
  for (const frame of frames) declareModule(session, frame.module, frame);
  for (const frame of frames) runFrame(session, frame.module.definition.program, frame);
  session.initialized = true;
}

function outcome(session: SessionState): VbaRunResult {
  const { steps } = session;
  // The host may tick while it reads names and builds the result. A macro that used 49,990 of
  // 50,000 steps could otherwise fail here, after its work was done.
  session.steps = 0; // what follows is no work of the macro's
  // The names are noted at the end of each run, so that `followSheets` can bring them up to date
  // when the next run brings another model.
  for (const [module, object] of session.hostModules)
    if (module.definition.hostBinding?.kind === "sheet")
      session.hostSheetNames.set(module, text(session.host.read(object, "name")));
  const result: VbaHostResult = session.host.result();
  // The model that the run produced becomes the `previous` one from which the next `begin` moves
  // the kept objects.
  session.model = result.model;
  return {
    ...result,
    steps,
    messages: [...session.messages],
    sourceOnly: true,
    compiledCodeExecuted: false,
    automaticEventsExecuted: false,
    explicitClassInitializersExecuted: session.classInitializers,
    explicitClassTerminatorsExecuted: session.classTerminators,
  };
}
