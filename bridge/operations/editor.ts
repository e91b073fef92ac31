// What the page of every editor may ask: its own host's requests, and what it needs to be a part of the window with the assistant at
// its side.

import type { DOCS } from '../../main/hosts/docs/channels'
import type { MARKDOWN } from '../../main/hosts/markdown/channels'
import { DOCUMENT } from '../../main/hosts/shared/channels'
import type { PDF } from '../../main/hosts/pdf/channels'
import type { FILE_TEMPLATES } from '../../main/service/editors/channels'
import type { SLIDES } from '../../main/hosts/slides/channels'
import type { SHEETS } from '../../main/hosts/sheets/channels'
import type { PageLink } from '../../runtime/bridge'
import { operationsOf, type OperationsOf, type TableParts } from '../../runtime/channel-table'
import { assistantOperations } from './assistant'
import { editorPageOperations } from './editor-page'

export type EditorApi<Table extends TableParts> = ReturnType<typeof sharedOperations> & OperationsOf<Table>
export type DocsApi = EditorApi<typeof DOCS> & OperationsOf<typeof FILE_TEMPLATES>
export type MarkdownApi = EditorApi<typeof MARKDOWN>
export type PdfApi = EditorApi<typeof PDF>
export type SheetsApi = EditorApi<typeof SHEETS>
export type SlidesApi = EditorApi<typeof SLIDES>

/** `table` is that of the editor's host. */
export function editorOperations<Table extends TableParts>(link: PageLink, table: Table): EditorApi<Table> {
  return { ...sharedOperations(link), ...operationsOf(link, table) }
}

function sharedOperations(link: PageLink) {
  return {
    ...editorPageOperations(link),
    ...assistantOperations(link),
    ...operationsOf(link, DOCUMENT),
  }
}
