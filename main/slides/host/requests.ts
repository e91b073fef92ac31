// Answers the pages of the editor.

import { flag, list, oneOf, optional, record, text, wholeNumber, type Check } from '../../../common'
import { answerPages, checked } from '../../../runtime/channel-table'
import { SLIDES, type EditOp, type EditRequest, type TextTarget } from './channels'
import { sessionOf, type SlidesContext } from './context'
import { saveDeck, saveDeckAs } from './saving/save-deck'
import { openDeck } from './sessions/open-deck'
import { copyElements, readLayouts, readNotes, readText } from './sessions/read-details'
import { readSlides } from './sessions/read-slides'

/** What an operation holds is checked by the operation itself, whoever sends it. */
const operations = list(value => value as EditOp)

const editRequest: Check<EditRequest> = record<EditRequest>({
  ops: operations,
  isolation: optional(oneOf('atomic', 'per_op')),
  dryRun: optional(flag),
  step: optional(text),
})

const textTarget: Check<TextTarget> = record<TextTarget>({
  slide: text,
  el: text,
  group: optional(text),
  cell: optional(record({ row: wholeNumber, col: wholeNumber })),
})

export function answerSlidesRequests(context: SlidesContext): void {
  answerPages(context.shell.runtime.channels, SLIDES, context.views, {
    openDeck: view => openDeck(context, view),
    readSlides: checked([list(text), wholeNumber], (view, ids, widthPx) => readSlides(context, view, ids, widthPx)),
    readText: checked([textTarget], (view, target) => readText(sessionOf(view).opened, target)),
    copyElements: checked([text, list(text)], (view, slideId, names) => copyElements(sessionOf(view).opened, slideId, names)),
    readNotes: checked([text], (view, slideId) => readNotes(sessionOf(view).opened, slideId)),
    readLayouts: view => readLayouts(sessionOf(view).opened),
    edit: checked([editRequest], (view, request) => sessionOf(view).edit(request)),
    undo: view => sessionOf(view).undo(),
    redo: view => sessionOf(view).redo(),
    undoStep: checked([text], (view, step) => sessionOf(view).undoStep(step)),
    save: view => saveDeck(context, view),
    saveAs: view => saveDeckAs(context, view),
    reportAutosave: checked([flag], (view, isOn) => void (view.savesItself = isOn)),
  })
}
