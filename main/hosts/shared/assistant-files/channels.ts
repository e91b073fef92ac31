// What every editor's page asks about the files that the assistant gets, and those that it writes.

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

/** What the assistant reads at once of an attached file or of the open document, in UTF-16 units: some fifteen pages. */
export const TEXT_SLICE_CHARS = 48_000

export type AttachmentTextReply =
  | { ok: true; name: string; totalChars: number; offset: number; text: string }
  | { ok: false; error: string }

export type ImageReply = { ok: true; base64: string; mime: string } | { ok: false; error: string }

/** A document that the assistant writes: a Word document opens in a new tab, unsaved; the others are files from the start. */
export interface AiDocumentRequest {
  type: 'docx' | 'pdf' | 'md' | 'xlsx' | 'csv'
  title: string
  /** HTML; Markdown for "md"; rows with commas between their fields for "xlsx" and "csv". */
  content: string
  /** The service project that a "docx" belongs to. */
  project?: { uuid: string; name?: string }
  /** For "docx": the document starts with its changes tracked. */
  revisions?: boolean
  /** For "docx". */
  layout?: 'report'
  /** For "xlsx". */
  sheetName?: string
  /** The user reads along, and writes nothing meanwhile. */
  isAwaited?: boolean
}

export const ASSISTANT_FILES = channelTable('assistant-files', {
  requests: {
    addAttachments: form<(paths: string[]) => AttachmentBatch>(),
    addPastedImage: form<(bytes: Uint8Array, extension: string) => AttachmentBatch>(),
    /** At most `TEXT_SLICE_CHARS` at once. */
    readAttachment: form<(path: string, offset: number, maxChars: number) => AttachmentTextReply>(),
    readImage: form<(path: string) => ImageReply>(),
    createDocument: form<(request: AiDocumentRequest) => { ok: true; path?: string } | { ok: false; error: string }>(),
  },
  asking: {
    /** Nothing when the user cancelled. */
    pickAttachments: form<() => AttachmentBatch | null>(),
  },
})
