// Work for which the user waits. Wherever it is done, in the page or in its host, one card tells how far it is, stops it, and says where
// its files are (`LongTaskCard`).
//
//   const pages = await longTask(t('exportPdf'), async ({ signal, tell }) => ...)    nothing when the user has stopped it

import type { TaskProgress } from '../../../main/hosts/shared/channels'
import { textsOf } from '../../../page/strings'
import { showMessage } from '../../../page/ui'
import { whileAsking } from '../../../runtime/page-keys'
import { Store } from '../store'
import { EDITOR_STRINGS } from '../strings'

/** What the bridge of every editor's page offers. */
export interface LongTaskApi {
  onTaskProgress(listener: (progress: TaskProgress | null) => void): () => void
  onFilesMade(listener: (paths: string[]) => void): () => void
  onPrinted(listener: () => void): () => void
  stopTask(): void
  showMade(): Promise<void>
  mayPrint(): Promise<boolean>
}

export interface LongTask {
  /** Aborted when the user stops the work: whatever follows must not begin. */
  readonly signal: AbortSignal
  /** What is half done counts in part. A total of 0: nobody knows. When all is done, the user may be asked something, and the card goes. */
  readonly tell: (done: number, total: number) => void
}

export interface LongTaskState {
  title: string
  isRunning: boolean
  done: number
  total: number
  /** The document must stay as it is meanwhile. */
  isModal: boolean
  /** Paths of the files that came of it. */
  files: readonly string[]
  /** What came of it otherwise. */
  ending: string | undefined
}

const NOTHING: LongTaskState = { title: '', isRunning: false, done: 0, total: 0, isModal: false, files: [], ending: undefined }

const REPEAT_MS = 1_000

export const longTasks = new Store<LongTaskState>(NOTHING)

const t = textsOf(EDITOR_STRINGS)

let running: AbortController | undefined
let begunAt = 0
/** The task knows how far it is, and what the host does for it is a part of that. */
let isCounting = false
let isAskingPrinters = false
let host: LongTaskApi | undefined

export function followHost(api: LongTaskApi): void {
  host = api
  api.onTaskProgress(progress => {
    if (isCounting) return
    if (progress === null) return longTasks.change({ isRunning: false })
    const { title = longTasks.snapshot.title } = progress
    longTasks.change({ ...progress, title, isRunning: true, files: [], ending: undefined })
  })
  api.onFilesMade(files => longTasks.change({ ...NOTHING, files }))
  api.onPrinted(() => tellEnding(t('sentToPrinter')))
}

/**
 * `isModal` where the page itself works on the document, and what the user changes would come out half. Nothing when he has stopped it, or
 * another one is still running, of which he is told.
 */
export async function longTask<Result>(
  title: string,
  work: (task: LongTask) => Promise<Result>,
  { isModal = false } = {},
): Promise<Result | undefined> {
  if (running) {
    // Keys that are held come again.
    if (performance.now() - begunAt > REPEAT_MS) showMessage(t('stillRunning', { title: longTasks.snapshot.title }))
    return undefined
  }
  const { signal } = (running = new AbortController())
  begunAt = performance.now()
  longTasks.change({ ...NOTHING, title, isModal })
  const tell = (done: number, total: number): void => {
    if (signal.aborted) return
    isCounting = total > 0 && done < total
    longTasks.change({ done, total, isRunning: total === 0 || done < total })
  }
  const stopped = new Promise<undefined>(resolve => signal.addEventListener('abort', () => resolve(undefined)))
  try {
    return await Promise.race([work({ signal, tell }), stopped])
  } finally {
    running = undefined
    isCounting = false
    longTasks.change({ isRunning: false, isModal: false })
  }
}

export function stopTask(): void {
  longTasks.change({ isRunning: false })
  running?.abort()
  host?.stopTask()
}

/** The word with which work ends that has made no files. */
export function tellEnding(ending: string): void {
  longTasks.change({ ...NOTHING, ending })
}

/** Before anybody waits for pages that no printer takes. Who wishes it again meanwhile has wished it once. */
export async function mayPrint(): Promise<boolean> {
  if (isAskingPrinters) return false
  isAskingPrinters = true
  try {
    return (await whileAsking(async () => host?.mayPrint())) ?? true
  } finally {
    isAskingPrinters = false
  }
}

export function showMade(): void {
  void host?.showMade()
}

export function forgetEnding(): void {
  longTasks.change({ files: [], ending: undefined })
}
