import { RefusedError } from '../refused-error'

/** Refuses a change of the set of sheets. Nothing of the save is written. */
export class SheetEditError extends RefusedError {}
