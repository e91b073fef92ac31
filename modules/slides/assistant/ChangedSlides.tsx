// Below an answer that has changed the deck: the slides as they are now, and the way back.

import { useEffect, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, ConfirmDialog } from '../../../page/ui'
import { useStore } from '../../editor'
import { PaintedSlide } from '../shown/PaintedSlide'
import type { DeckEditor } from '../deck/deck-editor'
import { finishWork } from '../editing/open-deck'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import { slideLabel } from '../desk/labels'
import type { DeckChange } from './deck-answer'
import './changed-slides.css'

/** More would fill the panel. */
const MOST_PICTURES = 6

export function ChangedSlides({ desk, change }: { desk: SlidesDesk; change: DeckChange }) {
  const t = useStrings(SLIDES_STRINGS)
  const { api, editor } = desk
  const { step, slideIds, deletedCount, stateAfter } = change
  const deckState = useStore(editor.store, ({ deck }) => deck.state)
  const [isAsking, setAsking] = useState(false)
  const [outcome, setOutcome] = useState<'undone' | 'forgotten'>()
  const isTakenBack = useIsTakenBack(editor, change)
  // Deleted slides count in the heading but have no picture: with 8 changed and 2 deleted it says
  // 10, above six pictures.
  const count = slideIds.length + deletedCount
  // An undo by the toolbar counts first. The outcome of this button holds only while the deck is
  // past `stateAfter`: with 12 there, an outcome shows at 13, but back at 12 the answer stands
  // again and so does the button.
  const state = isTakenBack ? 'undone' : deckState > stateAfter ? outcome : undefined
  const undo = async (): Promise<void> => {
    setAsking(false)
    // Edits still in the queue have to be through before the step is undone, or they would land on
    // top of it.
    await editor.queue.settle()
    const isUndone = await api.undoStep(step)
    // The deck is read again before the outcome is set, so that the message doesn't come ahead of
    // the slides it speaks of.
    await editor.readShown()
    setOutcome(isUndone ? 'undone' : 'forgotten')
  }
  /** What was typed just before is later work, too. */
  const askOrUndo = async (): Promise<void> => {
    // Finishing can raise the state of the deck, so it has to come before the comparison.
    await finishWork(desk)
    // The same number means that nothing has followed the answer, and it can go without a
    // question.
    if (editor.snapshot.deck.state === stateAfter) await undo()
    else setAsking(true)
  }
  return (
    <section className="changed-slides">
      <h3>{t('changedSlides', { count })}</h3>
      <div>
        {slideIds.slice(0, MOST_PICTURES).map(id => (
          <SlidePicture key={id} editor={editor} slideId={id} />
        ))}
      </div>
      {state ? (
        <p>{t(state === 'undone' ? 'answerUndone' : 'answerForgotten')}</p>
      ) : (
        <Button size="small" onClick={() => void askOrUndo()}>
          {t('undoAnswer')}
        </Button>
      )}
      {isAsking && (
        <ConfirmDialog
          title={t('undoAnswerQuestion')}
          cancelLabel={t('cancel')}
          confirmLabel={t('undoAnswer')}
          isDangerous
          onCancel={() => setAsking(false)}
          onConfirm={() => void undo()}
        >
          {t('undoAnswerText')}
        </ConfirmDialog>
      )}
    </section>
  )
}

/** By the commands of the toolbar, which also bring it again, until other work takes its place: that has a number that was not there before. */
function useIsTakenBack(editor: DeckEditor, { stateBefore }: DeckChange): boolean {
  const [isTakenBack, setTakenBack] = useState(false)
  useEffect(() => {
    let latest = editor.snapshot.deck.state
    // With `stateBefore` 10 and `latest` 12, undoing to 10 sets `isBack`, and a redo to 12 clears
    // it. Undone again and followed by new work numbered 13, the answer is replaced, and stays so.
    let [isBack, isReplaced] = [latest <= stateBefore, false]
    return editor.store.watch(
      ({ deck }) => deck.state,
      state => {
        // Has to run before the two lines below, as it needs `isBack` and `latest` from the state
        // before this one.
        isReplaced ||= isBack && state > latest
        isBack = state <= stateBefore
        // An undo lowers the state, so the highest number is kept: only one above it is new work,
        // not a redo.
        latest = Math.max(latest, state)
        setTakenBack(isBack || isReplaced)
      },
    )
  }, [editor, stateBefore])
  return isTakenBack
}

/** A press shows the slide. */
function SlidePicture({ editor, slideId }: { editor: DeckEditor; slideId: string }) {
  const t = useStrings(SLIDES_STRINGS)
  // `findIndex` gives -1 for a slide that has since been deleted, which makes its number 0.
  const { drawing, number, size } = useStore(editor.store, ({ drawings, deck }) => ({
    drawing: drawings.get(slideId),
    size: deck.size,
    number: deck.slides.findIndex(({ id }) => id === slideId) + 1,
  }))
  // Stands before the early return, so the drawing is asked for while there is none to show. What
  // `want` answers goes to React as the cleanup.
  useEffect(() => editor.slides.want(slideId), [editor, slideId])
  if (!drawing || number === 0) return null
  return (
    <button
      type="button"
      className="ui-thumbnail"
      style={{ aspectRatio: `${size.cx} / ${size.cy}` }}
      aria-label={slideLabel(number, drawing.slide, t)}
      onClick={() => editor.showSlide(slideId)}
    >
      <PaintedSlide slide={drawing.slide} prefix={`answer-${slideId}-`} />
    </button>
  )
}
