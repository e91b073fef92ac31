// The texts of the counterparty screens. What is said elsewhere too has its own name here, and is translated there.

import { joinTables, makeTables } from '../../../../common'
import { stringTables } from '../../../strings'
import { SERVICE_WORDS } from '../shared'
import type { RegistryStrings } from './en'

const OWN = stringTables<keyof RegistryStrings>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))

const SHARED = makeTables(lang => {
  const words = SERVICE_WORDS[lang]
  const own = OWN[lang]
  return {
    ktRgRetry: words.tryAgain,
    ktRgLoading: words.loading,
    ktRgRefresh: words.refresh,
    ktRgCancel: words.cancel,
    ktRgDelete: words.delete,
    ktRgSave: words.save,
    ktRgSaving: words.saving,
    ktRgCopy: words.copy,
    ktRgCopied: words.copied,
    ktRgDecisionComment: words.comment,
    ktRgWebsite: words.website,
    ktRgColEmployees: own.ktRgEmployees,
    ktRgCompleteTitle: own.ktRgComplete,
  }
})

export const REGISTRY_STRINGS = joinTables(OWN, SHARED)
export type RegistryKey = keyof (typeof REGISTRY_STRINGS)['en']
