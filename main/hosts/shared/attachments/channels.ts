// What every editor's page asks about files that the user gives to the assistant.

import { channelTable, form } from '../../../../runtime/channel-table'

export interface AttachmentMeta {
  path: string
  name: string
  /** In lower case, without the point. */
  ext: string
  sizeBytes: number
}

export interface AttachmentBatch {
  accepted: AttachmentMeta[]
  /** A sentence for each file that was refused. */
  rejected: string[]
}

export type AttachmentTextReply =
  | { ok: true; name: string; totalChars: number; offset: number; text: string }
  | { ok: false; error: string }

export type ImageReply = { ok: true; base64: string; mime: string } | { ok: false; error: string }

export const ATTACHMENTS = channelTable('attachments', {
  requests: {
    /** Nothing when the user cancelled. */
    pickAttachments: form<() => AttachmentBatch | null>(),
    addAttachments: form<(paths: string[]) => AttachmentBatch>(),
    addPastedImage: form<(bytes: Uint8Array, extension: string) => AttachmentBatch>(),
    /** At most 48,000 characters at once. */
    readAttachment: form<(path: string, offset: number, maxChars: number) => AttachmentTextReply>(),
    readImage: form<(path: string) => ImageReply>(),
  },
})
