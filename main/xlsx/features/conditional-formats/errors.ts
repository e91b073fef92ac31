/*
 * Gives refused conditional formats an error class of their own, which handlers of RefusedError
 * still catch.
 */
import { RefusedError } from '../../package'

export class CfEditError extends RefusedError {}
