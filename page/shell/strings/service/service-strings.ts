// Texts around the legal service. What is said elsewhere too has its own name here, and is translated there.

import { joinTables, makeTables } from '../../../../common'
import { stringTables } from '../../../strings'
import { REGISTRY_STRINGS } from '../registry'
import { SERVICE_WORDS } from '../shared'
import type { ServiceStrings } from './en'

const OWN = stringTables<keyof ServiceStrings>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))

const SHARED = makeTables(lang => {
  const words = SERVICE_WORDS[lang]
  const registry = REGISTRY_STRINGS[lang]
  const own = OWN[lang]
  return {
    // Account
    ktDeviceCancel: words.cancel,
    ktRetry: words.tryAgain,

    // Documents and projects of the service
    ktDocsNav: words.documents,
    ktDocsOpen: words.open,
    ktDocsRefresh: words.refresh,
    ktDocsMore: registry.ktRgMore,
    ktUploadNo: registry.ktRgAttachLater,
    ktConflictOverwrite: words.overwrite,
    ktProjectDocuments: words.documents,
    ktProjectsRefresh: words.refresh,
    ktSendFolderClose: words.close,
    ktSendFolderDone: words.done,

    // Settings, notices
    ktServerCheck: registry.ktRgCheck,
    ktServerSave: words.save,
    ktNtClose: words.close,

    // Counterparty checks and their report
    ktCpCheck: registry.ktRgCheck,
    ktCpChecking: own.ktServerChecking,
    ktCpCheckedAt: registry.ktRgCheckedAt,
    ktCpHistoryEmpty: registry.ktRgHistoryEmpty,
    ktCpCopy: words.copy,
    ktCpInn: registry.ktRgInn,
    ktCpSecCard: registry.ktRgProfile,
    ktCpSecRequisites: registry.ktRgRequisites,
    ktCpSecGraph: registry.ktRgGraph,
    ktCpRowFullName: registry.ktRgFullName,
    ktCpRowAddress: registry.ktRgAddress,
    ktCpRowRegDate: registry.ktRgRegistered,
    ktCpRowFounders: registry.ktRgFounders,
    ktCpColYear: registry.ktRgColYear,
    ktCpColRevenue: registry.ktRgColRevenue,
    ktCpColProfit: registry.ktRgColProfit,
    ktCpColAssets: registry.ktRgColAssets,

    // Playbooks, library
    ktPbNav: own.ktPbTitle,
    ktPbNewTitle: own.ktPbNew,
    ktPbBack: registry.ktRgBack,
    ktPbRefresh: words.refresh,
    ktPbSave: words.save,
    ktPbSaving: words.saving,
    ktPbCancel: words.cancel,
    ktPbDelete: words.remove,
    ktPbErrSignedOut: own.ktPbSignInHint,
    ktLibSearchAction: words.search,
    ktLibSearching: registry.ktRgFinding,
    ktLibErrSignedOut: own.ktLibSignInHint,
  }
})

export const SERVICE_STRINGS = joinTables(OWN, SHARED)
export type ServiceKey = keyof (typeof SERVICE_STRINGS)['en']
