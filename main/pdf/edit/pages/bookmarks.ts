// The outline of a document: a chain of entries on each level.

import { PDFArray, PDFDict, PDFName, PDFNull, PDFNumber, PDFRef, type PDFDocument, type PDFObject } from '@pdfme/pdf-lib'
import { pdfText, readText } from '../annotations'
import { treeLeaves } from './tree-leaves'

export interface Bookmark {
  title: string
  /** Nothing for one that leads to the web, or nowhere. */
  page?: PDFRef
  /** Which part of the page is shown, and how large. */
  view: readonly PDFObject[]
  children: readonly Bookmark[]
}

const OUTLINES = PDFName.of('Outlines')
const TITLE = PDFName.of('Title')
const FIRST = PDFName.of('First')
const LAST = PDFName.of('Last')
const NEXT = PDFName.of('Next')
const PREV = PDFName.of('Prev')
const PARENT = PDFName.of('Parent')
const COUNT = PDFName.of('Count')
const NAMES = PDFName.of('Names')
const DESTS = PDFName.of('Dests')
/** An outline may lead back to itself. */
const MOST_LEVELS = 30

/** The top left corner, as large as the reader has it. */
export const WHOLE_PAGE: readonly PDFObject[] = [PDFName.of('XYZ'), PDFNull, PDFNull, PDFNull]

export function readBookmarks(doc: PDFDocument): Bookmark[] {
  const placeOf = placesOf(doc)
  const seen = new Set<PDFRef>()
  const read = (parent: PDFDict, level: number): Bookmark[] =>
    level === MOST_LEVELS
      ? []
      : entriesOf(parent, seen).map(ref => {
          const entry = doc.context.lookup(ref, PDFDict)
          const [page, ...view] = placeOf(entry)?.asArray() ?? []
          const title = readText(entry.lookup(TITLE))
          return { title, ...(page instanceof PDFRef && { page }), view, children: read(entry, level + 1) }
        })
  const outline = doc.catalog.lookup(OUTLINES)
  return outline instanceof PDFDict ? read(outline, 0) : []
}

/** After the entries that lead to a page before `at`; at the end when it is not given. */
export function addBookmarks(doc: PDFDocument, bookmarks: readonly Bookmark[], at = doc.getPageCount()): void {
  if (bookmarks.length === 0) return
  const outline = outlineOf(doc)
  const entries = entriesOf(doc.context.lookup(outline, PDFDict))
  const placeOf = placesOf(doc)
  const places = new Map(doc.getPages().map(({ ref }, place) => [ref as PDFObject, place]))
  const next = entries.findIndex(ref => (places.get(placeOf(doc.context.lookup(ref, PDFDict))?.get(0) ?? PDFNull) ?? -1) >= at)
  chain(doc, outline, entries.toSpliced(next < 0 ? entries.length : next, 0, ...bookmarks.map(bookmark => write(doc, bookmark))))
}

/** Leaves out those that lead to these pages, unless others below them stay. */
export function dropBookmarks(doc: PDFDocument, pages: ReadonlySet<PDFObject>): void {
  const placeOf = placesOf(doc)
  exchangeEntries(doc, (ref, entry, below) => {
    const page = placeOf(entry)?.get(0)
    return below.length > 0 || !page || !pages.has(page) ? [ref] : []
  })
}

/** Where nothing is left of a title, those below it take its place. */
export function renameBookmarks(doc: PDFDocument, titleFor: (title: string, page: PDFObject) => string): void {
  const placeOf = placesOf(doc)
  exchangeEntries(doc, (ref, entry, below) => {
    const [title, page] = [readText(entry.lookup(TITLE)), placeOf(entry)?.get(0)]
    const wanted = page ? titleFor(title, page) : title
    if (wanted === title) return [ref]
    entry.set(TITLE, pdfText(wanted))
    return wanted === '' ? below : [ref]
  })
}

/** `left` answers what stands in the place of an entry. It is asked for those below first. */
function exchangeEntries(doc: PDFDocument, left: (ref: PDFRef, entry: PDFDict, below: readonly PDFRef[]) => readonly PDFRef[]): void {
  const seen = new Set<PDFRef>()
  const changed = new Set<PDFRef>()
  const exchange = (parent: PDFRef, level: number): readonly PDFRef[] => {
    const entries = level === MOST_LEVELS ? [] : entriesOf(doc.context.lookup(parent, PDFDict), seen)
    const kept = entries.flatMap(ref => {
      const below = exchange(ref, level + 1)
      return left(ref, doc.context.lookup(ref, PDFDict), below)
    })
    if (kept.length !== entries.length || kept.some((ref, at) => ref !== entries[at] || changed.has(ref))) {
      chain(doc, parent, kept)
      changed.add(parent)
    }
    return kept
  }
  if (doc.catalog.has(OUTLINES)) exchange(outlineOf(doc), 0)
}

/** What the outline has so far goes below one entry. */
export function gatherBookmarks(doc: PDFDocument, title: string): void {
  const outline = outlineOf(doc)
  const entries = entriesOf(doc.context.lookup(outline, PDFDict))
  const gathered = write(doc, { title, page: doc.getPage(0).ref, view: WHOLE_PAGE, children: [] })
  if (entries.length > 0) chain(doc, gathered, entries)
  chain(doc, outline, [gathered])
}

