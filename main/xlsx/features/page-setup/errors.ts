/*
 * Sets refused page setups, such as overlong headers, apart from other refusals.
 */
import { RefusedError } from '../../package'

export class PageSetupError extends RefusedError {}
