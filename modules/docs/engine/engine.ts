// The page's end of its worker.

import { CodedError } from '../../../common'
import type { DocumentDefaults } from '../../../common/service-input'
import type { StylingEdits } from '../../../main/docx'
import type { EngineAnswer, EngineRequest, OpenAnswer, SavedDocument, ShownDocument, StylingAnswer } from './messages'

export class EngineError extends CodedError {}

/** A document whose file lies in the worker; it can be saved any number of times. */
export interface OpenedDocument {
  readonly shown: ShownDocument
  bytes(saved: SavedDocument): Promise<Uint8Array>
  /** `formats` are the properties of runs that may name fonts and colours of the theme. */
  styling(edits: StylingEdits, formats: readonly string[]): Promise<StylingAnswer>
  close(): void
}

export interface Engine {
  open(bytes: Uint8Array): Promise<OpenedDocument>
  blank(look: DocumentDefaults): Promise<OpenedDocument>
}

export function startEngine(): Engine {
  const worker = new Worker(new URL('./docx.worker.ts', import.meta.url), { type: 'module' })
  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>()
  let lastId = 0
  worker.onmessage = ({ data }: MessageEvent<EngineAnswer>) => {
    const asked = waiting.get(data.id)
    waiting.delete(data.id)
    if (data.ok) asked?.resolve(data.value)
    else asked?.reject(new EngineError(data.code, data.message))
  }
  worker.onerror = event => {
    for (const { reject } of waiting.values()) reject(new EngineError('failed', event.message))
    waiting.clear()
  }
  const ask = (request: EngineRequest): Promise<unknown> =>
    new Promise((resolve, reject) => {
      waiting.set(++lastId, { resolve, reject })
      worker.postMessage({ id: lastId, request })
    })
  const opened = async (request: EngineRequest): Promise<OpenedDocument> => {
    const { document, shown } = (await ask(request)) as OpenAnswer
    return {
      shown,
      bytes: async saved => (await ask({ kind: 'save', document, saved })) as Uint8Array,
      styling: async (edits, formats) => (await ask({ kind: 'styling', document, edits, formats })) as StylingAnswer,
      close: () => void ask({ kind: 'close', document }),
    }
  }
  return { open: bytes => opened({ kind: 'open', bytes }), blank: look => opened({ kind: 'blank', look }) }
}
