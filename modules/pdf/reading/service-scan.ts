// The text of a scan as the legal service reads it, for pages that this computer cannot make out. The file is sent once, as a whole: at once,
// or after the user has agreed, as he wants it in the settings.

import type { PdfApi } from '../../../bridge'
import type { DocumentTextErrorCode } from '../../../main/service/records/document-text'
import { Store } from '../../editor'

interface ServiceScanState {
  /** "asked": the user has not said yet whether the file may be sent. "signed-out": an account would let it be read. */
  state: 'asked' | 'reading' | 'failed' | 'signed-out' | undefined
  /** Another one when pages that had no text may have one now. */
  round: number
}

const STATES: Partial<Record<DocumentTextErrorCode, ServiceScanState['state']>> = {
  'needs-consent': 'asked',
  'signed-out': 'signed-out',
  // Who has stopped it knows why nothing comes.
  cancelled: undefined,
}

export class ServiceScan {
  readonly store = new Store<ServiceScanState>({ state: undefined, round: 0 })
  isSignedOut = false
  #pages: Promise<readonly string[] | undefined> | undefined

  constructor(
    private readonly api: Pick<
      PdfApi,
      'documentText' | 'retryDocumentText' | 'cancelDocumentText' | 'onDocumentTextProgress' | 'reportScanTexts'
    >,
    private readonly path: () => string,
  ) {}

  /** Nothing when the service cannot read it either, or may not: then it does not wait for the user. */
  async read(page: number): Promise<string | undefined> {
    this.#pages ??= this.#follow(this.api.documentText(this.path()))
    return (await this.#pages)?.[page]
  }

  /** That the file is sent. */
  agree(): void {
    this.#begin(this.api.documentText(this.path(), { consent: true }))
  }

  tryAgain(): void {
    this.#begin(this.api.retryDocumentText(this.path()))
  }

  /** The user may have signed in elsewhere. */
  async lookAgain(): Promise<void> {
    if (!this.isSignedOut) return
    this.isSignedOut = false
    this.#pages = this.#follow(this.api.documentText(this.path()))
    if (await this.#pages) this.store.change({ round: this.store.snapshot.round + 1 })
  }

  stop(): void {
    void this.api.cancelDocumentText(this.path())
  }

  #begin(reading: ReturnType<PdfApi['documentText']>): void {
    this.#pages = this.#follow(reading)
    this.store.change({ state: 'reading', round: this.store.snapshot.round + 1 })
  }

  async #follow(reading: ReturnType<PdfApi['documentText']>): Promise<readonly string[] | undefined> {
    const endHearing = this.api.onDocumentTextProgress(({ path, phase }) => {
      if (path === this.path() && ['uploading', 'processing'].includes(phase)) this.store.change({ state: 'reading' })
    })
    const result = await reading.finally(endHearing)
    this.isSignedOut = !result.ok && result.code === 'signed-out'
    if (result.ok) {
      const pages = result.value.pages ?? [result.value.text]
      this.api.reportScanTexts(pages)
      this.store.change({ state: undefined })
      return pages
    }
    this.store.change({ state: result.code in STATES ? STATES[result.code] : 'failed' })
    return undefined
  }
}
