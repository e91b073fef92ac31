// The words that menus and pages share, in the languages of the service's texts: where those are English, these are too.

import type { SharedWord } from '../../../../common/texts'
import { stringTables } from '../../../strings'

export const SERVICE_WORDS = stringTables<SharedWord>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))
