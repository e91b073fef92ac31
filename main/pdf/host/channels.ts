// What the page of the PDF editor asks of its host, and what the host tells it.

import { channelTable, form } from '../../../runtime/channel-table'

export interface PdfFile {
  path: string
  bytes: Uint8Array
}

/** What the user chose in the menu bar; the page does it. */
export type PdfCommand = 'print' | 'zoom-in' | 'zoom-out' | 'zoom-reset'

export const PDF = channelTable('pdf', {
  requests: {
    /** The file of the tab, asked whenever the page loads. Fails when it cannot be read. */
    readFile: form<() => PdfFile>(),
    /** On paper, as it lies on disk. False when the user cancelled. */
    print: form<() => boolean>(),
  },
  events: {
    command: form<PdfCommand>(),
  },
})
