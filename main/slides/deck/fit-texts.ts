// Texts that were edited still fit: shapes and tables that follow their text get its size, and texts that shrink get their size anew.

import type { TextMetrics } from '../../fonts/text-metrics'
import { EMU_PER_PX } from '../../office-graphics/geometry'
import { hasTag } from '../../office-graphics/markup'
import { diagramText, runTxn, setTableFrameHeight, setTextScale, type EditOp, type OpRecord } from '../../pptx/edit'
import type {
  ElementTransform,
  Offset,
  OpenedDeck,
  PassthroughElement,
  ShapeElement,
  Slide,
  TableElement,
  TextAlign,
  TextBody,
} from '../../pptx/model'
import { matchesElementRef, slideDurableId } from '../../pptx/writer'
import { layoutShapeText, tableHeight } from '../render'
import type { TextLayout } from '../render/text/channels'

const FITTING = ['setText', 'setFont', 'setParagraphFormat', 'setTextBodyProps']
const OF_TABLES = /^(?:setTable|table|setFont$|setParagraphFormat$)/
/** Less is nothing that anybody sees, and no reason to change a file. */
const SMALLEST_CHANGE_PX = 1
const SMALLEST_SCALE_CHANGE = 0.005

export function fitTexts(opened: OpenedDeck, records: readonly OpRecord[], metrics: TextMetrics): void {
  for (const { op, slideId } of records) {
    const slide = opened.deck.slides.find(candidate => slideDurableId(candidate) === slideId)
    if (slide && op.group != null) fitDiagram(opened, slide, op, metrics)
    if (!slide || op.group != null) continue
    const isOnLayout = op.op === 'setSlideLayout'
    for (const element of slide.elements.filter(candidate => isOnLayout || matchesElementRef(candidate, String(op.target?.el)))) {
      if (element.type === 'table') {
        if (OF_TABLES.test(op.op)) fitTable(opened, slide, element, metrics)
      } else if ((element.type === 'text' || element.type === 'shape') && (isOnLayout || FITTING.includes(op.op))) {
        fitText(opened, { slide, el: element }, metrics, isOnLayout ? fittedAnew(element) : element.text)
      }
    }
  }
}

/** A diagram shows its texts in the sizes that its maker has worked out for them, which new words may be too long for. */
function fitDiagram(opened: OpenedDeck, slide: Slide, { op, group, target }: EditOp, metrics: TextMetrics): void {
  const diagram = slide.elements.find(element => matchesElementRef(element, String(group)))
  if (diagram?.type !== 'passthrough' || !FITTING.includes(op)) return
  const el = diagramText(diagram, target?.el)
  if (el)
    fitText(opened, { slide, el, diagram }, metrics, { ...el.text!, fontScale: undefined, lnSpcReduction: undefined, autofit: 'shrink' })
}

function fitTable(opened: OpenedDeck, slide: Slide, el: TableElement, metrics: TextMetrics): void {
  const height = tableHeight(el, metrics)
  const { cy } = el.transform.offset
  if (Math.abs(height - cy) >= SMALLEST_CHANGE_PX * EMU_PER_PX) setTableFrameHeight(opened, { slide, el }, Math.round(height))
}

/** Elsewhere the text has had more room, or less. One of which nobody says whether it shrinks does so in a place of its layout. */
function fittedAnew({ text, placeholder, anchor }: ShapeElement): TextBody | undefined {
  const isOpen = placeholder !== undefined && text?.autofit === 'none' && !hasTag(anchor.originalXml, 'a:noAutofit')
  if (!text || (text.autofit !== 'shrink' && !isOpen)) return text
  const { fontScale: _scale, lnSpcReduction: _reduction, ...unfitted } = text
  return { ...unfitted, autofit: 'shrink' }
}

interface TextPlace {
  slide: Slide
  el: ShapeElement
  diagram?: PassthroughElement
}

function fitText(opened: OpenedDeck, place: TextPlace, metrics: TextMetrics, text: TextBody | undefined): void {
  const { slide, el: element } = place
  const { text: stored, transform } = element
  const [w, h] = [transform.offset.cx / EMU_PER_PX, transform.offset.cy / EMU_PER_PX]
  const layout = layoutShapeText({ ...element, text }, { w, h }, { vp: { scale: 1 }, metrics }, true)
  if (!text || !stored || !layout) return
  if (text.autofit === 'resize') {
    const needed = { w: text.wrap || text.vert ? w : lineWidth(layout), h: layout.contentHeight + layout.insets.t + layout.insets.b }
    if (Math.abs(needed.w - w) < SMALLEST_CHANGE_PX && Math.abs(needed.h - h) < SMALLEST_CHANGE_PX) return
    const box = grownBox(transform, needed, text.paragraphs[0]?.align)
    const target = { slide: slideDurableId(slide), el: element.id }
    runTxn(opened, { ops: [{ op: 'setTransform', target, box, rotDeg: transform.rot / 60_000 }], now: new Date() })
  } else if (text.autofit === 'shrink') {
    const { fontScale, lnSpcReduction = 0 } = layout
    const changes = [fontScale - (stored.fontScale ?? 1), lnSpcReduction - (stored.lnSpcReduction ?? 0)]
    if (changes.some(change => Math.abs(change) >= SMALLEST_SCALE_CHANGE)) {
      setTextScale(opened, place, fontScale, lnSpcReduction)
    }
  }
}

/** A text that never breaks needs the width of its longest line. */
function lineWidth({ lines, insets, contentHeight }: TextLayout): number {
  const runs = lines.flatMap(line => line.runs)
  const left = Math.min(...runs.map(({ x }) => x))
  const right = Math.max(...runs.map(({ x, widthPx }) => x + widthPx))
  // An empty one must still be found.
  return (runs.length > 0 ? Math.max(right - left, contentHeight) : contentHeight) + insets.l + insets.r
}

/** The upper edge stays where it is, and the side at which the lines begin, however the box is turned. */
function grownBox({ offset, rot }: ElementTransform, { w, h }: { w: number; h: number }, align: TextAlign = 'left'): Offset {
  const [cx, cy] = [w, h].map(length => Math.max(Math.round(length * EMU_PER_PX), 1)) as [number, number]
  const share = align === 'center' ? 0 : align === 'right' ? -0.5 : 0.5
  const [right, down] = [share * (cx - offset.cx), 0.5 * (cy - offset.cy)]
  const angle = (rot / 60_000 / 180) * Math.PI
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)]
  const middle = { x: offset.x + offset.cx / 2 + right * cos - down * sin, y: offset.y + offset.cy / 2 + right * sin + down * cos }
  return { x: Math.round(middle.x - cx / 2), y: Math.round(middle.y - cy / 2), cx, cy }
}
