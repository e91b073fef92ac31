// The page's end of its worker.

import { CodedError } from '../../../common'
import type { DocumentDefaults } from '../../../common/service-input'
import type { ShownWords, StylingEdits } from '../../../main/docx'
import type {
  DocumentFiles,
  EngineAnswer,
  EngineNews,
  EngineRequest,
  OpenAnswer,
  SavedDocument,
  ShownContent,
  ShownDocument,
  StylingAnswer,
} from '../records/messages'

export class EngineError extends CodedError {}

/** A document whose file lies in the worker; it can be saved any number of times. */
export interface OpenedDocument {
  readonly shown: ShownDocument
  /** For the one editor that shows it. The records go with it: most of the memory of a long document would be theirs. */
  takeContent(): ShownContent
  bytes(saved: SavedDocument): Promise<Uint8Array>
  /** The first words that a saved file lacks. */
  missingFrom(bytes: Uint8Array, words: ShownWords): Promise<string | undefined>
  /** `formats` are the properties of runs that may name fonts and colours of the theme. */
  styling(edits: StylingEdits, formats: readonly string[]): Promise<StylingAnswer>
  close(): void
}

export type OnBeginning = (beginning: OpenedDocument) => void

export interface Engine {
  /** `onBeginning` gets the first pages of a long document while the rest is read. They cannot be saved. */
  open(bytes: Uint8Array, onBeginning?: OnBeginning): Promise<OpenedDocument>
  blank(look: DocumentDefaults): Promise<OpenedDocument>
}

/**
 * A worker costs some 5 MB. It ends when it has had nothing to do for so long and the user is elsewhere; when he comes back, the next
 * one reads the files again, before there is anything to save.
 */
const REST_MS = 60_000

export function startEngine(): Engine {
  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void; onBeginning?: OnBeginning }>()
  let lastId = 0
  let worker: Worker | undefined
  let resting: ReturnType<typeof setTimeout> | undefined
  /** While there is no worker. */
  let files: DocumentFiles = new Map()

  const startWorker = (): Worker => {
    const started = new Worker(new URL('./docx.worker.ts', import.meta.url), { type: 'module' })
    started.onmessage = ({ data }: MessageEvent<EngineAnswer | EngineNews>) => {
      const asked = waiting.get(data.id)
      if ('beginning' in data) return asked?.onBeginning?.(onlyShown(data.beginning))
      waiting.delete(data.id)
      if (waiting.size === 0) rest()
      if (data.ok) asked?.resolve(data.value)
      else asked?.reject(new EngineError(data.code, data.message))
    }
    started.onerror = event => {
      for (const { reject } of waiting.values()) reject(new EngineError('failed', event.message))
      waiting.clear()
    }
    return started
  }
  const rest = (): void => {
    resting = setTimeout(() => (document.hasFocus() ? rest() : endWorker().catch(console.error)), REST_MS)
  }
  const ask = (request: EngineRequest, onBeginning?: OnBeginning): Promise<unknown> => {
    prepare()
    clearTimeout(resting)
    return new Promise((resolve, reject) => {
      waiting.set(++lastId, { resolve, reject, onBeginning })
      worker!.postMessage({ id: lastId, request })
    })
  }
  const prepare = (): void => {
    if (worker) return
    worker = startWorker()
    // What cannot be read any more is told by the save that needs it.
    if (files.size > 0) ask({ kind: 'reopen', files }).catch(() => undefined)
    files = new Map()
  }
  const endWorker = async (): Promise<void> => {
    const answer = ask({ kind: 'files' })
    const id = lastId
    const kept = (await answer) as DocumentFiles
    // The user has come back, or something else was asked meanwhile.
    if (document.hasFocus() || id !== lastId) return
    clearTimeout(resting)
    worker?.terminate()
    worker = undefined
    files = kept
  }

  const opened = async (request: EngineRequest, onBeginning?: OnBeginning): Promise<OpenedDocument> => {
    const { document, shown } = (await ask(request, onBeginning)) as OpenAnswer
    return {
      ...parted(shown),
      bytes: async saved => (await ask({ kind: 'save', document, saved })) as Uint8Array,
      missingFrom: async (bytes, words) => (await ask({ kind: 'read-back', bytes, words })) as string | undefined,
      styling: async (edits, formats) => (await ask({ kind: 'styling', document, edits, formats })) as StylingAnswer,
      close: () => void (worker ? ask({ kind: 'close', document }) : files.delete(document)),
    }
  }
  prepare()
  addEventListener('focus', prepare)
  return { open: (bytes, onBeginning) => opened({ kind: 'open', bytes }, onBeginning), blank: look => opened({ kind: 'blank', look }) }
}

function parted({ blocks, stories, ...shown }: OpenAnswer['shown']): Pick<OpenedDocument, 'shown' | 'takeContent'> {
  let content: ShownContent | undefined = { blocks, stories }
  return {
    shown,
    takeContent: () => {
      const taken = content
      if (!taken) throw new Error('the document has an editor already')
      content = undefined
      return taken
    },
  }
}

/** Saving it would lose the rest of the document. */
function onlyShown(shown: OpenAnswer['shown']): OpenedDocument {
  const refuse = async (): Promise<never> => {
    throw new Error('the document is not there as a whole')
  }
  return { ...parted(shown), bytes: refuse, missingFrom: refuse, styling: refuse, close: () => undefined }
}
