import { RefusedError } from '../../package'

/** Refuses a change of a drawing. Nothing of the save is written. */
export class DrawingError extends RefusedError {}
