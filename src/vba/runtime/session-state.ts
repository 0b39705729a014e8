// The state of a session, as a record that the runtime's functions take. Module-level
// and Static variables live as long as the session; most of the rest belongs to one run.

import type { VbaHost, VbaMessage, VbaOfficeModel, VbaOfficeObject, VbaRunContext } from "../host";
import type { Declaration } from "../language/syntax-tree";
import type { DocumentModel } from "../../core/model/document-model";
import type { VbaScope } from "./binding";
import type {
  VbaCompiledModule,
  VbaCompiledProcedure,
  VbaCompiledProject,
} from "./compiled-project";
import type { ControlState, WithEntry } from "./control/control-state";
import type { ProjectNames } from "./evaluate/project-names";
import type { VbaInstance } from "./objects/vba-instance";
import type { VbaLifecycle } from "./objects/lifecycle";
import type { Evaluated } from "./references";
import { vbaLimitError } from "./values/failures";

/** A module with its variables. Each instance of a class has one of its own. */
export type VbaModule = {
  readonly definition: VbaCompiledModule;
  readonly scope: VbaScope;
  /** The Static variables of its procedures. */
  readonly statics: Map<VbaCompiledProcedure, VbaScope>;
  /** Whose module it is, in code of a class. */
  readonly instance?: VbaInstance;
};

/** A procedure, or a module's declarations, while it runs. */
export type VbaFrame = {
  readonly module: VbaModule;
  readonly procedure?: VbaCompiledProcedure | undefined;
  /** For declarations, this is the module's own scope. */
  readonly locals: VbaScope;
  /**
   * The objects of the With blocks around the current instruction, innermost last. One that
   * was entered by a jump has none.
   */
  with: readonly (WithEntry | undefined)[];
  /** The Const statements that have run. */
  readonly constants: Set<Declaration>;
  /** Objects that only the current instruction holds; kept for Class_Terminate. */
  readonly transients: Evaluated[];
  control?: ControlState | undefined;
};

export type ErrState = {
  number: number;
  description: string;
  source: string;
  helpfile: string;
  helpcontext: number;
};

export type SessionState = {
  readonly project: VbaCompiledProject;
  readonly officeModel: VbaOfficeModel;
  readonly names: ProjectNames;
  /** By name, in the order of the project. Classes have one too, without variables. */
  readonly modules: ReadonlyMap<string, VbaModule>;

  // Kept from run to run
  readonly nameMetadataCache: Map<unknown, unknown>;
  readonly hostSheetNames: Map<VbaModule, string>;
  readonly lifecycle: VbaLifecycle;
  /** Some class has a Class_Terminate. All others pay nothing for it. */
  readonly lifecycleEnabled: boolean;
  initialized: boolean; // module-level code has run
  closed: boolean;
  busy: boolean;

  // Of the current run
  model: DocumentModel | undefined;
  host: VbaHost;
  context: VbaRunContext;
  currentSheetAliases: ReadonlyMap<string, string>;
  readonly hostModules: Map<VbaModule, VbaOfficeObject>;
  readonly err: ErrState;
  messages: VbaMessage[];
  readonly activeFrames: Set<VbaFrame>;
  readonly constructing: Set<VbaInstance>;

  // Counters of the current run
  readonly maxSteps: number;
  steps: number;
  calls: number; // nested
  currentLine: number;
  instances: number;
  classInitializers: number;
  classTerminators: number;
  recordAllocation: number;
};

/** Charges one unit of the run's budget. */
export function tick(session: SessionState): void {
  if (++session.steps > session.maxSteps)
    throw vbaLimitError("VBA instruction limit reached; no changes were applied.");
}
