// What the page asks first, its document above all, is on its way while the page's own script still loads.

import type { DocsApi } from '../../../bridge'
import { startEngine, type Engine, type OpenedDocument } from './engine'

/** Answers the same operations and an engine, which have the document, or soon will. */
export function readAhead(api: DocsApi): { api: DocsApi; engine: Engine } {
  const engine = startEngine()
  const begun = new WeakMap<Uint8Array, Promise<OpenedDocument>>()
  const pendingOpen = async (): ReturnType<DocsApi['pendingOpen']> => {
    const reply = await api.pendingOpen()
    if (reply && 'data' in reply) {
      const file = engine.open(reply.data)
      file.catch(() => undefined)
      begun.set(reply.data, file)
    }
    return reply
  }
  return {
    api: { ...api, pendingOpen: askedNow(pendingOpen), getLanguage: askedNow(api.getLanguage), getTheme: askedNow(api.getTheme) },
    engine: { ...engine, open: bytes => begun.get(bytes) ?? engine.open(bytes) },
  }
}

/** The first call gets the answer to a question that is asked now. */
function askedNow<Answer>(ask: () => Promise<Answer>): () => Promise<Answer> {
  let first: Promise<Answer> | undefined = ask()
  // Whoever calls hears of failures.
  first.catch(() => undefined)
  return () => {
    const answer = first ?? ask()
    // Or the bytes of the file would stay as long as the page.
    first = undefined
    return answer
  }
}
