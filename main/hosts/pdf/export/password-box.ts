// Asks for the password of a protected PDF that becomes a document of another kind, in a box over the window. It stays while the password is tried.

import { getUiLang } from '../../../../common'
import { channelsOf } from '../../../../runtime/channel-table'
import type { AppWindow, PageOptions, View } from '../../../../runtime/types'
import type { PageRecords } from '../../shared'
import { tm } from '../../../shell'
import { PDF_PASSWORD_CHANNELS, type PdfPasswordState } from './channels'
import { tExport } from './texts'

const SIZE = { width: 392, height: 184 }
const PAGE: PageOptions = {
  kind: 'pdf-password',
  folder: 'pages/pdf-password',
  bridge: 'bridge/pdf-password.js',
  channels: channelsOf(PDF_PASSWORD_CHANNELS),
}

interface PasswordBoxParts {
  window: AppWindow
  fileName: string
  /** By the page of each open box. */
  boxes: PageRecords<PasswordBox>
  /** The user has closed the box, also while a password is tried. */
  cancel: () => void
}

export class PasswordBox {
  readonly #parts: PasswordBoxParts
  #state: PdfPasswordState
  #page: View | undefined
  #answer: ((password: string) => void) | undefined
  #isClosing = false

  constructor(parts: PasswordBoxParts) {
    this.#parts = parts
    this.#state = { fileName: parts.fileName, retry: false, busy: false, lang: getUiLang(), strings: stringsOfBox() }
  }

  get state(): PdfPasswordState {
    return this.#state
  }

  /** Never resolves when the user cancels. */
  ask(retry: boolean): Promise<string> {
    this.#change({ retry, busy: false })
    this.#page ??= this.#open()
    return new Promise(resolve => (this.#answer = resolve))
  }

  submit(password: string): void {
    this.#change({ busy: true })
    this.#answer?.(password)
    this.#answer = undefined
  }

  /** As the user does it. */
  cancel(): void {
    this.#page?.close()
  }

  close(): void {
    this.#isClosing = true
    this.#page?.close()
  }

  #open(): View {
    const { window, boxes, cancel } = this.#parts
    const page = window.openDialog(PAGE, { title: this.#state.strings.title, ...SIZE })
    boxes.add(page, this)
    page.destroyed.listen(() => this.#isClosing || cancel())
    return page
  }

  #change(change: Partial<PdfPasswordState>): void {
    this.#state = { ...this.#state, ...change }
    this.#page?.push(PDF_PASSWORD_CHANNELS.events.state, this.#state)
  }
}

function stringsOfBox(): PdfPasswordState['strings'] {
  return {
    title: tm('enterPassword'),
    prompt: tExport('pwdPrompt'),
    retryPrompt: tExport('pwdRetryPrompt'),
    ok: tm('ok'),
    cancel: tm('cancel'),
    verifying: tExport('pwdVerifying'),
    label: tm('password'),
    placeholder: tExport('pwdPlaceholder'),
    show: tExport('pwdShow'),
    hide: tExport('pwdHide'),
  }
}
