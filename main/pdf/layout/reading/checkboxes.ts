// Boxes and buttons of forms that can be ticked become characters, each beside the words it belongs to.

import {
  FPDF_ANNOT_WIDGET,
  FPDF_FORMFIELD_CHECKBOX,
  FPDF_FORMFIELD_RADIOBUTTON,
  readUtf16,
  withAlloc,
  withText,
  type Pdfium,
} from '../../pdfium'
import { rectCenterX, rectCenterY, rectHeight, rectWidth, scriptOf, type Rect } from '../measures'
import type { ExtractedChar } from '../records'
import { isTextChar } from './quality'

const WIDGET_BOX_MIN_PT = 4
const WIDGET_BOX_MAX_PT = 24
/**
 * A mark whose nearest text is this far off or farther keeps its horizontal place, but still takes
 * the height and size of that text.
 */
const WIDGET_SNAP_MAX_GAP_PT = 24
/** Between the box and the word it moves to. */
const WIDGET_TEXT_GAP_PT = 2
const MIN_FONT_SIZE = 6
const MAX_FONT_SIZE = 14

/**
 * The keys also act as a filter: a field type without an entry here gives no mark.
 */
const MARKS = {
  [FPDF_FORMFIELD_CHECKBOX]: { checked: '☒', unchecked: '☐' },
  [FPDF_FORMFIELD_RADIOBUTTON]: { checked: '◉', unchecked: '○' },
} as const

/** In the page's own coordinates. */
export function readWidgetCheckboxChars(pdfium: Pdfium, doc: number, page: number): ExtractedChar[] {
  const count = pdfium.FPDFPage_GetAnnotCount(page)
  // Pages without annotations return before a form environment is set up.
  if (count <= 0) return []
  const formInfo = pdfium.PDFiumExt_OpenFormFillInfo()
  const form = formInfo === 0 ? 0 : pdfium.PDFiumExt_InitFormFillEnvironment(doc, formInfo)
  try {
    return form === 0 ? [] : Array.from({ length: count }, (_, index) => readWidget(pdfium, form, page, index)).flatMap(char => char ?? [])
  } finally {
    // The environment was built on the form info, so it has to go first; each is released only if
    // it was obtained.
    if (form !== 0) pdfium.PDFiumExt_ExitFormFillEnvironment(form)
    if (formInfo !== 0) pdfium.PDFiumExt_CloseFormFillInfo(formInfo)
  }
}

function readWidget(pdfium: Pdfium, form: number, page: number, index: number): ExtractedChar | undefined {
  const annotation = pdfium.FPDFPage_GetAnnot(page, index)
  if (annotation === 0) return undefined
  try {
    if (pdfium.FPDFAnnot_GetSubtype(annotation) !== FPDF_ANNOT_WIDGET) return undefined
    const marks = MARKS[pdfium.FPDFAnnot_GetFormFieldType(form, annotation) as keyof typeof MARKS]
    const box = marks && annotationBox(pdfium, annotation)
    // A missing box gives 0, which fails the size check just as a box that is too small does.
    const side = box ? Math.max(rectWidth(box), rectHeight(box)) : 0
    if (!box || side < WIDGET_BOX_MIN_PT || side > WIDGET_BOX_MAX_PT) return undefined
    const state = annotationText(pdfium, annotation, 'AS')
    // Either sign is enough: PDFium's own answer, or an appearance state other than empty or
    // "Off".
    const isChecked = pdfium.FPDFAnnot_IsChecked(form, annotation) === 1 || (state !== '' && state !== 'Off')
    // The longer side is clamped to the font size range: 12 stays 12, 20 becomes 14, and 4 becomes
    // 6.
    return markChar(isChecked ? marks.checked : marks.unchecked, box, Math.min(MAX_FONT_SIZE, Math.max(MIN_FONT_SIZE, side)))
  } finally {
    pdfium.FPDFPage_CloseAnnot(annotation)
  }
}

function annotationBox(pdfium: Pdfium, annotation: number): Rect | undefined {
  return withAlloc(pdfium, 16, buffer => {
    if (!pdfium.FPDFAnnot_GetRect(annotation, buffer)) return undefined
    // The buffer is a byte address, so shifting by 2 gives the index of its first 4-byte float.
    const [left, top, right, bottom] = pdfium.memory.HEAPF32.subarray(buffer >> 2, (buffer >> 2) + 4)
    return {
      x0: Math.min(left!, right!),
      y0: Math.min(top!, bottom!),
      x1: Math.max(left!, right!),
      y1: Math.max(top!, bottom!),
    }
  })
}

function annotationText(pdfium: Pdfium, annotation: number, key: string): string {
  return withText(pdfium, key, name => readUtf16(pdfium, (buffer, size) => pdfium.FPDFAnnot_GetStringValue(annotation, name, buffer, size)))
}

/**
 * Size, family and origin are provisional until placeCheckbox finds a neighbour. Being marked as
 * generated keeps the character when control codes or turned text are filtered out.
 */
function markChar(text: string, box: Rect, fontSize: number): ExtractedChar {
  const code = text.codePointAt(0)!
  return {
    code,
    text,
    box,
    looseBox: { ...box },
    originX: box.x0,
    originY: box.y0,
    angle: 0,
    hscale: 1,
    fontSize,
    fontWeight: 400,
    fontFamily: 'Segoe UI Symbol',
    italic: false,
    color: '000000',
    isGenerated: true,
    isHyphen: false,
    script: scriptOf(code),
  }
}

/** Puts the mark into the line that it stands in, at the height and size of its text. Changes the list. */
export function placeCheckbox(chars: ExtractedChar[], mark: ExtractedChar): void {
  const y = rectCenterY(mark.box)
  // Only text whose box spans the mark's vertical centre counts as its line, so both must already
  // be in the same coordinates.
  const mates = chars.filter(char => isTextChar(char) && char.box.y0 <= y && y <= char.box.y1)
  const [first, ...others] = mates
  if (!first) {
    chars.push(mark)
    return
  }
  const x = rectCenterX(mark.box)
  const gapTo = ({ box }: ExtractedChar) => Math.max(0, box.x0 - mark.box.x1, mark.box.x0 - box.x1)
  // The gap is 0 for text that overlaps the mark horizontally, so the small share of the centre
  // distance breaks such ties.
  const distance = (char: ExtractedChar) => gapTo(char) + 0.001 * Math.abs(rectCenterX(char.box) - x)
  const mate = others.reduce((best, char) => (distance(char) < distance(best) ? char : best), first)
  const side = mate.fontSize
  // With text of size 10 starting at 100 on the right, the mark runs from 88 to 98; after text
  // ending at 50 it starts at 52.
  const beside = rectCenterX(mate.box) >= x ? mate.box.x0 - side - WIDGET_TEXT_GAP_PT : mate.box.x1 + WIDGET_TEXT_GAP_PT
  const x0 = gapTo(mate) < WIDGET_SNAP_MAX_GAP_PT ? beside : mark.box.x0
  const { originY, fontSize, fontFamily } = mate
  const box = { x0, y0: originY, x1: x0 + side, y1: originY + side }
  Object.assign(mark, { originX: x0, originY, fontSize, fontFamily, box, looseBox: { ...box } })
  // List order follows the final position, so the mark reads before or after its neighbour as it
  // stands on the page.
  chars.splice(chars.indexOf(mate) + (x0 <= mate.box.x0 ? 0 : 1), 0, mark)
}
