// From the file to the text that the page shows.

import { readFile } from 'node:fs/promises'
import { decodeWindows1252, errorCode } from '../../../common'
import { readFileStatus, sha256Hex } from '../shared'
import type { MarkdownDocument } from './channels'
import type { MarkdownContext, MarkdownView } from './context'

/** Nothing for a document without a file. */
export async function openMarkdown({ unfinished }: MarkdownContext, view: MarkdownView): Promise<MarkdownDocument | null> {
  const { path } = view
  // The page has loaded, maybe anew after a crash.
  view.isDirty = false
  if (path === undefined) return null
  // Looked at before it is read: a change that comes in between is noticed at the next save.
  const status = await readFileStatus(path)
  const bytes = await readFile(path).catch((error: unknown) => {
    if (errorCode(error) !== 'ENOENT') throw error
    return undefined
  })
  if (!bytes || !status) {
    view.path = undefined
    return null
  }
  view.diskState = { ...status, hash: await sha256Hex(bytes) }
  const lost = await unfinished.find(path)
  return { path, text: lost ?? readText(bytes), isUnsaved: lost !== undefined }
}

/** Texts are saved as UTF-8. Older ones are read so that no letter is lost: each byte of them stands for one. */
export function readText(bytes: Uint8Array): string {
  const [first, second] = bytes
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return decodeWindows1252(bytes)
  }
}
