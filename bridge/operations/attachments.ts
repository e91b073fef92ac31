// Files that the user gives to the assistant, in every editor's page.

import { ATTACHMENT_CHANNELS as ATTACHMENTS, type AttachmentRequests } from '../../main/hosts/shared/attachments/channels'
import type { PageLink } from '../../runtime/bridge'
import { askingHost } from './ask'

export function attachmentOperations(link: PageLink) {
  const ask = askingHost<AttachmentRequests>(link)
  return {
    pickAttachments: () => ask(ATTACHMENTS.pick),
    addAttachments: (paths: string[]) => ask(ATTACHMENTS.add, paths),
    addPastedImage: (bytes: Uint8Array, extension: string) => ask(ATTACHMENTS.addPastedImage, bytes, extension),
    readAttachment: (path: string, offset: number, maxChars: number) => ask(ATTACHMENTS.read, path, offset, maxChars),
    readImage: (path: string) => ask(ATTACHMENTS.readImage, path),
  }
}
