// What the user has put on a page, to be moved and sized until the document is closed; and the place where tools draw.

import { useRef, useState, type PointerEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { useStore } from '../../editor'
import { movedBox, type Drawing } from '../marking/drawings'
import { PDF_STRINGS, type PdfKey } from '../strings'
import type { PdfDesk } from '../desk/desk'
import { pointOnSheet, type PagePoint } from '../desk/page-point'
import { PEN_TOOLS, drawsOnPage, type PenTool } from '../desk/tools'
import { changeFill } from './change-fill'
import { DrawingFrame } from './DrawingFrame'
import { DrawnLook, onSheet } from './DrawnLook'
import { followPointer } from './follow-pointer'
import { addSketch, clickedSketch, sketchOf, type Sketch } from './new-drawing'
import { RefusedText } from './RefusedText'
import { TextEditor } from './TextEditor'

interface PageDrawingsProps {
  desk: PdfDesk
  index: number
  /** In CSS pixels for each point. */
  scale: number
  /** The turns of the page on the screen, against the file. */
  turns: number
}

/**
 * A text or a note is called by its own words, and by this name only while it is empty.
 */
const NAMES: Readonly<Record<Drawing['kind'], PdfKey>> = {
  ink: 'pen',
  line: 'line',
  arrow: 'arrow',
  rect: 'rectangle',
  ellipse: 'ellipse',
  signature: 'signature',
  picture: 'picture',
  text: 'text',
  note: 'note',
}

/**
 * Drawings are painted in the order of the store, so later ones lie over earlier ones. The view
 * box is in points of the page as the file has it, and the svg stretches it to the size on the
 * screen. A text being written is only hidden, not taken out, while TextEditor stands in its
 * place.
 */
export function PageDrawings({ desk, index, scale, turns }: PageDrawingsProps) {
  const { marking, pdf, view } = desk
  const t = useStrings(PDF_STRINGS)
  const drawings = useStore(marking.store, state => state.changes.drawings)
  const { tool, selected, writing } = useStore(view, state => ({ tool: state.tool, selected: state.selected, writing: state.writing }))
  const { width, height } = pdf.pages[index]!
  const own = drawings.filter(({ page }) => page === index)
  // Selection and writing are shared by the whole desk, so on pages that do not hold the drawing
  // these find nothing, and no frame or editor appears there.
  const chosen = own.find(({ id }) => id === selected)
  // `writing` can also name a note, for which no field may open on the page.
  const written = own.find(({ id, kind }) => id === writing && kind === 'text')
  return (
    <>
      <svg
        role="presentation"
        className="pdf-drawings"
        viewBox={`0 0 ${width} ${height}`}
        preserveAspectRatio="none"
        data-passive={tool === 'select' ? undefined : ''}
      >
        {own.map(drawing => (
          <g
            key={drawing.id}
            className="pdf-drawing"
            transform={onSheet(pdf.pages[index]!, drawing.turns)}
            data-kind={drawing.kind}
            role="img"
            aria-label={
              drawing.kind === 'text' || drawing.kind === 'note' ? drawing.text || t(NAMES[drawing.kind]) : t(NAMES[drawing.kind])
            }
            tabIndex={0}
            visibility={drawing === written ? 'hidden' : undefined}
            onFocus={() => view.change({ selected: drawing.id, selection: undefined })}
            onPointerDown={event => event.button === 0 && startMove(desk, event, drawing)}
            onDoubleClick={() => view.change({ writing: drawing.id, ...(drawing.kind === 'note' && { right: 'comments' }) })}
          >
            <DrawnLook look={drawing} box={drawing.box} />
          </g>
        ))}
        {chosen && chosen !== written && <DrawingFrame desk={desk} drawing={chosen} scale={scale} />}
      </svg>
      {own.map(
        drawing =>
          drawing.kind === 'text' && drawing !== written && <RefusedText key={drawing.id} desk={desk} drawing={drawing} scale={scale} />,
      )}
      {drawsOnPage(tool) && <DrawingGround desk={desk} index={index} turns={turns} />}
      {written?.kind === 'text' && <TextEditor key={written.id} desk={desk} drawing={written} scale={scale} />}
    </>
  )
}

/**
 * Moves a drawing with the pointer. Both points are taken in the drawing's own turns, so their
 * difference can be added to its box directly, even when the page is turned on the screen.
 */
function startMove({ marking, pdf, view }: PdfDesk, press: PointerEvent<SVGGElement>, { id, box, turns }: Drawing): void {
  // Looked up during the press, because React clears currentTarget once the handler has returned
  // and the moves come later.
  const sheet = press.currentTarget.closest<HTMLElement>('.pdf-sheet')!
  const start = pointOnSheet(sheet, pdf.pages, press, turns)
  view.change({ selected: id, selection: undefined })
  // Every move of one drag passes the same step name, and a new press gets another.
  const step = `move ${press.timeStamp}`
  followPointer(press, event => {
    const { x, y } = pointOnSheet(sheet, pdf.pages, event, turns)
    // Always reckoned from the box at the press, not from the last move, so distances do not add
    // up. Pressed at x 100 and moved to 130 and then 125, the box stands 30 and then 25 to the
    // right of where it began.
    marking.changeDrawing(id, { box: movedBox(box, x - start.x, y - start.y) }, step)
  })
}

/** Lies over the page while a tool that draws is in hand. */
function DrawingGround({ desk, index, turns }: Omit<PageDrawingsProps, 'scale'>) {
  // Tools come in two sorts here: a pen tool collects points from press to release, the others act
  // on a click. Both end in `finish`, which puts the sketch on the page.
  const tool = useStore(desk.view, state => state.tool)
  const { width, height } = desk.pdf.pages[index]!
  const [sketch, setSketch] = useState<Sketch>()
  /** The points of a drag that is under way. */
  const points = useRef<number[]>(undefined)
  // Undefined for tools that work by clicking; the handlers below tell the two sorts apart by it.
  const pen = PEN_TOOLS.includes(tool as PenTool) ? (tool as PenTool) : undefined
  const pointOf = (event: Pick<MouseEvent, 'clientX' | 'clientY'>, ground: HTMLElement): PagePoint =>
    pointOnSheet(ground.closest<HTMLElement>('.pdf-sheet')!, desk.pdf.pages, event, turns)
  // The points go first, so that moves after the release no longer count as a drag. The sketch is
  // cleared even when adding it fails. With nothing drawn, nothing is added.
  const finish = (drawn: Sketch | undefined): void => {
    points.current = undefined
    // The drawing stands there already; only then the sketch may go.
    if (drawn) void addSketch(desk, index, drawn, turns).finally(() => setSketch(undefined))
  }
  return (
    <div
      className="pdf-ground"
      data-tool={tool}
      onPointerDown={event => {
        if (event.button !== 0 || !pen) return
        const { x, y } = pointOf(event, event.currentTarget)
        // With the pointer captured, moves and the release arrive here even when the hand leaves
        // the page; without it, a drag that ends outside would never be finished.
        event.currentTarget.setPointerCapture(event.pointerId)
        // Held in a ref, as points are added many times between renderings. That it is set at all
        // is what marks a drag as under way.
        points.current = [x, y]
      }}
      onPointerMove={event => {
        const ground = event.currentTarget
        if (pen && points.current) {
          // Between two frames the hand has gone on.
          for (const move of event.nativeEvent.getCoalescedEvents()) {
            const { x, y } = pointOf(move, ground)
            points.current.push(x, y)
          }
          // The sketch is made anew from the whole list. Ink uses every point, while the other
          // shapes use only the first and the last.
          setSketch(sketchOf(desk, pen, points.current))
        } else if (tool === 'place') setSketch(clickedSketch(desk, pointOf(event, ground)))
      }}
      onPointerUp={() => pen && points.current && finish(sketchOf(desk, pen, points.current))}
      // Not when it is pressed: the browser still gives the focus to the page then, and a new text would lose it.
      onClick={event => {
        // The browser sends a click after a drag, too, and the release has dealt with that
        // already.
        if (pen) return
        const point = pointOf(event, event.currentTarget)
        // An entry already under the pointer is changed before anything new is put there;
        // otherwise a second tick would land on the first. Only when there was none does the click
        // leave a new drawing.
        void changeFill(desk, point, turns).then(isChanged => (isChanged ? setSketch(undefined) : finish(clickedSketch(desk, point))))
      }}
      onPointerLeave={() => points.current || setSketch(undefined)}
    >
      {sketch && (
        <svg viewBox={`0 0 ${width} ${height}`} preserveAspectRatio="none" aria-hidden>
          <g transform={onSheet(desk.pdf.pages[index]!, turns)}>
            <DrawnLook look={sketch} box={sketch.box} />
          </g>
        </svg>
      )}
    </div>
  )
}
