// What the presenter draws and points at, over the slide.

import type { PointerEvent, SVGProps } from 'react'
import { useStore } from '../../editor'
import type { DeckEditor } from '../deck/deck-editor'
import { SLIDE_WIDTH_PX, type Point } from '../deck/places'
import { isTouched, strokePath, withPoint, type ShownStroke } from '../ink/strokes'
import type { Hand, Show } from './show'

const PEN = { colour: '#D92D20', width: 4 }
const ERASER_PX = 10
const POINTER_PX = 9

interface InkPictureProps extends SVGProps<SVGSVGElement> {
  editor: DeckEditor
  slideId: string
  strokes: readonly ShownStroke[]
  hand: Hand
}

/** As the audience sees it. */
export function InkPicture({ editor, slideId, strokes, hand: { tool, at, stroke }, ...own }: InkPictureProps) {
  const { cx, cy } = useStore(editor.store, ({ deck }) => deck.size)
  const shown = (stroke ? [...strokes, stroke] : strokes).filter(one => one.slideId === slideId)
  return (
    <svg className="show-ink" viewBox={`0 0 ${SLIDE_WIDTH_PX} ${(SLIDE_WIDTH_PX * cy) / cx}`} aria-hidden {...own}>
      {shown.map((one, index) => (
        <path key={index} d={strokePath(one)} stroke={one.colour} strokeWidth={one.width} />
      ))}
      {tool === 'pointer' && at && <circle cx={at.x} cy={at.y} r={POINTER_PX} />}
    </svg>
  )
}

/** Takes the mouse while the presenter holds a tool. With the pointer a click still goes on. */
export function ShowInk({ show, slideId }: { show: Show; slideId: string }) {
  const strokes = useStore(show.store, snapshot => snapshot.strokes)
  const hand = useStore(show.hand, snapshot => snapshot)
  const { tool, stroke } = hand
  const erase = (at: Point): void => {
    const left = show.store.snapshot.strokes.filter(one => one.slideId !== slideId || !isTouched(one, at, ERASER_PX))
    if (left.length < show.store.snapshot.strokes.length) show.store.change({ strokes: left })
  }
  return (
    <InkPicture
      editor={show.editor}
      slideId={slideId}
      strokes={strokes}
      hand={hand}
      data-tool={tool}
      onPointerDown={event => {
        if (event.button !== 0 || tool === 'pointer') return
        event.currentTarget.setPointerCapture(event.pointerId)
        const at = placeOf(event)
        if (tool === 'pen') show.hand.change({ stroke: { slideId, points: [at], ...PEN } })
        else erase(at)
      }}
      onPointerMove={event => {
        const at = placeOf(event)
        const drawn = show.hand.snapshot.stroke
        if (drawn) show.hand.change({ stroke: withPoint(drawn, at) })
        else if (tool === 'pointer') show.hand.change({ at })
        else if (event.buttons === 1) erase(at)
      }}
      onPointerUp={() => {
        if (!stroke) return
        show.store.change({ strokes: [...strokes, stroke] })
        show.hand.change({ stroke: undefined })
      }}
      onPointerLeave={() => show.hand.change({ at: undefined })}
      onClick={event => tool !== 'pointer' && event.stopPropagation()}
    />
  )
}

function placeOf({ currentTarget, clientX, clientY }: PointerEvent<SVGSVGElement>): Point {
  const { left, top, width } = currentTarget.getBoundingClientRect()
  const perPx = SLIDE_WIDTH_PX / width
  return { x: Math.round((clientX - left) * perPx), y: Math.round((clientY - top) * perPx) }
}
