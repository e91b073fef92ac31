// Pictures that come into a document or a chat, and those that go out to the clipboard.

import { basename } from 'node:path'
import { imageTypeOf } from '../../../common'
import type { Clipboard } from '../../../runtime/types'
import { extensionOf, readPlainFile } from '../../files'
import { escapeXmlAttr } from '../../office-graphics/xml'
import { WORD_PICTURE_EXTS } from '../shared'
import type { PickedImage } from './channels'

const META_MAX_CHARS = 2048
const PNG_SIGNATURE = Buffer.from('89504e470d0a1a0a', 'hex')

export async function readPickedImage(path: string): Promise<PickedImage | null> {
  const mime = imageTypeOf(extensionOf(path), WORD_PICTURE_EXTS)
  return mime ? { base64: (await readPlainFile(path)).toString('base64'), mime, name: basename(path) } : null
}

/** For other programs as a picture, for this one as HTML that keeps its size and what else the document knows of it. */
export async function copyImageToClipboard(clipboard: Clipboard, dataUrl: string, png: Uint8Array, meta?: string): Promise<boolean> {
  if (!dataUrl.startsWith('data:image/')) return false
  const size = readPngSize(png)
  if (!size) return false
  const details = readMeta(meta)
  const width = lengthOf(details?.imageWidthPx) ?? size.width
  const height = lengthOf(details?.imageHeightPx) ?? size.height
  const metaAttribute = details ? ` data-image-meta="${escapeXmlAttr(meta!)}"` : ''
  const html = `<img src="${escapeXmlAttr(dataUrl)}" width="${width}" height="${height}"${metaAttribute}>`
  await clipboard.write({ html, image: png })
  return true
}

function readPngSize(png: Uint8Array): { width: number; height: number } | undefined {
  const bytes = Buffer.from(png.buffer, png.byteOffset, png.byteLength)
  if (bytes.length < 24 || !bytes.subarray(0, 8).equals(PNG_SIGNATURE)) return undefined
  return { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) }
}

function readMeta(meta: string | undefined): { imageWidthPx?: unknown; imageHeightPx?: unknown } | undefined {
  if (meta === undefined || meta.length > META_MAX_CHARS) return undefined
  try {
    return (JSON.parse(meta) ?? {}) as object
  } catch {
    return undefined
  }
}

function lengthOf(value: unknown): number | undefined {
  return typeof value === 'number' && value > 0 ? Math.round(value) : undefined
}
