// The document that the page is opened for is read while the page's own script still loads.

import type { DocsApi } from '../../../bridge'
import { startEngine, type Engine, type OpenedDocument } from './engine'

/** Answers the same operations and an engine, which have the document, or soon will. */
export function readAhead(api: DocsApi): { api: DocsApi; engine: Engine } {
  const engine = startEngine()
  const begun = new WeakMap<Uint8Array, Promise<OpenedDocument>>()
  const askFirst = async (): ReturnType<DocsApi['pendingOpen']> => {
    const reply = await api.pendingOpen()
    if (reply && 'data' in reply) {
      const file = engine.open(reply.data)
      file.catch(() => undefined)
      begun.set(reply.data, file)
    }
    return reply
  }
  let first: ReturnType<DocsApi['pendingOpen']> | undefined = askFirst()
  // Whoever opens the document hears of failures.
  first.catch(() => undefined)
  const pendingOpen = (): ReturnType<DocsApi['pendingOpen']> => {
    const answer = first ?? api.pendingOpen()
    // Or the bytes of the file would stay as long as the page.
    first = undefined
    return answer
  }
  return { api: { ...api, pendingOpen }, engine: { ...engine, open: bytes => begun.get(bytes) ?? engine.open(bytes) } }
}
