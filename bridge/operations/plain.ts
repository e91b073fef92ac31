// The operations of an editor's page that shows its document's name and nothing more.

import { recordOf, textOf } from '../../common'
import { PLAIN_CHANNELS, type PlainDocument, type PlainEvents, type PlainRequests } from '../../main/shell/channels'
import type { PageLink } from '../../runtime/bridge'
import { asking } from './ask'
import { editorPageOperations } from './editor-page'

export type PlainApi = ReturnType<typeof plainOperations>

export function plainOperations(link: PageLink) {
  const ask = asking<PlainRequests>(link)
  return {
    ...editorPageOperations(link),
    getDocument: async () => documentOf(await ask(PLAIN_CHANNELS.getDocument)),
    onDocumentRenamed: (handler: (document: PlainEvents[typeof PLAIN_CHANNELS.documentRenamed]) => void) =>
      link.listen(PLAIN_CHANNELS.documentRenamed, document => handler(documentOf(document))),
  }
}

function documentOf(value: unknown): PlainDocument {
  return { name: textOf(recordOf(value).name) }
}
