// What a document calls its pages, such as "iv" or "A-3": mostly the numbers that are printed on them, so each page keeps its own wherever
// it goes. The file has them for runs of pages.

import { PDFDict, PDFName, PDFNumber, type PDFDocument, type PDFObject } from '@pdfme/pdf-lib'
import { treeLeaves } from './tree-leaves'

export interface PageLabel {
  /** How the number is written; a label without it has none. */
  style?: PDFObject
  prefix?: PDFObject
  number: number
}

const [LABELS, STYLE, PREFIX, FIRST] = ['PageLabels', 'S', 'P', 'St'].map(name => PDFName.of(name)) as [PDFName, PDFName, PDFName, PDFName]
const DECIMAL = PDFName.of('D')
/** The label of an empty page. */
export const NO_LABEL: PageLabel = { number: 1 }

/** Nothing for a document that only counts its pages, as readers do by themselves. */
export function pageLabels(doc: PDFDocument): PageLabel[] | undefined {
  const { catalog, context } = doc
  const runs = new Map(
    treeLeaves(catalog.lookup(LABELS), 'Nums').flatMap(([start, run]) => {
      const [from, looks] = [context.lookup(start), context.lookup(run)]
      return from instanceof PDFNumber && looks instanceof PDFDict ? [[from.asNumber(), looks] as const] : []
    }),
  )
  if (runs.size === 0) return undefined
  let next = countedLabels(1)[0]!
  const labels = doc.getPages().map((_, place) => {
    const run = runs.get(place)
    if (run) next = firstOf(run)
    const label = next
    next = { ...next, number: next.number + 1 }
    return label
  })
  return labels.every((label, place) => label.style === DECIMAL && !label.prefix && label.number === place + 1) ? undefined : labels
}

/** As readers count pages. */
export function countedLabels(count: number): PageLabel[] {
  return Array.from({ length: count }, (_, place) => ({ style: DECIMAL, number: place + 1 }))
}

export function setPageLabels({ catalog, context }: PDFDocument, labels: readonly PageLabel[]): void {
  const runs = labels.flatMap((label, place) => {
    const before = labels[place - 1]
    if (before && isNext(before, label)) return []
    const run = context.obj({})
    if (label.style) run.set(STYLE, label.style)
    if (label.prefix) run.set(PREFIX, label.prefix)
    if (label.style && label.number !== 1) run.set(FIRST, PDFNumber.of(label.number))
    return [PDFNumber.of(place), run]
  })
  catalog.set(LABELS, context.obj({ Nums: runs }))
}

function firstOf(run: PDFDict): PageLabel {
  const [style, prefix, first] = [run.lookup(STYLE), run.lookup(PREFIX), run.lookup(FIRST)]
  return { ...(style && { style }), ...(prefix && { prefix }), number: first instanceof PDFNumber ? first.asNumber() : 1 }
}

function isNext(before: PageLabel, label: PageLabel): boolean {
  const isAlike = before.style === label.style && String(before.prefix) === String(label.prefix)
  return isAlike && (!label.style || label.number === before.number + 1)
}
