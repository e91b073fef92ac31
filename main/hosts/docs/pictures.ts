// Pictures that come into a document or a chat, and those that go out to the clipboard.

import { readFile, readdir, rm, stat, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { Clipboard } from '../../../runtime/types'
import { ownTemporaryFolder } from '../../files'
import { escapeXmlAttr } from '../../office-graphics/xml'
import { ATTACHMENT_IMAGE_EXTS } from './attachments'
import type { PickedImage } from './channels'

/** What a document can hold. */
const IMAGE_MIME = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
])
export const IMAGE_EXTS: readonly string[] = [...IMAGE_MIME.keys()]

const PASTED_MAX_AGE_MS = 7 * 24 * 60 * 60 * 1000
const META_MAX_CHARS = 2048
const PNG_SIGNATURE = Buffer.from('89504e470d0a1a0a', 'hex')

export async function readPickedImage(path: string): Promise<PickedImage | null> {
  const mime = IMAGE_MIME.get(path.split('.').at(-1)!.toLowerCase())
  return mime ? { base64: await readFile(path, 'base64'), mime, name: basename(path) } : null
}

/** Pictures pasted into a chat become files, as attachments are. They are deleted a week later. */
export class PastedImages {
  #lastNumber = 0

  constructor(private readonly temporaryFolder: string) {}

  /** Nothing for what is no picture. */
  async savePastedImage(bytes: unknown, extension: unknown): Promise<string | undefined> {
    const ext = String(extension).toLowerCase()
    if (!ATTACHMENT_IMAGE_EXTS.includes(ext) || !(bytes instanceof Uint8Array) || bytes.length === 0) return undefined
    const folder = ownTemporaryFolder(this.temporaryFolder, 'dovetrail-pasted')
    const number = ++this.#lastNumber
    if (number === 1) await prunePastedImages(folder)
    const path = join(folder, `pasted-${timeStamp(new Date())}-${number}.${ext}`)
    await writeFile(path, bytes, { mode: 0o600 })
    return path
  }
}

/** For other programs as a picture, for this one as HTML that keeps its size and what else the document knows of it. */
export async function copyImageToClipboard(clipboard: Clipboard, dataUrl: unknown, png: unknown, meta: unknown): Promise<boolean> {
  if (typeof dataUrl !== 'string' || !dataUrl.startsWith('data:image/')) return false
  const size = png instanceof Uint8Array ? readPngSize(png) : undefined
  if (!size) return false
  const details = readMeta(meta)
  const width = lengthOf(details?.imageWidthPx) ?? size.width
  const height = lengthOf(details?.imageHeightPx) ?? size.height
  const metaAttribute = details ? ` data-image-meta="${escapeXmlAttr(meta as string)}"` : ''
  const html = `<img src="${escapeXmlAttr(dataUrl)}" width="${width}" height="${height}"${metaAttribute}>`
  await clipboard.write({ html, image: png as Uint8Array })
  return true
}

async function prunePastedImages(folder: string): Promise<void> {
  const oldest = Date.now() - PASTED_MAX_AGE_MS
  const names = await readdir(folder).catch(() => [])
  const prune = async (name: string): Promise<void> => {
    const path = join(folder, name)
    if ((await stat(path)).mtimeMs < oldest) await rm(path, { recursive: true })
  }
  await Promise.allSettled(names.map(prune))
}

/** "20260131-140509", in UTC. */
function timeStamp(time: Date): string {
  return time.toISOString().slice(0, 19).replace(/[-:]/g, '').replace('T', '-')
}

function readPngSize(png: Uint8Array): { width: number; height: number } | undefined {
  const bytes = Buffer.from(png.buffer, png.byteOffset, png.byteLength)
  if (bytes.length < 24 || !bytes.subarray(0, 8).equals(PNG_SIGNATURE)) return undefined
  return { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) }
}

function readMeta(meta: unknown): { imageWidthPx?: unknown; imageHeightPx?: unknown } | undefined {
  if (typeof meta !== 'string' || meta.length > META_MAX_CHARS) return undefined
  try {
    return (JSON.parse(meta) ?? {}) as object
  } catch {
    return undefined
  }
}

function lengthOf(value: unknown): number | undefined {
  return typeof value === 'number' && value > 0 ? Math.round(value) : undefined
}
