// A document as a file of another kind, or on paper.

import { ToldError } from '../../../common'
import { failureText, textsOf } from '../../../page/strings'
import { showMessage } from '../../../page/ui'
import { whileAsking } from '../../../runtime/page-keys'
import { EDITOR_STRINGS } from '../strings'
import { longTask, mayPrint, type LongTask } from './long-task'

type Title = 'exportPdf' | 'exportWord' | 'exportPictures' | 'print'

const t = textsOf(EDITOR_STRINGS)

interface OutputOptions {
  isModal?: boolean
  /** Neither for a file's place nor for a printer: what the user types meanwhile is for what comes of it. */
  asksNothing?: boolean
  /** What is to be asked first. */
  mayBegin?: () => Promise<boolean>
}

/** The user is told of a failure, which `make` throws or answers; without an error he has thought better of it. */
export async function output(title: Title, make: (task: LongTask) => Promise<unknown>, options?: OutputOptions): Promise<void> {
  try {
    if (title === 'print' && !(await mayPrint())) return
    if (options?.mayBegin && !(await whileAsking(options.mayBegin))) return
    // A modal card has the keyboard itself: its button stops the work.
    const work = options?.isModal || options?.asksNothing ? make : (task: LongTask) => whileAsking(() => make(task))
    const { ok = true, error } = ((await longTask(t(title), work, options)) ?? {}) as { ok?: boolean; error?: string }
    if (!ok && error !== undefined) throw new ToldError(error)
  } catch (error) {
    showMessage(t(title === 'print' ? 'printFailed' : 'exportFailed', { error: failureText(error) }))
  }
}
