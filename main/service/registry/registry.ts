// The registry of the signed-in account, with what lasts longer than a request: subjects that are followed while they are checked,
// checks that the assistant waits for, and reports that are on their way.

import { join } from 'node:path'
import { CERTIDAO_EXTENSIONS, type RegistryCreateInput } from '../../../common/service-input'
import type { AppWindow, Dialogs, Page } from '../../../runtime/types'
import { Turns, writeFileAtomic } from '../../files'
import type { KestroClient } from '../client'
import { KestroNotSignedInError } from '../errors'
import type { RegistryCertidaoOutcome, RegistryCheckOutcome, RegistryResult } from '../records/registry'
import { uploadRegistryCertidao } from './certificate'
import { answering } from './failures'
import { createRegistrySubject, getRegistrySections, getRegistrySubject, removeRegistrySubject } from './registry-client'
import { downloadRegistryPdf, forgetReports, keepReport, type StateInTab } from './reports'
import { SubjectFollows, isTransient } from './subject-follows'

export interface RegistryParts {
  client: KestroClient
  dialogs: Dialogs
  downloadsFolder: string
  /** What the signed-in account keeps on this computer; fails when nobody is signed in. */
  accountFolder(): string
  stateInTab: StateInTab
}

const CHECK_WAIT_MS = 4 * 60_000

export class Registry {
  readonly client: KestroClient
  readonly follows: SubjectFollows
  readonly #checks = new Set<{ token: string | null; cancelled: AbortController }>()
  readonly #turns = new Turns()
  /** Ends with the account's turn. */
  #session = new AbortController()

  constructor(private readonly parts: RegistryParts) {
    this.client = parts.client
    this.follows = new SubjectFollows(uuid => getRegistrySubject(this.client, uuid))
  }

  /** Another user is signed in from now on, or nobody. */
  resetRegistryFollows(): void {
    this.#session.abort(new KestroNotSignedInError())
    this.#session = new AbortController()
    this.follows.endAll()
  }

  /** The assistant's own check: adds the company and waits for what is found. The token names the waiting. */
  async checkRegistrySubject(
    input: RegistryCreateInput,
    page: Page,
    token: string | null = null,
    waitMs = CHECK_WAIT_MS,
  ): Promise<RegistryResult<RegistryCheckOutcome>> {
    const check = { token, cancelled: new AbortController() }
    this.#checks.add(check)
    const endListening = page.destroyed.listen(() => check.cancelled.abort())
    try {
      return await this.#check(input, page, check.cancelled.signal, waitMs)
    } finally {
      endListening()
      this.#checks.delete(check)
    }
  }

  /** Ends the waiting; the service goes on with the checks. */
  cancelRegistryCheck(token: string): void {
    for (const check of this.#checks) if (check.token === token) check.cancelled.abort()
  }

  async removeSubject(uuid: string): Promise<RegistryResult<true>> {
    const removed = await removeRegistrySubject(this.client, uuid)
    if (!removed.ok) return removed
    this.follows.end(uuid)
    try {
      const folder = this.#reportsOf(uuid)
      await this.#turns.take(uuid, () => forgetReports(folder, this.parts.stateInTab))
    } catch (error) {
      console.warn('[kestro-registry] the reports on a removed subject stay:', error)
    }
    return removed
  }

  async pickAndUploadCertidao(window: AppWindow, uuid: string): Promise<RegistryCertidaoOutcome> {
    const filters = [{ name: 'Certidão permanente', extensions: CERTIDAO_EXTENSIONS }]
    const [path] = await this.parts.dialogs.open(window, { filters })
    return path === undefined ? { status: 'canceled' } : uploadRegistryCertidao(this.client, uuid, path)
  }

  /** Null when the user names no place for it. */
  savePdf(window: AppWindow, uuid: string): Promise<RegistryResult<string | null>> {
    return answering(async () => {
      const { bytes, fileName } = await downloadRegistryPdf(this.client, uuid, this.#session.signal)
      const startPath = join(this.parts.downloadsFolder, fileName)
      const path = await this.parts.dialogs.save(window, { startPath, filters: [{ name: 'PDF', extensions: ['pdf'] }] })
      if (path) await writeFileAtomic(path, bytes)
      return path ?? null
    })
  }

  /** A copy to be shown in a tab. */
  cachePdf(uuid: string): Promise<RegistryResult<string>> {
    return answering(async () => {
      const { signal } = this.#session
      const folder = this.#reportsOf(uuid)
      const report = await downloadRegistryPdf(this.client, uuid, signal)
      signal.throwIfAborted()
      return this.#turns.take(uuid, () => keepReport(folder, report, this.parts.stateInTab))
    })
  }

  async #check(
    input: RegistryCreateInput,
    page: Page,
    cancelled: AbortSignal,
    waitMs: number,
  ): Promise<RegistryResult<RegistryCheckOutcome>> {
    const creation = await createRegistrySubject(this.client, input)
    if (!creation.ok) return creation
    const outcome: RegistryCheckOutcome = { ...creation.value, sections: null, cancelled: false, followError: null }
    if (outcome.subject.checking) {
      const followed = await this.follows.whenChecked(outcome.subject.uuid, page, cancelled, waitMs)
      if (cancelled.aborted) return { ok: true, value: { ...outcome, cancelled: true } }
      if (followed.ok) outcome.subject = followed.value
      else if (!isTransient(followed)) return followed
      else Object.assign(outcome, { followError: followed.code, ...(followed.last && { subject: followed.last }) })
    }
    if (!outcome.subject.checking) {
      const sections = await getRegistrySections(this.client, outcome.subject.uuid)
      if (sections.ok) outcome.sections = sections.value
    }
    return { ok: true, value: outcome }
  }

  #reportsOf(uuid: string): string {
    return join(this.parts.accountFolder(), 'reports', uuid)
  }
}
