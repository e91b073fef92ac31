// What every editor's page asks about files that the user gives to the assistant.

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

export const ATTACHMENT_CHANNELS = {
  pick: 'attachments:pick',
  add: 'attachments:add',
  addPastedImage: 'attachments:add-pasted-image',
  read: 'attachments:read',
  readImage: 'attachments:read-image',
} as const

export interface AttachmentRequests {
  /** Nothing when the user cancelled. */
  [ATTACHMENT_CHANNELS.pick]: () => AttachmentBatch | null
  [ATTACHMENT_CHANNELS.add]: (paths: string[]) => AttachmentBatch
  [ATTACHMENT_CHANNELS.addPastedImage]: (bytes: Uint8Array, extension: string) => AttachmentBatch
  /** At most 48,000 characters at once. */
  [ATTACHMENT_CHANNELS.read]: (path: string, offset: number, maxChars: number) => AttachmentTextReply
  [ATTACHMENT_CHANNELS.readImage]: (path: string) => ImageReply
}
