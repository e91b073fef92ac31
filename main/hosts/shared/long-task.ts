// Work for which a user waits: his page shows how far it is, he can stop it there, and he is told where the files are.

import type { Page, Runtime } from '../../../runtime/types'
import { DOCUMENT, type TaskProgress } from './channels'

export interface LongTask {
  /** Aborted when the user stops the work, or closes its page. */
  readonly signal: AbortSignal
  /** Counts pages, files or whatever the task takes, also in part. Until it is called, nobody knows how far the task is. */
  readonly tell: (done: number, total: number) => void
}

const running = new WeakMap<Page, Set<AbortController>>()
const made = new WeakMap<Page, string>()

/**
 * Nothing when the user has stopped it. Questions to him come before or after it, and so does everything that must not be left half
 * done: `work` answers bytes, and writes no files.
 */
export async function longTask<Result>(page: Page, work: (task: LongTask) => Promise<Result>, title?: string): Promise<Result | undefined> {
  const controller = new AbortController()
  const { signal } = controller
  const controllers = running.get(page) ?? new Set()
  running.set(page, controllers.add(controller))
  const endListening = page.destroyed.listen(() => controller.abort())
  const show = (progress: TaskProgress | null): void => {
    page.push(DOCUMENT.events.taskProgress, progress && { ...progress, title })
    if (page.window.isDestroyed) return
    page.window.setProgress(progress === null ? undefined : progress.total > 0 ? progress.done / progress.total : 'begun')
  }
  show({ done: 0, total: 0 })
  try {
    const stopped = new Promise<undefined>(resolve => signal.addEventListener('abort', () => resolve(undefined)))
    return await Promise.race([work({ signal, tell: (done, total) => signal.aborted || show({ done, total }) }), stopped])
  } finally {
    endListening()
    controllers.delete(controller)
    show(null)
  }
}

/** The page says where they are, and leads there. Only the last ones can be shown. */
export function tellMade(page: Page, paths: readonly string[]): void {
  if (paths.length === 0) return
  made.set(page, paths[0]!)
  page.push(DOCUMENT.events.filesMade, [...paths])
}

export function stopTask(page: Page): void {
  running.get(page)?.forEach(controller => controller.abort())
}

export async function showMade(desktop: Runtime['desktop'], page: Page): Promise<void> {
  const path = made.get(page)
  if (path !== undefined) await desktop.reveal(path)
}
