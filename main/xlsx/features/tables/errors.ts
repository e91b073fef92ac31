import { RefusedError } from '../../package'

/** Refuses a new table. Nothing of the save is written. */
export class TableAddError extends RefusedError {}
