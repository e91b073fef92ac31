// The words that pages share with each other and with menus.

import type { SharedWord } from '../../common/texts'
import { stringTables } from './words'

export const PAGE_WORDS = stringTables<SharedWord>(import.meta.glob('../../common/texts/{??,??-??}.ts', { eager: true, import: 'WORDS' }))
