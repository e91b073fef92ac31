// The words of what people put into a document.

import { stringTables } from '../../../../page/strings'
import type { InsertStrings } from './en'

export type InsertKey = keyof InsertStrings

export const INSERT_STRINGS = stringTables<InsertKey>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))
