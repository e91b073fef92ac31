// The show on one screen: the slide fills it, and nothing else is there.

import { useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, type RefObject } from 'react'
import { useStrings } from '../../../page/strings'
import { useStore } from '../../editor'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import { slideLabel } from '../desk/labels'
import { Show } from './show'
import { useShowFocus } from './show-focus'
import { ShowInk } from './ShowInk'
import { ShownStep } from '../shown/ShownStep'
import './slide-show.css'

export function SlideShow({ desk, first }: { desk: SlidesDesk; first: string }) {
  const t = useStrings(SLIDES_STRINGS)
  const { editor } = desk
  const root = useRef<HTMLDivElement>(null)
  const show = useMemo(() => new Show(editor, first), [editor, first])
  const { slideId, isOver, step, isBlack, playing } = useStore(show.store, snapshot => snapshot)
  const { slides, drawings } = useStore(editor.store, ({ deck, drawings: known }) => ({ slides: deck.slides, drawings: known }))
  const drawing = drawings.get(slideId ?? '')
  const leave = (): void => leaveShow(desk, show)
  const onLeft = useEffectEvent(leave)
  useEffect(() => {
    let isFull = false
    // With the messages of the page. Where the system refuses, the show fills the window.
    const whole = document.documentElement
    void whole.requestFullscreen().catch(() => undefined)
    const onChange = (): void => {
      if (document.fullscreenElement === whole) isFull = true
      else if (isFull) onLeft()
    }
    document.addEventListener('fullscreenchange', onChange)
    return () => {
      document.removeEventListener('fullscreenchange', onChange)
      if (document.fullscreenElement) void document.exitFullscreen()
    }
  }, [])
  useShowFocus(root)
  useAdvancing(show)
  useEditorBehind(root)
  const press = (key: string): void => {
    if (!show.press(key)) leave()
  }
  return (
    <div
      ref={root}
      className="slide-show"
      role="dialog"
      aria-label={t('slideShow')}
      tabIndex={-1}
      onKeyDown={event => {
        event.preventDefault()
        event.stopPropagation()
        press(event.key)
      }}
      onClick={() => press(' ')}
    >
      {slideId !== undefined && !isBlack && (
        <ShownStep
          room="100vh"
          editor={editor}
          slideId={slideId}
          step={step}
          script={show.scriptOf(slideId)}
          prefix="show-"
          recordings={{ playing, onPlay: id => show.play(id) }}
          onFollow={link => show.follow(link, t)}
        >
          <ShowInk show={show} slideId={slideId} />
        </ShownStep>
      )}
      {isOver && <p>{t('endOfShow')}</p>}
      <span role="status">{drawing && slideLabel(slides.findIndex(({ id }) => id === slideId) + 1, drawing.slide, t)}</span>
    </div>
  )
}

/** The editor shows the last slide. What was drawn waits for the answer whether to keep it. */
export function leaveShow({ view, editor }: SlidesDesk, { store }: Show): void {
  const { slideId, strokes } = store.snapshot
  view.change({ showFrom: undefined, drawnInShow: strokes })
  if (slideId !== undefined) editor.showSlide(slideId)
}

/** What the show covers is out of reach for the Tab key, and nothing to read. */
export function useEditorBehind(root: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const editor = root.current!.previousElementSibling!
    editor.toggleAttribute('inert', true)
    return () => void editor.toggleAttribute('inert', false)
  }, [root])
}

/** Slides that go on by themselves. */
export function useAdvancing(show: Show): void {
  const { slideId, step, isBlack } = useStore(show.store, snapshot => snapshot)
  useEffect(() => {
    const script = slideId === undefined ? undefined : show.scriptOf(slideId)
    if (!script || script.advanceMs === null || isBlack || step + 1 < script.steps.length) return undefined
    const timer = setTimeout(() => show.next(), script.advanceMs)
    return () => clearTimeout(timer)
  }, [show, slideId, step, isBlack])
}
