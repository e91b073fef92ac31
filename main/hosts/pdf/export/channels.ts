// Between the box that asks for a protected PDF's password and its host.

import type { Lang } from '../../../../common'
import { channelTable, form } from '../../../../runtime/channel-table'

export interface PdfPasswordState {
  fileName: string
  /** The last password was refused. */
  retry: boolean
  /** One is being tried. */
  busy: boolean
  lang: Lang
  strings: PdfPasswordStrings
}

export type PdfPasswordStrings = Record<
  'title' | 'prompt' | 'retryPrompt' | 'ok' | 'cancel' | 'verifying' | 'label' | 'placeholder' | 'show' | 'hide',
  string
>

export const PDF_PASSWORD_CHANNELS = channelTable('pdf-password', {
  requests: { getState: form<() => PdfPasswordState>() },
  messages: {
    submit: form<(password: string) => void>(),
    cancel: form<() => void>(),
  },
  events: { state: form<PdfPasswordState>() },
})
