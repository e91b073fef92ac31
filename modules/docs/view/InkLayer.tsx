// Over the pages while the pointer draws on them. Each stroke is a picture that belongs to the paragraph below it, and a step to undo.

import { useEffect, useEffectEvent, useRef, useState, type PointerEvent } from 'react'
import { createPortal } from 'react-dom'
import { useStrings } from '../../../page/strings'
import { Button } from '../../../page/ui'
import type { DocsEditor } from '../editing/editor'
import { placeNear } from '../editing/input/press-beside-text'
import type { NewInk } from '../records/messages'
import { DOCS_STRINGS } from '../strings'
import type { DocsDesk } from '../desk/desk'
import './ink-layer.css'

const COLOURS = ['#1f1f1f', '#1f5ba8', '#b3261e']
const WIDTH_PX = 2
/** How much finer the saved picture is, so that it is sharp on paper too. */
const SHARPNESS = 3

type Point = readonly [x: number, y: number]

export function InkLayer({ desk: { editor, view } }: { desk: DocsDesk }) {
  const t = useStrings(DOCS_STRINGS)
  const layer = useRef<HTMLDivElement>(null)
  const [colour, setColour] = useState(COLOURS[0]!)
  const [points, setPoints] = useState<readonly Point[]>([])
  const end = useEffectEvent(() => view.change({ isDrawing: false }))
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent): void => {
      if (event.key !== 'Escape') return
      event.preventDefault()
      event.stopPropagation()
      end()
    }
    window.addEventListener('keydown', onKeyDown, true)
    return () => window.removeEventListener('keydown', onKeyDown, true)
  }, [])
  const pointOf = ({ clientX, clientY }: PointerEvent): Point => {
    const { left, top } = layer.current!.getBoundingClientRect()
    return [clientX - left, clientY - top]
  }
  const finish = (): void => {
    const element = layer.current!
    // What lies below it is asked for its place.
    element.style.pointerEvents = 'none'
    if (points.length > 1) putStroke(editor, points, colour)
    element.style.pointerEvents = ''
    setPoints([])
  }
  return createPortal(
    <div
      ref={layer}
      className="ink-layer"
      onPointerDown={event => {
        if ((event.target as Element).closest('button')) return
        event.currentTarget.setPointerCapture(event.pointerId)
        setPoints([pointOf(event)])
      }}
      onPointerMove={event => points.length > 0 && setPoints([...points, pointOf(event)])}
      onPointerUp={() => points.length > 0 && finish()}
      onPointerCancel={() => setPoints([])}
    >
      <svg>
        <polyline points={points.join(' ')} stroke={colour} strokeWidth={WIDTH_PX * editor.snapshot.zoom} />
      </svg>
      <div className="ink-bar" role="toolbar" aria-label={t('ink')}>
        {COLOURS.map(one => (
          <button
            key={one}
            type="button"
            className="ink-colour"
            aria-label={`${t('textColour')} ${one}`}
            aria-pressed={one === colour}
            style={{ background: one }}
            onClick={() => setColour(one)}
          />
        ))}
        <span>{t('inkHint')}</span>
        <Button look="quiet" size="small" onClick={end}>
          {t('done')}
        </Button>
      </div>
    </div>,
    editor.book,
  )
}

function putStroke(editor: DocsEditor, points: readonly Point[], colour: string): void {
  const { view, book, snapshot } = editor
  const { zoom } = snapshot
  const [xs, ys] = [points.map(([x]) => x / zoom), points.map(([, y]) => y / zoom)]
  const [left, top] = [Math.min(...xs) - WIDTH_PX, Math.min(...ys) - WIDTH_PX]
  const size = { widthPx: Math.ceil(Math.max(...xs) + WIDTH_PX - left), heightPx: Math.ceil(Math.max(...ys) + WIDTH_PX - top) }
  const origin = book.getBoundingClientRect()
  const found = placeNear(view, { left: origin.left + points[0]![0], top: origin.top + points[0]![1] })
  const at = found ? paragraphNear(editor, found.pos) : undefined
  const element = at === undefined ? null : view.nodeDOM(at)
  if (at === undefined || !(element instanceof HTMLElement)) return
  const [paragraph, column] = [element.getBoundingClientRect(), view.dom.getBoundingClientRect()]
  const ink: NewInk = {
    ...size,
    offsetXPx: Math.round(left - (column.left - origin.left) / zoom),
    offsetYPx: Math.round(top - (paragraph.top - origin.top) / zoom),
    dataUrl: pictureOf(
      xs.map((x, index) => [x - left, ys[index]! - top]),
      size,
      colour,
    ),
  }
  const { doc, tr } = view.state
  view.dispatch(tr.setNodeAttribute(at, 'inks', [...doc.nodeAt(at)!.attrs.inks, ink]))
}

/** Tables and pictures carry no ink: the paragraph before them does, or the next one. */
function paragraphNear({ view }: DocsEditor, place: number): number | undefined {
  const { doc } = view.state
  const here = doc.resolve(place).index(0)
  const places: number[] = []
  doc.forEach((node, at, index) => {
    if (node.isTextblock) places[index] = at
  })
  return places.slice(0, here + 1).findLast(at => at !== undefined) ?? places.find(at => at !== undefined)
}

function pictureOf(points: readonly Point[], { widthPx, heightPx }: Pick<NewInk, 'widthPx' | 'heightPx'>, colour: string): string {
  const canvas = document.createElement('canvas')
  canvas.width = widthPx * SHARPNESS
  canvas.height = heightPx * SHARPNESS
  const pen = canvas.getContext('2d')!
  pen.scale(SHARPNESS, SHARPNESS)
  Object.assign(pen, { strokeStyle: colour, lineWidth: WIDTH_PX, lineCap: 'round', lineJoin: 'round' })
  pen.beginPath()
  for (const [x, y] of points) pen.lineTo(x, y)
  pen.stroke()
  return canvas.toDataURL('image/png')
}
