// Texts that were edited still fit: shapes that follow their text get its height, and texts that shrink get their size anew.

import type { TextMetrics } from '../../fonts/text-metrics'
import { EMU_PER_PX } from '../../office-graphics/geometry'
import { runTxn, setTextScale, type OpRecord } from '../../pptx/edit'
import type { OpenedDeck, ShapeElement, Slide } from '../../pptx/model'
import { matchesElementRef, slideDurableId } from '../../pptx/writer'
import { layoutShapeText } from '../render'

const FITTING = ['setText', 'setFont', 'setParagraphFormat', 'setTextBodyProps']
/** Less is nothing that anybody sees, and no reason to change a file. */
const SMALLEST_CHANGE_PX = 1
const SMALLEST_SCALE_CHANGE = 0.005

export function fitTexts(opened: OpenedDeck, records: readonly OpRecord[], metrics: TextMetrics): void {
  for (const { op, slideId } of records) {
    const slide = opened.deck.slides.find(candidate => slideDurableId(candidate) === slideId)
    if (!slide || op.group != null || !FITTING.includes(op.op)) continue
    const element = slide.elements.find(candidate => matchesElementRef(candidate, String(op.target?.el)))
    if (element?.type === 'text' || element?.type === 'shape') fitText(opened, slide, element, metrics)
  }
}

function fitText(opened: OpenedDeck, slide: Slide, element: ShapeElement, metrics: TextMetrics): void {
  const { text, transform } = element
  const [w, h] = [transform.offset.cx / EMU_PER_PX, transform.offset.cy / EMU_PER_PX]
  const layout = layoutShapeText(element, { w, h }, { vp: { scale: 1 }, metrics }, true)
  if (!text || !layout) return
  if (text.autofit === 'resize') {
    const needed = layout.contentHeight + layout.insets.t + layout.insets.b
    if (Math.abs(needed - h) < SMALLEST_CHANGE_PX) return
    const box = { ...transform.offset, cy: Math.max(Math.round(needed * EMU_PER_PX), 1) }
    const target = { slide: slideDurableId(slide), el: element.id }
    runTxn(opened, { ops: [{ op: 'setTransform', target, box, rotDeg: transform.rot / 60_000 }], now: new Date() })
  } else if (text.autofit === 'shrink') {
    const { fontScale, lnSpcReduction = 0 } = layout
    const changes = [fontScale - (text.fontScale ?? 1), lnSpcReduction - (text.lnSpcReduction ?? 0)]
    if (changes.some(change => Math.abs(change) >= SMALLEST_SCALE_CHANGE)) {
      setTextScale(opened, slide, element, fontScale, lnSpcReduction)
    }
  }
}
