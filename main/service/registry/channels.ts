// What the registry's screens ask. What a page gives is checked in the main process: an input in the wrong form is answered with the
// failure "invalid", and nothing is sent.

import type {
  RegistryCreateInput,
  RegistryPatchInput,
  CounterpartyFlagDecision,
  CounterpartySubjectKind,
} from '../../../common/service-input'
import { channelTable, form } from '../../../runtime/channel-table'
import type {
  RegistryCapabilities,
  RegistryCertidaoOutcome,
  RegistryCreation,
  RegistryList,
  RegistryLookup,
  RegistryPdfOutcome,
  RegistryResult,
  RegistryRow,
  RegistryRun,
  RegistrySection,
  RegistrySubject,
  RegistrySubjectUpdate,
} from '../records/registry'

export interface RegistryListQuery {
  search?: string
  kind?: CounterpartySubjectKind
  limit?: number
  offset?: number
}

export interface RegistryRunInput {
  /** These checks alone. */
  codes?: string[]
  /** Asks every source again, also where a recent answer exists. */
  force?: boolean
}

export interface RegistryDecisionInput {
  /** Null takes the decision back. */
  decision: CounterpartyFlagDecision | null
  /** "false-positive" needs one. */
  comment?: string
}

/** Subjects and flags are named by their UUID. */
export const KESTRO_REGISTRY = channelTable('kestro-registry', {
  requests: {
    capabilities: form<() => RegistryResult<RegistryCapabilities>>(),
    lookup: form<(query: string) => RegistryResult<RegistryLookup>>(),
    create: form<(input: RegistryCreateInput) => RegistryResult<RegistryCreation>>(),
    list: form<(query?: RegistryListQuery) => RegistryResult<RegistryList>>(),
    get: form<(id: string) => RegistryResult<RegistrySubject>>(),
    sections: form<(id: string) => RegistryResult<RegistrySection[]>>(),
    /** Further rows of a section. */
    sectionPage:
      form<(id: string, section: string, query?: { offset?: number; limit?: number }) => RegistryResult<{ rows: RegistryRow[] }>>(),
    run: form<(id: string, input: RegistryRunInput) => RegistryResult<RegistryRun>>(),
    patch: form<(id: string, changes: RegistryPatchInput) => RegistryResult<RegistrySubject>>(),
    decide: form<(id: string, flagId: string, input: RegistryDecisionInput) => RegistryResult<RegistrySubject>>(),
    remove: form<(id: string) => RegistryResult<true>>(),
    /** This page shows the subject while it is checked, and is told how that goes. */
    watch: form<(id: string) => void>(),
    unwatch: form<(id: string) => void>(),
    /** Sends a report that was saved from this page into a project: that of the tab, or else the one named here. */
    attachPdf: form<(path: string, project: string | null) => RegistryPdfOutcome>(),
    /** Pages of public registers only, in the browser. */
    openUrl: form<(url: string) => void>(),
  },
  asking: {
    /** Asks for the file. */
    uploadCertidao: form<(id: string) => RegistryCertidaoOutcome>(),
    /** Asks where to. */
    savePdf: form<(id: string) => RegistryPdfOutcome>(),
  },
  leading: {
    /** In a tab of its own. */
    viewPdf: form<(id: string) => RegistryPdfOutcome>(),
  },
  events: { update: form<RegistrySubjectUpdate>() },
})
