import { stringTables } from '../../../strings'
import type { ServiceKey } from './en'

export const SERVICE_STRINGS = stringTables<ServiceKey>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))

export type { ServiceKey } from './en'
