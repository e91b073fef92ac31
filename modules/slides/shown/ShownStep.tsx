// A slide as it is after so many clicks. What the last one has brought moves in.

import { useCallback, useEffect, useLayoutEffect, useRef, useState, type ReactNode } from 'react'
import type { SlideAnimation } from '../../../main/hosts/slides/channels'
import { useStore } from '../../editor'
import { PaintedSlide } from './PaintedSlide'
import { Recordings } from './Recordings'
import { SlideWords } from './SlideWords'
import type { DeckEditor } from '../deck/deck-editor'
import { animate } from './effects'
import { hiddenAfter, partOf, type SlideScript } from './steps'
import './shown-step.css'

interface ShownStepProps {
  editor: DeckEditor
  slideId: string
  step: number
  script: SlideScript
  /** Tells the slide from others on the page. */
  prefix: string
  /** The height that it may take, where that could be the narrower side. */
  room?: string
  /** Previews stand still. */
  isStill?: boolean
  /** Missing where nothing is played. */
  recordings?: { playing: string | undefined; onPlay: (sourceId: string | undefined) => void; isElsewhere?: boolean }
  /** A link was clicked, which then moves nothing else. */
  onFollow?: (link: string) => void
  /** What lies over the slide. */
  children?: ReactNode
}

const TRANSITION_MS = 500
const TRANSITIONS: Partial<Record<SlideScript['transition'], Keyframe>> = {
  push: { translate: '0 100%' },
  cover: { translate: '100% 0' },
  pull: { translate: '-100% 0' },
  wipe: { clipPath: 'inset(0 0 0 100%)' },
  split: { clipPath: 'inset(50% 0 50% 0)' },
  circle: { clipPath: 'circle(0%)' },
  zoom: { scale: '0.2', opacity: 0 },
}

export function ShownStep({
  editor,
  slideId,
  step,
  script,
  prefix,
  room,
  isStill = false,
  recordings,
  onFollow,
  children,
}: ShownStepProps) {
  const root = useRef<HTMLDivElement>(null)
  const drawing = useStore(editor.store, ({ drawings }) => drawings.get(slideId))
  const { cx, cy } = useStore(editor.store, ({ deck }) => deck.size)
  const [paints, setPaints] = useState(0)
  const onPainted = useCallback(() => setPaints(count => count + 1), [])
  const last = useRef({ slideId: '', step: -1 })
  useEffect(() => editor.slides.want(slideId), [editor, slideId])

  useLayoutEffect(() => {
    if (!drawing || !root.current) return
    const { widthPx: width, heightPx: height, nodes } = drawing.slide
    const nodeOf = ({ sourceId }: SlideAnimation) => nodes.find(candidate => candidate.sourceId === sourceId)
    const elementOf = (animation: SlideAnimation): SVGGraphicsElement | null => {
      const node = nodeOf(animation)
      const paragraph = animation.paragraph === undefined ? '' : ` [data-paragraph="${animation.paragraph}"]`
      return node ? root.current!.querySelector(`[data-node="${CSS.escape(node.id)}"]${paragraph}`) : null
    }
    for (const { elementId, target } of script.links) {
      const node = nodes.find(({ sourceId }) => sourceId === elementId)
      const element = node && root.current.querySelector<SVGElement>(`[data-node="${CSS.escape(node.id)}"]`)
      if (element) element.dataset.link = target.kind === 'url' ? target.url : `slide:${target.slideIndex}`
    }
    const before = last.current
    last.current = { slideId, step }
    const isNew = !isStill && (before.slideId !== slideId || before.step < step)
    const hidden = hiddenAfter(script.steps, step)
    for (const animation of script.steps.flat()) {
      const element = elementOf(animation)
      if (!element) continue
      element.style.visibility = hidden.has(partOf(animation)) ? 'hidden' : ''
      for (const running of element.getAnimations()) running.cancel()
    }
    if (isNew && before.slideId !== '' && before.slideId !== slideId && script.transition !== 'none') {
      root.current.animate([TRANSITIONS[script.transition] ?? { opacity: 0 }, {}], { duration: TRANSITION_MS, easing: 'ease-out' })
    }
    for (const [index, animations] of script.steps.slice(0, step + 1).entries()) {
      for (const animation of animations) {
        const element = elementOf(animation)
        const rotationDeg = nodeOf(animation)?.box.rotationDeg ?? 0
        if (element && !animation.plays) animate(element, animation, { width, height, rotationDeg }, !isNew || index < step)
      }
    }
  }, [drawing, script, step, slideId, isStill, paints])

  return (
    <div
      ref={root}
      className="shown-step"
      style={{ aspectRatio: `${cx} / ${cy}`, maxWidth: room && `calc((${room}) * ${cx / cy})` }}
      onClick={event => {
        const link = (event.target as Element).closest<SVGElement>('[data-link]')?.dataset.link
        if (link === undefined || !onFollow) return
        event.stopPropagation()
        onFollow(link)
      }}
    >
      {drawing && <PaintedSlide slide={drawing.slide} prefix={prefix} onPainted={onPainted} />}
      {drawing && !isStill && <SlideWords slide={drawing.slide} />}
      {children}
      {drawing && recordings && (
        <Recordings api={editor.api} shown={drawing} {...recordings} isHidden={id => hiddenAfter(script.steps, step).has(id)} />
      )}
    </div>
  )
}
