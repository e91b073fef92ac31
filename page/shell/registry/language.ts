import { BUILD_BRAND } from '../../../common'
import type { RegistryLang } from './words'

/** The registers' own words, dates and amounts are shown in their language, whatever the program speaks. */
export const REGISTRY_LANG: RegistryLang = BUILD_BRAND.registryLang
