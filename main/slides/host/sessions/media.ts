// Pictures and recordings of a deck reach its pages under addresses, so that a slide costs the same with them and without.

import type { SchemeResponse } from '../../../../runtime/types'
import { extensionOf } from '../../../files'
import type { OpenedDeck, PackageArchive } from '../../../pptx/model'
import { displayMime, type MediaResolver } from '../../render'
import { MEDIA_SCHEME } from '../channels'
import { findElement } from './find-element'

/** Pages draw these themselves, and need their bytes for it. */
export const METAFILES = /\.(?:emf|wmf)$/i

/** The browser refuses the type of its own of "mov" files, and plays them as these. */
const RECORDINGS = new Map([
  ...['mp4', 'm4v', 'mov'].map(extension => [extension, 'video/mp4'] as const),
  ['webm', 'video/webm'],
  ['avi', 'video/x-msvideo'],
  ['mp3', 'audio/mpeg'],
  ['wav', 'audio/wav'],
  ['m4a', 'audio/mp4'],
  ['aac', 'audio/aac'],
  ['ogg', 'audio/ogg'],
])

/** What each part's bytes are known by: a part that is replaced gets another address. */
const numbers = new WeakMap<Uint8Array, number>()
let lastNumber = 0

export function mediaAddresses(sessionId: number, archive: PackageArchive): MediaResolver {
  return path => (METAFILES.test(path) ? mediaDataUrl(archive, path) : addressOf(sessionId, archive, path))
}

function addressOf(sessionId: number, archive: PackageArchive, path: string): string | undefined {
  const bytes = archive.readBytes(path)
  if (!bytes) return undefined
  if (!numbers.has(bytes)) numbers.set(bytes, ++lastNumber)
  return `${MEDIA_SCHEME}://deck/${sessionId}/${numbers.get(bytes)}/${path.split('/').map(encodeURIComponent).join('/')}`
}

/** Of a recording: that of its part, or the link to it. */
export function mediaAddress({ id, opened }: { id: number; opened: OpenedDeck }, slideId: string, elementId: string): string | null {
  const { element } = findElement(opened.deck.slides, slideId, elementId)
  const { target, external } = (element.type === 'picture' && element.media) || {}
  if (target === undefined) return null
  return external ? target : (addressOf(id, opened.archive, target) ?? null)
}

/** With the bytes in it. */
export function mediaDataUrl(archive: PackageArchive, path: string): string | undefined {
  const bytes = archive.readBytes(path)
  return bytes ? `data:${displayMime(path, bytes)};base64,${Buffer.from(bytes).toString('base64')}` : undefined
}

/** `session` is that of the page that asks: it gets the media of its own deck only. */
export async function answerMedia(session: { id: number; archive: PackageArchive } | undefined, address: URL): Promise<SchemeResponse> {
  const [, sessionId, , ...path] = address.pathname.split('/').map(decodeURIComponent)
  if (!session || sessionId !== String(session.id)) return { status: 403 }
  const part = path.join('/')
  const bytes = part.startsWith('ppt/media/') ? session.archive.readBytes(part) : null
  if (!bytes) return { status: 404 }
  return { status: 200, headers: { 'Content-Type': RECORDINGS.get(extensionOf(part)) ?? displayMime(part, bytes) }, body: bytes }
}
