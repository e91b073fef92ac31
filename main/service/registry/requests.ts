// The requests of the registry's screens.

import { textOf } from '../../../common'
import {
  counterpartyUuid,
  isRegistryUrl,
  projectUuid,
  registryCreateInput,
  registryDecisionInput,
  registryListQuery,
  registryLocalPath,
  registryPatchInput,
  registryQuery,
  registryRunInput,
  registrySectionId,
  registrySectionQuery,
} from '../../../common/service-input'
import { ANY_PAGE, answerPages, checked } from '../../../runtime/channel-table'
import type { Channels, Page } from '../../../runtime/types'
import type { RegistryFailure, RegistryPdfOutcome } from '../records/registry'
import { shaped } from '../shaped'
import { KESTRO_REGISTRY } from './channels'
import type { Registry } from './registry'
import {
  createRegistrySubject,
  decideRegistryFlag,
  getRegistrySectionPage,
  getRegistrySections,
  getRegistrySubject,
  listRegistrySubjects,
  patchRegistrySubject,
  registryCapabilities,
  registryLookup,
  runRegistrySubject,
} from './registry-client'

/** What the registry needs of the program around it. */
export interface RegistrySurroundings {
  /** The project of the page's tab, or else the one that the page names. */
  projectOfSender(page: Page, claimed?: string | null): string | null
  projectName(uuid: string): string | null
  /** The page may use these files from now on. */
  grantPaths(page: Page, paths: readonly string[]): void
  /** The path in its canonical form when the page may use it. */
  authorizedPath(page: Page, path: string): string | null
  /** In a tab for PDF files; one that shows the file already loads it again. */
  openReport(path: string): Promise<boolean>
  uploadToProject(path: string, projectUuid: string): Promise<{ status: 'uploaded' } | { status: 'error'; code: string }>
  openUrl(url: string): void
}

const INVALID: RegistryFailure = { ok: false, code: 'invalid', message: null }
const INVALID_FILE = { status: 'error', code: 'invalid', message: null } as const

export function answerRegistryRequests(channels: Channels, registry: Registry, surroundings: RegistrySurroundings): void {
  const { client } = registry
  answerPages(channels, KESTRO_REGISTRY, ANY_PAGE, {
    capabilities: () => registryCapabilities(client),
    lookup: shaped(INVALID, [registryQuery], (_, query) => registryLookup(client, query)),
    create: shaped(INVALID, [registryCreateInput], (_, input) => createRegistrySubject(client, input)),
    list: shaped(INVALID, [registryListQuery], (_, query) => listRegistrySubjects(client, query)),
    get: shaped(INVALID, [counterpartyUuid], (_, id) => getRegistrySubject(client, id)),
    sections: shaped(INVALID, [counterpartyUuid], (_, id) => getRegistrySections(client, id)),
    sectionPage: shaped(INVALID, [counterpartyUuid, registrySectionId, registrySectionQuery], (_, id, section, query) =>
      getRegistrySectionPage(client, id, section, query),
    ),
    run: shaped(INVALID, [counterpartyUuid, registryRunInput], (_, id, input) => runRegistrySubject(client, id, input)),
    patch: shaped(INVALID, [counterpartyUuid, registryPatchInput], (_, id, changes) => patchRegistrySubject(client, id, changes)),
    decide: shaped(INVALID, [counterpartyUuid, counterpartyUuid, registryDecisionInput], (_, id, flagId, input) =>
      decideRegistryFlag(client, id, flagId, input),
    ),
    remove: shaped(INVALID, [counterpartyUuid], (_, id) => registry.removeSubject(id)),
    uploadCertidao: shaped(INVALID_FILE, [counterpartyUuid], (page, id) => registry.pickAndUploadCertidao(page.window, id)),
    watch: shaped(undefined, [counterpartyUuid], (page, id) => registry.follows.watch(id, page)),
    unwatch: shaped(undefined, [counterpartyUuid], (page, id) => registry.follows.unwatch(id, page)),
    savePdf: shaped(INVALID_FILE, [counterpartyUuid], async (page, id): Promise<RegistryPdfOutcome> => {
      const saved = await registry.savePdf(page.window, id)
      if (!saved.ok) return { status: 'error', code: saved.code, message: saved.message }
      if (saved.value === null) return { status: 'canceled' }
      surroundings.grantPaths(page, [saved.value])
      const uuid = surroundings.projectOfSender(page)
      return { status: 'saved', path: saved.value, project: uuid === null ? null : { uuid, name: surroundings.projectName(uuid) } }
    }),
    viewPdf: shaped(INVALID_FILE, [counterpartyUuid], async (_, id): Promise<RegistryPdfOutcome> => {
      const cached = await registry.cachePdf(id)
      if (!cached.ok) return { status: 'error', code: cached.code, message: cached.message }
      const isOpen = await surroundings.openReport(cached.value)
      return isOpen ? { status: 'opened' } : { status: 'error', code: 'failed', message: null }
    }),
    attachPdf: checked([registryLocalPath, projectUuid], async (page, path, claimed): Promise<RegistryPdfOutcome> => {
      const file = surroundings.authorizedPath(page, path)
      const project = surroundings.projectOfSender(page, claimed)
      if (file === null || project === null) return { status: 'error', code: 'not-authorized' }
      return surroundings.uploadToProject(file, project)
    }),
    openUrl: checked([textOf], (_, url) => {
      if (isRegistryUrl(url)) surroundings.openUrl(url)
    }),
  })
}
