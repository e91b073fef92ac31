import { stringTables } from '../../../strings'
import type { RegistryKey } from './en'

export const REGISTRY_STRINGS = stringTables<RegistryKey>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))

export { REPORT_TEXTS, type ReportKey } from './report'
export type { RegistryKey } from './en'
