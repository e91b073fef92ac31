// What the presenter sees while the audience has a window of its own: what is on, what the next click brings, notes and time.

import { ChevronLeft, ChevronRight, MonitorOff, RotateCcw, X } from 'lucide-react'
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, IconButton } from '../../../page/ui'
import { useStore } from '../../shared'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../view/desk'
import { Show } from './show'
import { ShownStep } from './ShownStep'
import { useAdvancing } from './SlideShow'
import './presenter-view.css'

export function PresenterView({ desk: { api, editor, view }, first }: { desk: SlidesDesk; first: string }) {
  const t = useStrings(SLIDES_STRINGS)
  const root = useRef<HTMLDivElement>(null)
  const show = useMemo(() => new Show(editor, first), [editor, first])
  const state = useStore(show.store, snapshot => snapshot)
  const slides = useStore(editor.store, ({ deck }) => deck.slides)
  const { slideId, step, isBlack } = state
  const [notes, setNotes] = useState('')
  const [hasAudience, setAudience] = useState(false)
  const leave = (): void => {
    view.change({ showFrom: undefined })
    void api.closeAudience()
    if (slideId !== undefined) editor.showSlide(slideId)
  }
  const press = (key: string): void => {
    if (!show.press(key)) leave()
  }
  const onLeft = useEffectEvent(leave)
  const onPressed = useEffectEvent(press)
  useEffect(() => {
    root.current!.focus()
    void api.openAudience().then(() => setAudience(true))
    const ends = [api.onShowTold(told => onPressed((told as { key: string }).key)), api.onAudienceClosed(() => onLeft())]
    return () => ends.forEach(stop => stop())
  }, [api])
  useEffect(() => {
    if (hasAudience) api.tellShow(state, true)
  }, [api, state, hasAudience])
  // It lights the presenter's face, whatever the program looks like.
  useEffect(() => {
    const { dataset } = document.documentElement
    const before = dataset.theme
    dataset.theme = 'dark'
    return () => {
      if (before === undefined) delete dataset.theme
      else dataset.theme = before
    }
  }, [])
  useEffect(() => {
    let isOutdated = false
    if (slideId !== undefined) void api.readNotes(slideId).then(read => isOutdated || setNotes(read))
    return () => {
      isOutdated = true
    }
  }, [api, slideId])
  useAdvancing(show)

  const script = slideId === undefined ? undefined : show.scriptOf(slideId)
  const hasSteps = script !== undefined && step + 1 < script.steps.length
  const nextId = hasSteps ? slideId : slideId === undefined ? undefined : show.slideIds[show.slideIds.indexOf(slideId) + 1]
  return (
    <div
      ref={root}
      className="presenter"
      role="dialog"
      aria-label={t('presenterView')}
      tabIndex={-1}
      onKeyDown={event => {
        event.stopPropagation()
        // Buttons take Enter and the space bar themselves.
        if (event.target !== root.current && /^(?:Enter| |Tab)$/.test(event.key)) return
        event.preventDefault()
        press(event.key)
      }}
    >
      <header>
        <Clock label={t('restartClock')} />
        <Button size="small" onClick={leave}>
          <X aria-hidden />
          {t('endShow')}
        </Button>
      </header>
      <main>
        {slideId !== undefined && script && (
          <ShownStep room="100vh - 160px" editor={editor} slideId={slideId} step={step} script={script} prefix="now-" />
        )}
        {slideId === undefined && <p>{t('endOfShow')}</p>}
        <div className="presenter-keys">
          <IconButton icon={<ChevronLeft />} label={t('previousMatch')} onClick={() => show.back()} />
          <Button look="primary" onClick={() => press('ArrowRight')}>
            <ChevronRight aria-hidden />
            {t('nextSlide')}
          </Button>
          <span role="status">{t('slideOf', { number: slides.findIndex(({ id }) => id === slideId) + 1, total: slides.length })}</span>
          <IconButton icon={<MonitorOff />} label={t('black')} aria-pressed={isBlack} onClick={() => show.toggleBlack()} />
        </div>
      </main>
      <aside>
        <h2>{t('nextSlide')}</h2>
        {nextId === undefined ? (
          <p>{t('lastSlide')}</p>
        ) : (
          <ShownStep
            editor={editor}
            slideId={nextId}
            step={hasSteps ? step + 1 : 0}
            script={show.scriptOf(nextId)}
            prefix="next-"
            isStill
          />
        )}
        <h2>{t('notes')}</h2>
        <p className="presenter-notes">{notes}</p>
      </aside>
    </div>
  )
}

/** Since the show has begun. */
function Clock({ label }: { label: string }) {
  const [start, setStart] = useState(() => Date.now())
  const [now, setNow] = useState(start)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 500)
    return () => clearInterval(timer)
  }, [])
  const seconds = Math.max(0, Math.floor((now - start) / 1000))
  return (
    <>
      <time>
        {Math.floor(seconds / 60)}:{String(seconds % 60).padStart(2, '0')}
      </time>
      <IconButton icon={<RotateCcw />} label={label} onClick={() => setStart(Date.now())} />
    </>
  )
}
