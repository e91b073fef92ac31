// The cursor and the selected letters of the text that is edited, in the place and the turn in which the text was painted.

import { useLayoutEffect, useRef, type RefObject } from 'react'
import type { RenderSlide, ShapeNode, TableNode } from '../../../main/slides/render/channels'
import { useStore } from '../../editor'
import { findNode } from '../deck/nodes'
import { caretAt, lineAt, rangeRects } from '../text/caret-places'
import { measureStart } from '../text/measure'
import type { SlidesDesk } from '../desk/desk'
import { textMatrix } from './text-matrix'

/**
 * Used where `caretAt` finds no place. The cursor is then centred on zero, from -14 to 14.
 */
const CARET_PX = 28

interface TextOverlayProps {
  desk: SlidesDesk
  slide: RenderSlide
  sheet: RefObject<HTMLElement | null>
  /** Hears where the cursor stands, in pixels of the sheet. */
  onCaret: (x: number, y: number) => void
  /** Changes when the slide has been painted anew. */
  paints: number
}

/**
 * Draws in the coordinates of the text and leaves place and turn to the transform of the group,
 * which the effect sets on the element itself. Without selected letters there are no rectangles,
 * and the cursor is drawn instead.
 */
export function TextOverlay({ desk, slide, sheet, onCaret, paints }: TextOverlayProps) {
  const text = useStore(desk.text.store, snapshot => snapshot.text)
  const group = useRef<SVGGElement>(null)
  const found = text && findNode(slide, text.name)
  const caret = text && caretAt(text.lines, text.range.head, measureStart)

  // Runs before the browser shows the new DOM, so the group is not seen in its old place. `paints`
  // makes it measure again when only the painting has changed.
  useLayoutEffect(() => {
    if (!text || !found || !group.current) return
    const { x, y, w, h } = found.node.box
    // Without a matrix the origin goes to the middle of the box: 200, 150 for one of 200 by 100 at
    // 100, 100.
    const matrix =
      textMatrix(sheet.current!, found.node as ShapeNode | TableNode, text.cell) ?? new DOMMatrix([1, 0, 0, 1, x + w / 2, y + h / 2])
    const { a, b, c, d, e, f } = matrix
    group.current.setAttribute('transform', `matrix(${a} ${b} ${c} ${d} ${e} ${f})`)
    const at = matrix.transformPoint({ x: caret?.x ?? 0, y: caret?.top ?? 0 })
    // A sheet shown 640 pixels wide for a slide of 1280 gives 0.5.
    const scale = sheet.current!.clientWidth / slide.widthPx
    onCaret(at.x * scale, at.y * scale)
  }, [text, found, caret?.x, caret?.top, paints, sheet, onCaret, slide])

  if (!text || !found) return null
  const line = lineAt(text.lines, text.range.head)
  // Bullets do not lend their colour. Where no line is found, the first run of the paragraph does.
  const written = line?.line.runs.find(run => !run.isBullet) ?? text.paragraphs[text.range.head.para]?.runs[0]
  const color = text.look?.color ?? written?.color
  const { x, top, height } = caret ?? { x: 0, top: -CARET_PX / 2, height: CARET_PX }
  const rects = rangeRects(text.lines, text.range, measureStart)
  return (
    <svg className="slide-overlay" viewBox={`0 0 ${slide.widthPx} ${slide.heightPx}`} aria-hidden>
      <g ref={group}>
        {rects.map((rect, index) => (
          <rect key={index} className="slide-range" x={rect.x} y={rect.y} width={rect.w} height={rect.h} />
        ))}
        {rects.length === 0 && (
          <line key={`${x} ${top}`} className="slide-caret" style={{ stroke: color }} x1={x} x2={x} y1={top} y2={top + height} />
        )}
      </g>
    </svg>
  )
}
