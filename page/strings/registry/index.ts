/*
 * Gathers the registry's texts in the brand's three languages, with keys defined by the English
 * table.
 */
import type { BrandLang } from '../../../common'
import { EN, type RegistryKey } from './en'
import { PT } from './pt'
import { RU } from './ru'

export const REGISTRY_STRINGS: Record<BrandLang, Record<RegistryKey, string>> = { ru: RU, pt: PT, en: EN }

export { REPORT_TEXTS, type ReportKey } from './report'
export type { RegistryKey } from './en'
