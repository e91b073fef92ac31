// Pictures and recordings of a deck reach its pages under addresses, so that a slide costs the same with them and without.

import type { ReadonlyBytes } from '../../../common'
import { extensionOf, sharedBytes } from '../../files'
import { toBase64 } from '../../office-graphics/base64'
import { partPictureType } from '../../office-graphics/pictures'
import type { OpenedDeck, PackageArchive } from '../../pptx/model'
import { MEDIA_MIME } from '../../pptx/writer'
import { MEDIA_SCHEME } from '../../hosts/slides/channels'
import { findElement } from './find-element'
import { shownPicture, type ShownPicture } from './shown-picture'

/** No browser shows these. Pages draw them themselves, and need their bytes for it. */
const DRAWN_BY_PAGES = /^image\/(?:x-[ew]mf|tiff)$/

/** The browser refuses the type of its own of "mov" files, and plays them as others. */
const RECORDINGS = new Map([...MEDIA_MIME, ['mov', 'video/mp4']])

/** What the bytes of parts are known by: a part that is replaced gets another address. */
const numbers = new WeakMap<ReadonlyBytes, number>()
/** Another thread that goes on with the deck must not give an address again. */
let lastNumber = Date.now()

export function isDrawnByPages(path: string, bytes: ReadonlyBytes): boolean {
  return DRAWN_BY_PAGES.test(partPictureType(path, bytes) ?? '')
}

/** For a picture on the slide, layout or master of that path. */
export function pictureAddress(sessionId: number, archive: PackageArchive, path: string, slidePath: string): string | undefined {
  const bytes = archive.readBytes(path)
  if (!bytes) return undefined
  if (isDrawnByPages(path, bytes)) return dataUrl(archive, path, slidePath)
  // Icons follow the theme, which their own bytes do not tell.
  const { themePath } = extensionOf(path) === 'svg' ? archive.resolveSlideChain(slidePath) : {}
  const theme = themePath === undefined ? undefined : archive.readBytes(themePath)
  return `${addressOf(sessionId, path, bytes)}${theme ? `?slide=${encodeURIComponent(slidePath)}&theme=${numberOf(theme)}` : ''}`
}

/** The address of a recording: that of its part, or the link to it. */
export function mediaAddress({ id, opened }: { id: number; opened: OpenedDeck }, slideId: string, elementId: string): string | null {
  const { element } = findElement(opened.deck.slides, slideId, elementId)
  const { target, external } = (element.type === 'picture' && element.media) || {}
  if (target === undefined || external) return target ?? null
  const bytes = opened.archive.readBytes(target)
  return bytes && addressOf(id, target, bytes)
}

/** With the bytes in it, for where no page asks for them. */
export function dataUrl(archive: PackageArchive, path: string, slidePath: string): string | undefined {
  const shown = shownPicture(archive, path, slidePath)
  return shown && `data:${shown.type};base64,${toBase64(shown.bytes)}`
}

/** For a page that asks for it by its address. */
export function readMedia(archive: PackageArchive, path: string, slidePath: string): ShownPicture | undefined {
  const shown = shownPicture(archive, path, slidePath)
  return shown && { type: RECORDINGS.get(extensionOf(path)) ?? shown.type, bytes: sharedBytes(shown.bytes) }
}

function addressOf(sessionId: number, path: string, bytes: ReadonlyBytes): string {
  return `${MEDIA_SCHEME}://deck/${sessionId}/${numberOf(bytes)}/${path.split('/').map(encodeURIComponent).join('/')}`
}

function numberOf(bytes: ReadonlyBytes): number {
  const known = numbers.get(bytes) ?? ++lastNumber
  numbers.set(bytes, known)
  return known
}
