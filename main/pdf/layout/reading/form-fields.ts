// What was ticked and written in the fields of a form becomes characters, beside the words that it belongs to.

import {
  FPDF_ANNOT_WIDGET,
  FPDF_FORMFIELD_CHECKBOX,
  FPDF_FORMFIELD_COMBOBOX,
  FPDF_FORMFIELD_RADIOBUTTON,
  FPDF_FORMFIELD_TEXTFIELD,
  readEntry,
  readUtf16,
  topObjects,
  withAlloc,
  type Pdfium,
} from '../../pdfium'
import { rectCenterX, rectCenterY, rectHeight, rectWidth, scriptOf, type Rect } from '../measures'
import type { ExtractedChar } from '../records'
import { textObjects } from './page-objects'
import { isTextChar } from './quality'

/** Hidden everywhere, or on screens. */
const UNSEEN = 2 | 32
const WIDGET_BOX_MIN_PT = 4
const WIDGET_BOX_MAX_PT = 24
const WIDGET_SNAP_MAX_GAP_PT = 24
/** Between the box and the word it moves to. */
const WIDGET_TEXT_GAP_PT = 2
const MIN_FONT_SIZE = 6
const MAX_FONT_SIZE = 14

const WRITTEN_FIELDS = [FPDF_FORMFIELD_TEXTFIELD, FPDF_FORMFIELD_COMBOBOX]
const FIELD_MARGIN_PT = 2
const MAX_ROW_PT = 14
const MAX_VALUE_SIZE = 11
/** A share of the row's height. */
const VALUE_SHARE = 0.75
const LETTER_EMS = 0.5
const DESCENT_EMS = 0.2

const MARKS = {
  [FPDF_FORMFIELD_CHECKBOX]: { checked: '☒', unchecked: '☐' },
  [FPDF_FORMFIELD_RADIOBUTTON]: { checked: '◉', unchecked: '○' },
} as const

export interface PageFields {
  count: number
  /** The marks of boxes and buttons to tick. */
  marks: ExtractedChar[]
  /** What was written into other fields. */
  texts: ExtractedChar[][]
}

/** In the page's own coordinates. */
export function readFields(pdfium: Pdfium, doc: number, page: number): PageFields {
  const fields: PageFields = { count: 0, marks: [], texts: [] }
  eachWidget(pdfium, doc, page, (form, annotation) => readWidget(pdfium, form, annotation, fields))
  return fields
}

/** Takes out what was written into fields; their boxes become a part of the page. Changes the document in PDFium's memory. */
export function emptyFields(pdfium: Pdfium, doc: number, page: number): void {
  eachWidget(pdfium, doc, page, (form, annotation) => {
    if (!WRITTEN_FIELDS.includes(pdfium.FPDFAnnot_GetFormFieldType(form, annotation))) return
    const before = new Set(topObjects(pdfium, page))
    pdfium.EPDFAnnot_Flatten(page, annotation)
    const added = topObjects(pdfium, page).filter(object => !before.has(object))
    for (const text of textObjects(pdfium, added)) pdfium.FPDFPageObj_SetIsActive(text, 0)
  })
}

/** `use` may take fields from the page. */
function eachWidget(pdfium: Pdfium, doc: number, page: number, use: (form: number, annotation: number) => void): void {
  const count = pdfium.FPDFPage_GetAnnotCount(page)
  if (count <= 0) return
  const formInfo = pdfium.PDFiumExt_OpenFormFillInfo()
  const form = formInfo === 0 ? 0 : pdfium.PDFiumExt_InitFormFillEnvironment(doc, formInfo)
  const annotations = Array.from({ length: form === 0 ? 0 : count }, (_, index) => pdfium.FPDFPage_GetAnnot(page, index))
  try {
    for (const annotation of annotations) {
      if (annotation !== 0 && pdfium.FPDFAnnot_GetSubtype(annotation) === FPDF_ANNOT_WIDGET && isSeen(pdfium, annotation))
        use(form, annotation)
    }
  } finally {
    for (const annotation of annotations) if (annotation !== 0) pdfium.FPDFPage_CloseAnnot(annotation)
    if (form !== 0) pdfium.PDFiumExt_ExitFormFillEnvironment(form)
    if (formInfo !== 0) pdfium.PDFiumExt_CloseFormFillInfo(formInfo)
  }
}

function isSeen(pdfium: Pdfium, annotation: number): boolean {
  return (pdfium.FPDFAnnot_GetFlags(annotation) & UNSEEN) === 0
}

function readWidget(pdfium: Pdfium, form: number, annotation: number, fields: PageFields): void {
  fields.count++
  const type = pdfium.FPDFAnnot_GetFormFieldType(form, annotation)
  const box = annotationBox(pdfium, annotation)
  if (!box) return
  if (WRITTEN_FIELDS.includes(type)) {
    const value = readUtf16(pdfium, (buffer, size) => pdfium.FPDFAnnot_GetFormFieldValue(form, annotation, buffer, size))
    if (value.trim() !== '') fields.texts.push(valueChars(value, box))
  }
  const marks = MARKS[type as keyof typeof MARKS]
  const side = Math.max(rectWidth(box), rectHeight(box))
  if (!marks || side < WIDGET_BOX_MIN_PT || side > WIDGET_BOX_MAX_PT) return
  const state = readEntry(pdfium, annotation, 'AS')
  const isChecked = pdfium.FPDFAnnot_IsChecked(form, annotation) === 1 || (state !== '' && state !== 'Off')
  fields.marks.push(
    signChar(isChecked ? marks.checked : marks.unchecked, box, Math.min(MAX_FONT_SIZE, Math.max(MIN_FONT_SIZE, side)), 'Segoe UI Symbol'),
  )
}

