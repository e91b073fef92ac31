// What all annotations that are added have in common.

import {
  PDFArray,
  PDFHexString,
  PDFName,
  PDFNumber,
  PDFString,
  type PDFDict,
  type PDFDocument,
  type PDFObject,
  type PDFPage,
  type PDFRef,
} from '@pdfme/pdf-lib'
import type { PdfRect } from '../channels'

/** The name of the form's field in which a signature stands. */
const FORM_FIELD_KEY = PDFName.of('DovetrailFormField')

interface Annotation {
  Subtype: string
  Rect: readonly number[]
  [entry: string]: unknown
}

/** Whose mark it is, and of when. */
export interface Origin {
  author?: string | undefined
  writtenMs: number
}

export function appendAnnotation(
  doc: PDFDocument,
  page: PDFPage,
  entries: Annotation,
  { author = '', writtenMs }: Origin,
  formFieldName?: string,
): PDFRef {
  const date = pdfDate(writtenMs)
  const annotation = doc.context.obj({
    Type: 'Annot',
    F: 4,
    P: page.ref,
    CreationDate: date,
    M: date,
    ...entries,
  } as never) as unknown as PDFDict
  if (author.trim()) annotation.set(PDFName.of('T'), pdfText(author.trim()))
  if (formFieldName) annotation.set(FORM_FIELD_KEY, pdfText(formFieldName))
  const ref = doc.context.register(annotation)
  const known = page.node.lookupMaybe(PDFName.of('Annots'), PDFArray)
  if (known) known.push(ref)
  else page.node.set(PDFName.of('Annots'), doc.context.obj([ref]))
  return ref
}

/** In local time with its distance from UTC: D:20260131154500+01'00' */
export function pdfDate(timeMs: number): PDFString {
  const date = new Date(timeMs)
  const two = (value: number): string => String(Math.floor(Math.abs(value))).padStart(2, '0')
  const parts = [date.getMonth() + 1, date.getDate(), date.getHours(), date.getMinutes(), date.getSeconds()]
  const east = -date.getTimezoneOffset()
  const distance = `${east < 0 ? '-' : '+'}${two(east / 60)}'${two(east % 60)}'`
  return PDFString.of(`D:${date.getFullYear()}${parts.map(two).join('')}${distance}`)
}

/** The drawing that an annotation brings, so that every reader shows it alike. */
export function drawingOf(
  doc: PDFDocument,
  content: readonly string[],
  box: readonly number[],
  resources?: Record<string, unknown>,
): PDFRef {
  const entries = { Type: 'XObject', Subtype: 'Form', BBox: box, ...(resources && { Resources: resources }) }
  return doc.context.register(doc.context.stream(content.join('\n'), entries as never))
}

/** As it is written into drawings. */
export function drawnNumber(value: number): number {
  return Math.round(value * 100) / 100
}

export function drawnNumbers(...values: number[]): string {
  return values.map(drawnNumber).join(' ')
}

/** In hexadecimal digits, as UTF-16, so that it holds every letter. */
export function pdfText(text: string): PDFHexString {
  return PDFHexString.fromText(text)
}

/** Empty for anything but a text. */
export function readText(value: PDFObject | undefined): string {
  return value instanceof PDFHexString || value instanceof PDFString ? value.decodeText() : ''
}

/** Empty when it is no list of numbers. */
export function readNumbers(value: PDFObject | undefined): number[] {
  const numbers = value instanceof PDFArray ? value.asArray() : []
  return numbers.every(number => number instanceof PDFNumber) ? numbers.map(number => number.asNumber()) : []
}

/** The box around points that follow each other as x, y, x, y. */
export function boundsOf(points: readonly number[]): PdfRect {
  const box: PdfRect = [Infinity, Infinity, -Infinity, -Infinity]
  for (let at = 0; at + 1 < points.length; at += 2) {
    const [x, y] = [points[at]!, points[at + 1]!]
    box[0] = Math.min(box[0], x)
    box[1] = Math.min(box[1], y)
    box[2] = Math.max(box[2], x)
    box[3] = Math.max(box[3], y)
  }
  return box
}

/** How the page is turned when it is shown: 0, 90, 180 or 270. */
export function angleOf(page: PDFPage): number {
  return ((page.getRotation().angle % 360) + 360) % 360
}
