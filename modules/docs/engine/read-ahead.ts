// What the page asks first, its document above all, is on its way while the page's own script still loads.

import type { DocsApi } from '../../../bridge'
import { startEngine, type Engine, type OnBeginning, type OpenedDocument } from './engine'

/** Answers the same operations and an engine, which have the document, or soon will. */
export function readAhead(api: DocsApi): { api: DocsApi; engine: Engine } {
  const engine = startEngine()
  const begun = new WeakMap<Uint8Array, { file: Promise<OpenedDocument>; beginning: Promise<OpenedDocument> }>()
  const pendingOpen = async (): ReturnType<DocsApi['pendingOpen']> => {
    const reply = await api.pendingOpen()
    if (reply && 'data' in reply) {
      let file!: Promise<OpenedDocument>
      const beginning = new Promise<OpenedDocument>(resolve => (file = engine.open(reply.data, resolve)))
      file.catch(() => undefined)
      begun.set(reply.data, { file, beginning })
    }
    return reply
  }
  const open = (bytes: Uint8Array, onBeginning?: OnBeginning): Promise<OpenedDocument> => {
    const ahead = begun.get(bytes)
    if (!ahead) return engine.open(bytes, onBeginning)
    if (onBeginning) void ahead.beginning.then(onBeginning)
    return ahead.file
  }
  return {
    api: { ...api, pendingOpen: askedNow(pendingOpen), getLanguage: askedNow(api.getLanguage), getTheme: askedNow(api.getTheme) },
    engine: { ...engine, open },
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
