// What the page of an editor that has no functions yet asks of its host.

import type { EditorModule } from '../../../common'
import { channelTable, form } from '../../../runtime/channel-table'

export type PlainTable = ReturnType<typeof plainTable>

export function plainTable(kind: EditorModule) {
  return channelTable(kind, { requests: { documentName: form<() => string>() } })
}
