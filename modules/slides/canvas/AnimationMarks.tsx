// While the panel of animations is open: the clicks that bring each element, beside it, and a preview in its place.

import { useEffect, useMemo, useState } from 'react'
import type { ShownSlide } from '../../../main/hosts/slides/channels'
import { useStore } from '../../editor'
import { nameOf, ownNodes } from '../deck/nodes'
import { useSlideDetails } from '../desk/use-details'
import { ShownStep } from '../shown/ShownStep'
import { clickOf, stepsOf } from '../shown/steps'
import type { SlidesDesk } from '../desk/desk'
import { outerBox } from './frames'

const MARK_PX = 18
/**
 * The pause after the longest effect of a step, before the next step comes by itself.
 */
const REST_MS = 400

export function AnimationMarks({ desk, shown: { id, slide } }: { desk: SlidesDesk; shown: ShownSlide }) {
  const { editor, canvas } = desk
  const details = useSlideDetails(editor)
  const { shownZoom, isPreviewing } = useStore(canvas, snapshot => snapshot)
  // Units of the slide for a pixel of the screen, so the marks keep their size at any zoom. With a
  // scale of 1 and a zoom of 2 this is 0.5, and a mark of 18 pixels is 9 units high.
  const px = slide.scale / shownZoom
  const animations = details?.animations ?? []
  // The key starts the preview from its first step when another slide is shown.
  if (details && isPreviewing) return <AnimationPreview key={id} desk={desk} slideId={id} animations={animations} />
  return (
    <svg className="slide-overlay slide-clicks" viewBox={`0 0 ${slide.widthPx} ${slide.heightPx}`} aria-hidden>
      {ownNodes(slide).map(node => {
        // An element can have several animations, and each adds its click. Those without any get
        // no mark.
        const clicks = animations.flatMap(({ sourceId }, at) => (sourceId === node.sourceId ? clickOf(animations, at) : []))
        if (clicks.length === 0) return null
        const { x, y } = outerBox(node)
        const words = inRanges(clicks)
        // A rough width by the number of characters, as the text is not measured: "1–3, 5" has six
        // and gets 56 pixels, while "2" would get 16 and is held at 18.
        const width = Math.max(MARK_PX, 8 * words.length + 8) * px
        return (
          <g
            key={node.id}
            transform={`translate(${Math.max(0, x - width - 4 * px)} ${Math.max(0, y)})`}
            onPointerDown={event => {
              // Keeps the press from the handlers of the canvas around it, so it only selects the
              // element.
              event.stopPropagation()
              editor.select([nameOf(node)])
            }}
          >
            <rect width={width} height={MARK_PX * px} rx={4 * px} />
            <text x={width / 2} y={(MARK_PX * px) / 2} fontSize={11 * px} textAnchor="middle" dominantBaseline="central">
              {words}
            </text>
          </g>
        )
      })}
    </svg>
  )
}

/** "1–3, 5" for clicks that follow each other. */
function inRanges(clicks: readonly number[]): string {
  const ranges: [number, number][] = []
  for (const click of clicks) {
    const last = ranges.at(-1)
    // Expects the clicks in rising order. The comparison also takes in a repeated click: 1, 2, 2,
    // 3, 5 becomes 1 to 3 and 5 to 5, which is written "1–3, 5".
    if (last && click <= last[1] + 1) last[1] = click
    else ranges.push([click, click])
  }
  return ranges.map(([from, to]) => (from === to ? from : `${from}–${to}`)).join(', ')
}

interface PreviewProps {
  desk: SlidesDesk
  slideId: string
  animations: Parameters<typeof stepsOf>[0]
}

/** Clicks come by themselves. Any key or press ends it. */
function AnimationPreview({ desk: { editor, canvas }, slideId, animations }: PreviewProps) {
  // Must stay the same object between renders, because the effect below depends on it: a new
  // script each time would start the timer again and hold up the step.
  const script = useMemo(() => ({ steps: stepsOf(animations), transition: 'none' as const, advanceMs: null, links: [] }), [animations])
  const [step, setStep] = useState(0)
  useEffect(() => {
    const end = (): void => canvas.change({ isPreviewing: false })
    // Effects can overlap, so the latest end counts: one from 0 for 500 ms and one from 300 for
    // 700 ms last 1000, and the next step comes after 1400. The 0 is for a step without effects,
    // where the maximum would be -Infinity.
    const lasts = Math.max(0, ...script.steps[step]!.map(({ startMs, durationMs }) => startMs + durationMs))
    const timer = setTimeout(() => (step + 1 < script.steps.length ? setStep(step + 1) : end()), lasts + REST_MS)
    // Caught on the way down, so an element that stops the event from rising cannot keep the
    // preview running.
    window.addEventListener('keydown', end, { capture: true })
    window.addEventListener('pointerdown', end, { capture: true })
    return () => {
      clearTimeout(timer)
      window.removeEventListener('keydown', end, { capture: true })
      window.removeEventListener('pointerdown', end, { capture: true })
    }
  }, [canvas, script, step])
  return (
    <div className="slide-preview">
      <ShownStep editor={editor} slideId={slideId} step={step} script={script} prefix="preview-" />
    </div>
  )
}
