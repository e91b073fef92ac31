// What the box for a PDF's password may ask: nothing else of the program is in its reach.

import { PDF_PASSWORD_CHANNELS } from '../../main/pdf/host/export/channels'
import type { PageLink } from '../../runtime/bridge'
import { operationsOf, type OperationsOf } from '../../runtime/channel-table'

export type PdfPasswordApi = OperationsOf<typeof PDF_PASSWORD_CHANNELS>

export function pdfPasswordOperations(link: PageLink): PdfPasswordApi {
  return operationsOf(link, PDF_PASSWORD_CHANNELS)
}
