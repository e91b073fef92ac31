// The registers' own words, dates and amounts are shown in the language of the register, whatever the program speaks.

import { createContext, useContext } from 'react'
import { BUILD_BRAND } from '../../../common'
import type { RegistryLang } from './words'

export const RegistryLanguage = createContext<RegistryLang>(BUILD_BRAND.registryLang)

export function useRegistryLang(): RegistryLang {
  return useContext(RegistryLanguage)
}
