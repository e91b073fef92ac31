// Edits that a page asks for. Some need the user's consent.

import { OP_DOCS, keepsChart, opUsage } from '../../../pptx/edit'
import type { OpenedDeck } from '../../../pptx/model'
import { isChartEditable, matchesElementRef, slideDurableId } from '../../../pptx/writer'
import { tm } from '../../../shell'
import type { EditOp, EditRequest, EditResult } from '../channels'
import { sessionOf, type SlidesContext, type SlidesView } from '../context'
import { tSlides } from '../texts'
import { editDeck } from './edit-deck'

export async function answerEdit(context: SlidesContext, view: SlidesView, request: EditRequest): Promise<EditResult> {
  const session = sessionOf(view)
  if (!request.dryRun && losesChartDetails(session.opened, request.ops) && !(await askToSimplify(context, view))) return { applied: false }
  return editDeck(session, request, context.fonts.getFontMetrics())
}

export function listOperations(): string[] {
  return Object.entries(OP_DOCS).flatMap(([name, { aiCallable }]) => (aiCallable === false ? [] : (opUsage(name) ?? [])))
}

/** Some edits of charts of other programs write them anew, with what is known here of their look. */
function losesChartDetails(opened: OpenedDeck, ops: readonly EditOp[]): boolean {
  const { deck } = opened
  return ops.some(op => {
    if (op?.op !== 'setChart') return false
    const slide = deck.slides.find((candidate, index) => op.target?.slide === index || op.target?.slide === slideDurableId(candidate))
    const chart = slide?.elements.find(element => matchesElementRef(element, String(op.target?.el)))
    if (!slide || chart?.type !== 'chart' || isChartEditable(chart)) return false
    return !keepsChart(opened, slide, chart.id, op)
  })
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