/** Letters are spread evenly: where a field has them is known only to those who draw it. */
function valueChars(value: string, box: Rect): ExtractedChar[] {
  const written = value.trim().split(/\r\n?|\n/)
  const hasRoom = rectHeight(box) >= (written.length + 1) * MAX_ROW_PT
  const most = Math.max(1, Math.floor((rectWidth(box) - 2 * FIELD_MARGIN_PT) / (LETTER_EMS * VALUE_SHARE * MAX_ROW_PT)))
  const rows = hasRoom ? written.flatMap(row => wrapped(row, most)) : written
  const height = Math.min(rectHeight(box) / rows.length, MAX_ROW_PT)
  const fontSize = Math.min(MAX_VALUE_SIZE, Math.max(MIN_FONT_SIZE, VALUE_SHARE * height))
  return rows.flatMap((row, line) => {
    const letters = Array.from(row)
    const width = Math.min(LETTER_EMS * fontSize, (rectWidth(box) - 2 * FIELD_MARGIN_PT) / letters.length)
    const y0 = box.y1 - (line + 1) * height + (height - fontSize) / 2
    return letters.map((letter, at) => {
      const x0 = box.x0 + FIELD_MARGIN_PT + at * width
      const char = signChar(letter, { x0, y0, x1: x0 + width, y1: y0 + fontSize }, fontSize, '')
      return { ...char, originY: y0 + DESCENT_EMS * fontSize }
    })
  })
}

/** Into lines of so many letters, between words. */
function wrapped(text: string, most: number): string[] {
  const lines = ['']
  for (const word of text.split(' ')) {
    const last = lines.at(-1)!
    if (last !== '' && last.length + word.length >= most) lines.push(word)
    else lines[lines.length - 1] = last === '' ? word : `${last} ${word}`
  }
  return lines
}

function annotationBox(pdfium: Pdfium, annotation: number): Rect | undefined {
  return withAlloc(pdfium, 16, buffer => {
    if (!pdfium.FPDFAnnot_GetRect(annotation, buffer)) return undefined
    const [left, top, right, bottom] = pdfium.memory.HEAPF32.subarray(buffer >> 2, (buffer >> 2) + 4)
    return {
      x0: Math.min(left!, right!),
      y0: Math.min(top!, bottom!),
      x1: Math.max(left!, right!),
      y1: Math.max(top!, bottom!),
    }
  })
}

function signChar(text: string, box: Rect, fontSize: number, fontFamily: string): ExtractedChar {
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
    fontFamily,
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
  const mates = chars.filter(char => isTextChar(char) && char.box.y0 <= y && y <= char.box.y1)
  const [first, ...others] = mates
  if (!first) {
    chars.push(mark)
    return
  }
  const x = rectCenterX(mark.box)
  const gapTo = ({ box }: ExtractedChar) => Math.max(0, box.x0 - mark.box.x1, mark.box.x0 - box.x1)
  const distance = (char: ExtractedChar) => gapTo(char) + 0.001 * Math.abs(rectCenterX(char.box) - x)
  const mate = others.reduce((best, char) => (distance(char) < distance(best) ? char : best), first)
  const side = mate.fontSize
  const beside = rectCenterX(mate.box) >= x ? mate.box.x0 - side - WIDGET_TEXT_GAP_PT : mate.box.x1 + WIDGET_TEXT_GAP_PT
  const x0 = gapTo(mate) < WIDGET_SNAP_MAX_GAP_PT ? beside : mark.box.x0
  const { originY, fontSize, fontFamily } = mate
  const box = { x0, y0: originY, x1: x0 + side, y1: originY + side }
  Object.assign(mark, { originX: x0, originY, fontSize, fontFamily, box, looseBox: { ...box } })
  chars.splice(chars.indexOf(mate) + (x0 <= mate.box.x0 ? 0 : 1), 0, mark)
}

/** Puts what was written behind the words to its left, which say what it is. Changes the list. */
export function placeValue(chars: ExtractedChar[], value: readonly ExtractedChar[]): void {
  const [first] = value
  const y = rectCenterY(first!.box)
  const before = chars.findLastIndex(char => isTextChar(char) && char.box.y0 <= y && y <= char.box.y1 && char.box.x1 <= first!.box.x0 + 1)
  const line = chars[before]
  // One baseline, or it would be a line of its own.
  const drop = line ? line.originY - first!.originY : 0
  const isOfLine = line !== undefined && Math.abs(drop) < first!.fontSize / 2
  const placed = isOfLine ? value.map(char => ({ ...char, originY: char.originY + drop })) : value
  chars.splice(isOfLine ? before + 1 : chars.length, 0, ...placed)
}
