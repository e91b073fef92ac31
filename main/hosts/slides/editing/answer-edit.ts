// Edits that a page asks for. Some need the user's consent.

import { errorText } from '../../../../common'
import { tm } from '../../../shell'
import { isThreadEnd } from '../../../slides/deck'
import type { EditRequest, EditResult } from '../channels'
import { sessionOf, type SlidesContext, type SlidesView } from '../context'
import { tSlides } from '../../../slides/texts'

export async function answerEdit(context: SlidesContext, view: SlidesView, request: EditRequest): Promise<EditResult> {
  const session = sessionOf(view)
  // Only these may lose something of a chart, and other edits need not wait for the answer.
  const isOfChart = !request.dryRun && request.ops.some(op => op?.op === 'setChart')
  if (isOfChart && (await session.thread.call('losesChartDetails', request)) && !(await askToSimplify(context, view)))
    return { applied: false }
  try {
    return await session.change('edit', request)
  } catch (error) {
    // The deck goes on as it was before.
    if (!isThreadEnd(error)) throw error
    return { applied: false, failures: [{ index: 0, error: errorText(error) }] }
  }
}

async function askToSimplify({ shell }: SlidesContext, { page }: SlidesView): Promise<boolean> {
  const answer = await shell.runtime.dialogs.message(page.window, {
    type: 'warning',
    message: tSlides('chartSimplifyTitle'),
    detail: tSlides('chartSimplifyBody'),
    buttons: [tSlides('chartSimplifyOk'), tm('cancel')],
    defaultButton: 0,
    cancelButton: 1,
  })
  return answer === 0
}
