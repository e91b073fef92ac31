// The pictures of a document: inserted as files beside it, shown to its page, and read for the export to Word.

import { existsSync } from 'node:fs'
import { open, readFile } from 'node:fs/promises'
import { basename, dirname, relative, resolve } from 'node:path'
import { imageTypeOf } from '../../../common'
import type { Page, SchemeResponse } from '../../../runtime/types'
import { KeptWorker, extensionOf } from '../../files'
import { isEndless } from '../../office-graphics/pictures'
import { WORD_PICTURE_EXTS, pickWordPicture } from '../shared'
import { copyImageIntoOwnedAssets, resolvePendingOwnedAssets, resolveSafeRelativeImagePath, writeImageIntoOwnedAssets } from './assets'
import type { ReadImage } from './channels'
import type { MarkdownContext, MarkdownView } from './context'
import type { EndlessDrawingsJobs } from './endless-drawings.worker'
import { isPathInside } from './inside'
import { tMarkdown } from './texts'
import { tellWriteFailure } from '../../shell'

/** A text may show thousands of drawings: one thread looks at them in turn. */
const drawings = new KeptWorker<EndlessDrawingsJobs>(import.meta.url, 'endless-drawings', { idleMs: 10_000, patienceMs: 10_000 })

/** A picture tells its size near the start, behind what cameras say. */
const HEAD_BYTES = 65_536

/** Nothing when the user cancelled, or the document has no file yet. */
export async function pickImage(context: MarkdownContext, { page, path }: MarkdownView): Promise<string | null> {
  if (path === undefined) return null
  const image = await pickWordPicture(context.shell, tMarkdown('dlgPickImage'))
  return image === undefined ? null : sourceFor(context, page, path, copyImageIntoOwnedAssets(path, image))
}

export async function saveImage(
  context: MarkdownContext,
  { page, path }: MarkdownView,
  bytes: Uint8Array,
  extension: string,
): Promise<string | null> {
  const type = extension.toLowerCase()
  if (path === undefined || bytes.length === 0 || !WORD_PICTURE_EXTS.includes(type)) return null
  context.shell.limits.countStored(page, bytes.length)
  return sourceFor(context, page, path, writeImageIntoOwnedAssets(path, `image.${type}`, bytes))
}

/** A page that has closed meanwhile will never show it. */
async function sourceFor(context: MarkdownContext, page: Page, path: string, writing: Promise<string>): Promise<string> {
  const source = await writing.catch(tellWriteFailure)
  if (page.isDestroyed) await resolvePendingOwnedAssets(path, context, [basename(source)])
  return source
}

/** Nothing for what cannot be read or is of another kind. */
export async function readImage({ path }: MarkdownView, source: string): Promise<ReadImage | null> {
  if (path === undefined) return null
  const file = await resolveSafeRelativeImagePath(path, source)
  const mime = file && imageTypeOf(extensionOf(file), WORD_PICTURE_EXTS)
  if (!file || !mime) return null
  const bytes = await readFile(file).catch(() => undefined)
  return bytes ? { bytes, mime } : null
}

async function isNeverShown(path: string, type: string): Promise<boolean> {
  if (type === 'image/svg+xml') return drawings.call('isEndlessDrawing', path).catch(() => true)
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES))
    return isEndless(buffer.subarray(0, bytesRead), type)
  } finally {
    await file.close()
  }
}

/** Pictures anywhere below the folder of the page's own document; the address's path is the file's. */
export async function answerImageAddress(context: MarkdownContext, address: URL, page: Page): Promise<SchemeResponse> {
  let path: string
  try {
    path = resolve(decodeURIComponent(address.pathname).replace(/^\/(?=[a-z]:\/)/i, ''))
  } catch {
    return { status: 400 }
  }
  const type = imageTypeOf(extensionOf(path)) ?? imageTypeOf(extensionOf(basename(path).replace(/#.*/s, '')))
  if (!type) return { status: 404 }
  const documentPath = context.views.find(page.id)?.path
  const folder = documentPath && dirname(resolve(documentPath))
  if (!folder || !isPathInside(folder, path)) return { status: 403 }
  const source = relative(folder, path).replaceAll('%', '%25').replaceAll('?', '%3F')
  const file = (await resolveSafeRelativeImagePath(documentPath, source)) ?? (await broughtBack(context, documentPath, source))
  if (file && (await isNeverShown(file, type))) return { status: 403 }
  // What was looked at is what is served: a link could lead elsewhere a moment later.
  return file
    ? { status: 200, headers: { 'Content-Type': type, 'Cache-Control': 'no-cache' }, body: { file } }
    : { status: existsSync(path) ? 403 : 404 }
}

/** The user has undone what took the picture out of the text. */
async function broughtBack({ discarded }: MarkdownContext, documentPath: string, source: string): Promise<string | undefined> {
  await discarded.restore(documentPath, source)
  return resolveSafeRelativeImagePath(documentPath, source)
}