/** Where links and bookmarks lead in their own document. Many name a place, and the catalog tells where that is. */
export function placesOf(doc: PDFDocument): (entry: PDFDict) => PDFArray | undefined {
  let names: Map<string, PDFObject> | undefined
  return entry => {
    const action = entry.lookup(PDFName.of('A'))
    const isJump = action instanceof PDFDict && action.lookup(PDFName.of('S')) === PDFName.of('GoTo')
    const wanted = entry.lookup(PDFName.of('Dest')) ?? (isJump ? action.lookup(PDFName.of('D')) : undefined)
    if (wanted instanceof PDFArray || !wanted) return wanted
    names ??= readNames(doc)
    return placeIn(names.get(wanted instanceof PDFName ? wanted.decodeText() : readText(wanted)))
  }
}

/** Names of places on these pages: many programs make them of headings. */
export function dropNames({ catalog, context }: PDFDocument, pages: ReadonlySet<PDFObject>): void {
  const leadsThere = (place: PDFObject | undefined): boolean => pages.has(placeIn(context.lookup(place))?.get(0) ?? PDFNull)
  const old = catalog.lookup(DESTS)
  if (old instanceof PDFDict) for (const [name, place] of old.entries()) if (leadsThere(place)) old.delete(name)
  const names = catalog.lookup(NAMES)
  if (!(names instanceof PDFDict) || !names.has(DESTS)) return
  const all = treeLeaves(names.lookup(DESTS), 'Names')
  const left = all.filter(([, place]) => !leadsThere(place))
  // Each branch repeats its first and last name.
  if (left.length < all.length) names.set(DESTS, context.obj({ Names: left.flat() }))
}

function readNames({ catalog, context }: PDFDocument): Map<string, PDFObject> {
  const found = new Map<string, PDFObject>()
  const old = catalog.lookup(DESTS)
  if (old instanceof PDFDict) for (const [name, place] of old.entries()) found.set(name.decodeText(), context.lookup(place) ?? PDFNull)
  const names = catalog.lookup(NAMES)
  const named = names instanceof PDFDict ? treeLeaves(names.lookup(DESTS), 'Names') : []
  for (const [name, place] of named) found.set(readText(context.lookup(name)), context.lookup(place) ?? PDFNull)
  return found
}

function placeIn(named: PDFObject | undefined): PDFArray | undefined {
  const place = named instanceof PDFDict ? named.lookup(PDFName.of('D')) : named
  return place instanceof PDFArray ? place : undefined
}

function entriesOf(parent: PDFDict, seen = new Set<PDFRef>()): PDFRef[] {
  const found: PDFRef[] = []
  for (let ref = parent.get(FIRST); ref instanceof PDFRef && !seen.has(ref);) {
    const entry = parent.context.lookup(ref)
    if (!(entry instanceof PDFDict)) break
    seen.add(ref)
    found.push(ref)
    ref = entry.get(NEXT)
  }
  return found
}

function outlineOf({ catalog, context }: PDFDocument): PDFRef {
  const known = catalog.get(OUTLINES)
  if (known instanceof PDFRef && context.lookup(known) instanceof PDFDict) return known
  const outline = context.register(known instanceof PDFDict ? known : context.obj({ Type: 'Outlines' }))
  catalog.set(OUTLINES, outline)
  return outline
}

function write(doc: PDFDocument, { title, page, view, children }: Bookmark): PDFRef {
  const { context } = doc
  const entry = context.register(context.obj({ Title: pdfText(title), ...(page && { Dest: [page, ...view] }) }))
  const below = children.map(child => write(doc, child))
  if (below.length > 0) chain(doc, entry, below)
  return entry
}

/** New entries on lower levels are shown once somebody opens them. */
function chain({ catalog, context }: PDFDocument, parent: PDFRef, entries: readonly PDFRef[]): void {
  const above = context.lookup(parent, PDFDict)
  const [first, last] = [entries[0], entries.at(-1)]
  if (!first || !last) {
    for (const name of [FIRST, LAST, COUNT]) above.delete(name)
    return
  }
  above.set(FIRST, first)
  above.set(LAST, last)
  const isOpen = catalog.get(OUTLINES) === parent || countOf(above) > 0
  const shown = entries.reduce((sum, ref) => sum + 1 + Math.max(0, countOf(context.lookup(ref, PDFDict))), 0)
  above.set(COUNT, PDFNumber.of(isOpen ? shown : -shown))
  for (const [at, ref] of entries.entries()) {
    const entry = context.lookup(ref, PDFDict)
    entry.set(PARENT, parent)
    for (const [name, neighbour] of [
      [PREV, entries[at - 1]],
      [NEXT, entries[at + 1]],
    ] as const) {
      if (neighbour) entry.set(name, neighbour)
      else entry.delete(name)
    }
  }
}

/** How many entries are seen below this one; less than 0 while it is closed. */
function countOf(entry: PDFDict): number {
  const count = entry.lookup(COUNT)
  return count instanceof PDFNumber ? count.asNumber() : 0
}
