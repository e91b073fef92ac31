import { join } from 'node:path'
import type { FontPlaces } from '../../main/fonts/system'
import { ROOT } from '../../tools/prepare.mjs'

/** The fonts that are shipped and those of the machine, without a list from another run. */
export const FONT_PLACES: FontPlaces = { resources: join(ROOT, 'resources') }
