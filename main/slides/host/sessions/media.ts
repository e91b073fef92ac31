// Pictures and recordings of a deck reach its pages under addresses, so that a slide costs the same with them and without.

import type { SchemeResponse } from '../../../../runtime/types'
import type { PackageArchive } from '../../../pptx/model'
import { displayMime, type MediaResolver } from '../../render'
import { MEDIA_SCHEME } from '../channels'

/** Pages draw these themselves, and need their bytes for it. */
const METAFILES = ['image/x-emf', 'image/x-wmf']

/** What each part's bytes are known by: a part that is replaced gets another address. */
const numbers = new WeakMap<Uint8Array, number>()
let lastNumber = 0

export function mediaAddresses(sessionId: number, archive: PackageArchive): MediaResolver {
  return path => {
    const bytes = archive.readBytes(path)
    if (!bytes) return undefined
    const type = displayMime(path, bytes)
    if (METAFILES.includes(type)) return `data:${type};base64,${Buffer.from(bytes).toString('base64')}`
    if (!numbers.has(bytes)) numbers.set(bytes, ++lastNumber)
    return `${MEDIA_SCHEME}://deck/${sessionId}/${numbers.get(bytes)}/${path.split('/').map(encodeURIComponent).join('/')}`
  }
}

/** `session` is that of the page that asks: it gets the media of its own deck only. */
export async function answerMedia(session: { id: number; archive: PackageArchive } | undefined, address: URL): Promise<SchemeResponse> {
  const [, sessionId, , ...path] = address.pathname.split('/').map(decodeURIComponent)
  if (!session || sessionId !== String(session.id)) return { status: 403 }
  const part = path.join('/')
  const bytes = part.startsWith('ppt/media/') ? session.archive.readBytes(part) : null
  if (!bytes) return { status: 404 }
  return { status: 200, headers: { 'Content-Type': displayMime(part, bytes) }, body: bytes }
}
