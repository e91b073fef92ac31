// Pictures and recordings of a deck reach its pages under addresses, so that a slide costs the same with them and without.

import type { SchemeResponse } from '../../../../runtime/types'
import type { DeckSession } from './deck-session'

/** `session` is that of the page that asks: it gets the media of its own deck only. */
export async function answerMedia(session: DeckSession | undefined, address: URL): Promise<SchemeResponse> {
  const [, sessionId, , ...path] = address.pathname.split('/').map(decodeURIComponent)
  if (!session || sessionId !== String(session.file.owner.id)) return { status: 403 }
  const part = path.join('/')
  const shown = part.startsWith('ppt/media/')
    ? await session.thread.call('readMedia', part, address.searchParams.get('slide') ?? '')
    : undefined
  if (!shown) return { status: 404 }
  return { status: 200, headers: { 'Content-Type': shown.type }, body: shown.bytes as Uint8Array }
}
