// The words of which colours get their names.

import { stringTables } from '../../strings'
import type { ColourWord } from './en'

export type { ColourWord }

export const COLOUR_WORDS = stringTables<ColourWord>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))
