// The document that the page is opened for is read while the page's own script still loads.

import type { DocsApi } from '../../../bridge'
import { startEngine, type Engine } from './engine'

/** Answers the same operations and an engine, which have the document, or soon will. */
export function readAhead(api: DocsApi): { api: DocsApi; engine: Engine } {
  const engine = startEngine()
  const first = api.pendingOpen()
  // Whoever opens the document hears of failures.
  const reading = first.then(reply => {
    if (!reply || !('data' in reply)) return undefined
    const file = engine.open(reply.data)
    file.catch(() => undefined)
    return { bytes: reply.data, file }
  })
  reading.catch(() => undefined)
  return {
    api: { ...api, pendingOpen: () => first },
    engine: {
      ...engine,
      open: async bytes => {
        const ahead = await reading
        return bytes === ahead?.bytes ? ahead.file : engine.open(bytes)
      },
    },
  }
}
