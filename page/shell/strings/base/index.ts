import { stringTables } from '../../../strings'
import type { BaseKey } from './en'

export const BASE_STRINGS = stringTables<BaseKey>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))

export type { BaseKey, BaseStrings } from './en'
