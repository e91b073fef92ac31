// What the pages in boxes over the window may ask: nothing else of the program is in their reach.

import type { PDF_PASSWORD_CHANNELS } from '../../main/hosts/pdf/export/channels'
import type { UPDATE_BOX } from '../../main/update/channels'
import type { OperationsOf } from '../../runtime/channel-table'

export type PdfPasswordApi = OperationsOf<typeof PDF_PASSWORD_CHANNELS>
export type UpdateApi = OperationsOf<typeof UPDATE_BOX>
