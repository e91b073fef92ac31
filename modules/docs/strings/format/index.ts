// The words of the Format panel.

import { stringTables } from '../../../../page/strings'
import type { FormatStrings } from './en'

export type FormatKey = keyof FormatStrings

export const FORMAT_STRINGS = stringTables<FormatKey>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))
