// Files that the user gives to the assistant: which are taken, and what text they hold.

import { stat } from 'node:fs/promises'
import { basename } from 'node:path'
import { ATTACHABLE_DOCUMENTS, ATTACHABLE_PICTURES, ATTACHABLE_TEXTS, CodedError, ToldError, imageTypeOf } from '../../../../common'
import { readPlainFile } from '../../../files'
import { tm } from '../../../shell'
import { TEXT_SLICE_CHARS, type AttachmentBatch, type AttachmentMeta, type AttachmentTextReply, type ImageReply } from './channels'
import { readFailureText, tFiles } from '../file-texts'

/** Reads any kind of document as text. */
export type ParseFileToText = (path: string) => Promise<{ ok: boolean; kind: string; text?: string; error?: string; code?: string }>

const MIB = 1024 * 1024
const ATTACHMENT_MAX_MIB = 50
const ATTACHMENT_MAX_BYTES = ATTACHMENT_MAX_MIB * MIB
export const ATTACHMENT_IMAGE_MAX_BYTES = 5 * MIB

export const ATTACHMENT_EXTS = [...ATTACHABLE_TEXTS, ...ATTACHABLE_DOCUMENTS, ...ATTACHABLE_PICTURES]

const TEXT_CACHE_SIZE = 8

export async function collectAttachments(paths: readonly string[]): Promise<AttachmentBatch> {
  const results = await Promise.all(paths.map(statAttachment))
  return {
    accepted: results.filter(result => typeof result !== 'string'),
    rejected: results.filter(result => typeof result === 'string'),
  }
}

/** A sentence when the file is refused. */
async function statAttachment(path: string): Promise<AttachmentMeta | string> {
  const name = basename(path)
  const ext = extensionOrName(path)
  const isImage = ATTACHABLE_PICTURES.includes(ext)
  const refusal = (text: string): string => `${name}: ${text}`
  if (!ATTACHMENT_EXTS.includes(ext)) return refusal(tm('errUnsupportedExt', { ext }))
  const status = await stat(path).catch(() => undefined)
  if (!status) return refusal(tFiles('errUnreadable'))
  if (!status.isFile()) return refusal(tFiles('errNotFile'))
  if (status.size > ATTACHMENT_MAX_BYTES) return refusal(tFiles('errTooLarge', { mb: ATTACHMENT_MAX_MIB }))
  if (isImage && status.size > ATTACHMENT_IMAGE_MAX_BYTES) return refusal(tFiles('errImageTooLarge'))
  return { path, name, ext, sizeBytes: status.size }
}

export async function readAttachedImage(path: string): Promise<ImageReply> {
  const refused = (text: string): ImageReply => ({ ok: false, error: `${basename(path)}: ${text}` })
  const mime = imageTypeOf(extensionOrName(path), ATTACHABLE_PICTURES)
  if (!mime) return refused(tFiles('errNotImage'))
  try {
    if ((await stat(path)).size > ATTACHMENT_IMAGE_MAX_BYTES) return refused(tFiles('errImageTooLarge'))
    return { ok: true, base64: (await readPlainFile(path)).toString('base64'), mime }
  } catch {
    return refused(tFiles('errUnreadable'))
  }
}

/** Remembers the last texts, since the assistant reads a long one piece by piece. */
export class AttachmentTexts {
  readonly #texts = new Map<string, { stamp: string; text: Promise<string> }>()

  constructor(private readonly parseFileToText: ParseFileToText) {}

  async read(path: string, offset: number, maxChars: number): Promise<AttachmentTextReply> {
    try {
      const text = await this.#extractAttachmentText(path)
      const start = Math.max(0, Math.floor(offset))
      const length = Math.min(Math.max(1, Math.floor(maxChars)), TEXT_SLICE_CHARS)
      return { ok: true, name: basename(path), totalChars: text.length, offset: start, text: text.slice(start, start + length) }
    } catch (error) {
      return { ok: false, error: readFailureText(error) }
    }
  }

  async #extractAttachmentText(path: string): Promise<string> {
    const ext = extensionOrName(path)
    if (ATTACHABLE_PICTURES.includes(ext)) throw new ToldError(tFiles('errImageNoText'))
    if (!ATTACHMENT_EXTS.includes(ext)) throw new ToldError(tm('errUnsupportedExt', { ext }))
    const { mtimeMs, size } = await stat(path)
    const stamp = `${mtimeMs}:${size}`
    const known = this.#texts.get(path)
    if (known?.stamp === stamp) return known.text
    if (size > ATTACHMENT_MAX_BYTES) throw new ToldError(tFiles('errFileTooLarge'))
    const text = this.#parse(path)
    this.#texts.set(path, { stamp, text })
    if (this.#texts.size > TEXT_CACHE_SIZE) this.#texts.delete(this.#texts.keys().next().value!)
    // The reason may pass, like a lack of memory.
    text.catch(() => this.#texts.delete(path))
    return text
  }

  async #parse(path: string): Promise<string> {
    const { ok, kind, text, error, code = 'unreadable' } = await this.parseFileToText(path)
    if (ok && kind === 'text' && text !== undefined) return text
    // What the system says is put into words with those of other files.
    throw /^E[A-Z]+$/.test(code) ? new CodedError(code) : new ToldError(error || tFiles('errParseFailed'))
  }
}

/** A name without a point counts as its own extension. */
function extensionOrName(path: string): string {
  return basename(path).split('.').at(-1)!.toLowerCase()
}
