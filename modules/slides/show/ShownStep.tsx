// A slide as it is after so many clicks. What the last one has brought moves in.

import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useStore } from '../../shared'
import { PaintedSlide } from '../canvas/PaintedSlide'
import type { DeckEditor } from '../deck/deck-editor'
import type { SlideScript } from './show'
import { hiddenAfter, isExit, type TimedAnimation } from './steps'
import './slide-show.css'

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

export function ShownStep({ editor, slideId, step, script, prefix, room, isStill = false }: ShownStepProps) {
  const root = useRef<HTMLDivElement>(null)
  const drawing = useStore(editor.store, snapshot => snapshot.drawings).get(slideId)
  const { cx, cy } = useStore(editor.store, ({ deck }) => deck.size)
  const [paints, setPaints] = useState(0)
  const onPainted = useCallback(() => setPaints(count => count + 1), [])
  const last = useRef({ slideId: '', step: -1 })
  useEffect(() => editor.want(slideId), [editor, slideId])

  useLayoutEffect(() => {
    if (!drawing || !root.current) return
    const hidden = hiddenAfter(script.steps, step)
    const elementOf = (sourceId: string): SVGElement | null => {
      const node = drawing.slide.nodes.find(candidate => candidate.sourceId === sourceId)
      return node ? root.current!.querySelector(`[data-node="${CSS.escape(node.id)}"]`) : null
    }
    for (const { sourceId } of script.steps.flat()) {
      const element = elementOf(sourceId)
      if (element) element.style.visibility = hidden.has(sourceId) ? 'hidden' : ''
    }
    const before = last.current
    last.current = { slideId, step }
    if (isStill || (before.slideId === slideId && before.step >= step)) return
    if (before.slideId !== '' && before.slideId !== slideId && script.transition !== 'none') {
      root.current.animate([TRANSITIONS[script.transition] ?? { opacity: 0 }, {}], { duration: TRANSITION_MS, easing: 'ease-out' })
    }
    for (const animation of script.steps[step] ?? []) animate(elementOf(animation.sourceId), animation)
  }, [drawing, script, step, slideId, isStill, paints])

  return (
    <div ref={root} className="shown-step" style={{ aspectRatio: `${cx} / ${cy}`, maxWidth: room && `calc((${room}) * ${cx / cy})` }}>
      {drawing && <PaintedSlide slide={drawing.slide} prefix={prefix} onPainted={onPainted} />}
    </div>
  )
}

const MOVES: Partial<Record<TimedAnimation['effect'], Keyframe>> = {
  flyIn: { translate: '0 720px' },
  flyOut: { translate: '0 720px' },
  bounce: { translate: '0 -200px' },
}
const STRESSED: Partial<Record<TimedAnimation['effect'], Keyframe[]>> = {
  pulse: [{ opacity: 1 }, { opacity: 0.3 }, { opacity: 1 }],
  grow: [{ opacity: 1 }, { opacity: 0.6 }, { opacity: 1 }],
  teeter: [{ translate: '0' }, { translate: '8px 0' }, { translate: '-8px 0' }, { translate: '0' }],
}

function animate(element: SVGElement | null, animation: TimedAnimation): void {
  const { effect, durationMs, startMs } = animation
  if (!element || durationMs === 0) return
  const timing: KeyframeAnimationOptions = { duration: durationMs, delay: startMs, fill: 'backwards', easing: 'ease-out' }
  const away = MOVES[effect] ?? { opacity: 0 }
  if (STRESSED[effect]) element.animate(STRESSED[effect], timing)
  // What leaves is hidden already, and is seen until it has gone.
  else if (isExit(animation)) element.animate([{ visibility: 'visible' }, { visibility: 'visible', ...away }], timing)
  else if (effect !== 'spin' && effect !== 'motionPath') element.animate([away, {}], timing)
}
