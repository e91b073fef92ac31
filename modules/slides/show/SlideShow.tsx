// The show: one slide fills the screen, and the keys of the presenter move on.

import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { useStore } from '../../shared'
import { PaintedSlide } from '../canvas/PaintedSlide'
import { titleOf } from '../deck/nodes'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../view/desk'
import './slide-show.css'

const NEXT = ['ArrowRight', 'ArrowDown', 'PageDown', ' ', 'n']
const BACK = ['ArrowLeft', 'ArrowUp', 'PageUp', 'Backspace', 'p']

export function SlideShow({ desk: { editor, view }, first }: { desk: SlidesDesk; first: string }) {
  const t = useStrings(SLIDES_STRINGS)
  const root = useRef<HTMLDivElement>(null)
  const slides = useStore(editor.store, ({ deck }) => deck.slides)
  const shownSlides = slides.filter(({ id, isHidden }) => !isHidden || id === first)
  const [at, setAt] = useState(() =>
    Math.max(
      0,
      shownSlides.findIndex(({ id }) => id === first),
    ),
  )
  const [isBlack, setBlack] = useState(false)
  const typed = useRef('')
  const current = shownSlides[at]
  const drawing = useStore(editor.store, ({ drawings }) => drawings.get(current?.id ?? ''))
  const { cx, cy } = useStore(editor.store, ({ deck }) => deck.size)

  const end = useEffectEvent((): void => {
    view.change({ showFrom: undefined })
    const last = current ?? shownSlides.at(-1)
    if (last) editor.showSlide(last.id)
  })
  useEffect(() => {
    // The next one is there when it is wanted.
    for (const slide of shownSlides.slice(at, at + 2)) editor.want(slide.id)
  }, [editor, shownSlides, at])
  useEffect(() => {
    const element = root.current!
    element.focus()
    let isFull = false
    void element.requestFullscreen().catch(() => undefined)
    const onChange = (): void => {
      if (document.fullscreenElement === element) isFull = true
      else if (isFull) end()
    }
    document.addEventListener('fullscreenchange', onChange)
    return () => {
      document.removeEventListener('fullscreenchange', onChange)
      if (document.fullscreenElement) void document.exitFullscreen()
    }
  }, [])

  const go = (to: number): void => {
    setBlack(false)
    if (to > shownSlides.length) end()
    else setAt(Math.max(0, to))
  }
  const onKeyDown = (event: React.KeyboardEvent): void => {
    event.preventDefault()
    event.stopPropagation()
    const { key } = event
    if (/^\d$/.test(key)) {
      typed.current += key
      return
    }
    const number = Number(typed.current)
    typed.current = ''
    if (key === 'Escape') end()
    else if (key === 'Enter' && number > 0)
      go(
        Math.max(
          0,
          shownSlides.findIndex(({ id }) => id === slides[number - 1]?.id),
        ),
      )
    else if (key === 'Enter' || NEXT.includes(key)) go(at + 1)
    else if (BACK.includes(key)) go(at - 1)
    else if (key === 'Home') go(0)
    else if (key === 'End') go(shownSlides.length - 1)
    else if (key.toLowerCase() === 'b' || key === '.') setBlack(!isBlack)
  }
  return (
    <div
      ref={root}
      className="slide-show"
      role="dialog"
      aria-label={t('slideShow')}
      tabIndex={-1}
      onKeyDown={onKeyDown}
      onClick={() => go(at + 1)}
    >
      {current && drawing && !isBlack && (
        <div className="slide-show-slide" style={{ aspectRatio: `${cx} / ${cy}`, maxWidth: `calc(100vh * ${cx / cy})` }}>
          <PaintedSlide slide={drawing.slide} prefix="show-" />
        </div>
      )}
      {!current && <p>{t('endOfShow')}</p>}
      <span role="status">
        {current && drawing && t('slideName', { number: slides.indexOf(current) + 1, title: titleOf(drawing.slide) })}
      </span>
    </div>
  )
}
