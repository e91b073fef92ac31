// What the page of every editor may ask beside its own host: it belongs to the window, and has the assistant at its side.

import type { PageLink } from '../../runtime/bridge'
import { assistantOperations } from './assistant'
import { attachmentOperations } from './attachments'
import { chatOperations } from './chats'
import { editorPageOperations } from './editor-page'

export function editorOperations(link: PageLink) {
  return { ...editorPageOperations(link), ...chatOperations(link), ...assistantOperations(link), ...attachmentOperations(link) }
}
