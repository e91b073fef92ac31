// A file that the user attached, as the assistant gets it: text with light marks of its structure, or a picture.

import { stat } from 'node:fs/promises'
import {
  ATTACHABLE_DOCUMENTS,
  ATTACHABLE_PICTURES,
  ATTACHABLE_TEXTS,
  CodedError,
  decodeWindows1252,
  errorCode,
  errorText,
  imageTypeOf,
} from '../../../common'
import { extensionOf, processCaller, readPlainFile } from '../../files'
import { tAi } from '../texts'
import type { DocumentTextJobs } from './document-text.worker'

export interface FileTextResult {
  ok: boolean
  kind: 'image' | 'text' | 'unsupported'
  /** The type of a picture, which is not read here. */
  mime?: string
  text?: string
  error?: string
  /** Why a text could not be had: "damaged", "encrypted", "too-large", "timeout", or the file system's code. */
  code?: string
}

/** In the user's words; the file system's refusals keep their own. */
const REFUSALS = new Map([
  ['encrypted', 'errFileLocked'],
  ['too-large', 'errFileTooLarge'],
  ['timeout', 'errFileTimeout'],
  ['damaged', 'errFileDamaged'],
] as const) as ReadonlyMap<string, Parameters<typeof tAi>[0]>

/** Nobody attaches more; what is read is kept in memory several times over. */
const MOST_BYTES = 200 * 1024 * 1024

/** A hostile file can keep a reader busy or filling memory for ever, or end its process, so readers run apart and are ended. */
const apart = processCaller<DocumentTextJobs>(import.meta.url, 'document-text', { timeoutMs: 120_000, megabytes: 2048 })

/** Never fails. */
export async function parseFileToText(filePath: string): Promise<FileTextResult> {
  const ext = extensionOf(filePath)
  const mime = imageTypeOf(ext, ATTACHABLE_PICTURES)
  if (mime) return { ok: true, kind: 'image', mime }
  if (!ATTACHABLE_TEXTS.includes(ext) && !ATTACHABLE_DOCUMENTS.includes(ext)) {
    return { ok: false, kind: 'unsupported', error: `Unsupported file type: .${ext || 'unknown'}` }
  }
  try {
    const { size } = await stat(filePath)
    if (size > MOST_BYTES) throw new CodedError('too-large', `The file has ${size} bytes`)
    const text = ATTACHABLE_TEXTS.includes(ext) ? decoded(await readPlainFile(filePath)) : await apart('read', filePath, ext)
    return { ok: true, kind: 'text', text }
  } catch (error) {
    const code = errorCode(error) ?? 'damaged'
    // What the system says gets its words where other files have theirs.
    const words = REFUSALS.get(code) ?? (/^E[A-Z]+$/.test(code) ? undefined : 'errFileDamaged')
    console.warn('[ai] an attached file cannot be read:', errorText(error))
    return { ok: false, kind: 'text', error: words ? tAi(words) : errorText(error), code }
  }
}

/** Tables of older programs are in the letters of their system. */
function decoded(bytes: Uint8Array): string {
  const mark = bytes[0] === 0xff && bytes[1] === 0xfe ? 'utf-16le' : bytes[0] === 0xfe && bytes[1] === 0xff ? 'utf-16be' : 'utf-8'
  try {
    return new TextDecoder(mark, { fatal: true }).decode(bytes)
  } catch {
    return decodeWindows1252(bytes)
  }
}
