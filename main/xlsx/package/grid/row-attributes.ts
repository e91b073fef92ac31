// Height, visibility and outline of rows. All changes of a save are gathered first, then written in one pass.

import { TextSplicer } from '../../../office-graphics/xml'
import { LAST_ROW } from '../../contract'
import { ElementFinder, appendContent, attributeText, indexAttr, setAttrs } from '../../../office-graphics/markup'
import { rowIndexOf } from '../cells/positions'
import { StructuralShiftError, movePosition, toShift, type Shift } from '../references/shifts'
import { updateSpans, valueAt, type ValueSpan } from '../spans'
import { isRowAttribute, isShifting, type AttributeOp, type StructuralOp } from './operations'

/** Null removes an attribute. */
export type AttributeChanges = Record<string, string | number | null>

/** The tallest row that the format allows, in points. */
const MAX_HEIGHT = 409.5

export function applyRowAttributes(xml: string, ops: readonly StructuralOp[]): string {
  // The spans are keyed by final places and matched against the row numbers in the text, so the
  // rows of `xml` must already stand where the shifts put them.
  return writeAttributes(xml, gatherChanges(ops))
}

/** Shows all rows from `start` to `end` but those listed. */
export function showRowsBut(xml: string, start: number, end: number, hiddenRows: readonly number[]): string {
  // The spans come out ascending and without overlap, as writeAttributes needs. From 2 to 8 with
  // 5, 4, 4 hidden gives 2–3 shown, 4–5 hidden, 6–8 shown.
  const spans: ValueSpan<AttributeChanges>[] = []
  let next = start
  const show = (to: number): void => {
    if (next <= to) spans.push({ start: next, end: to, value: { hidden: null } })
  }
  for (const row of new Set(hiddenRows.toSorted((a, b) => a - b))) {
    if (row < start || row > end) continue
    show(row - 1)
    const last = spans.at(-1)
    // The span that ends just before may be a shown one, so touching alone is not enough to extend
    // it.
    if (last?.end === row - 1 && last.value.hidden === 1) last.end = row
    else spans.push({ start: row, end: row, value: { hidden: 1 } })
    next = row + 1
  }
  show(end)
  return writeAttributes(xml, spans)
}

/** What an operation on a span writes into the tag of a row or column. */
export function outlineAndVisibility(op: AttributeOp): AttributeChanges {
  if ('hidden' in op) return { hidden: op.hidden ? 1 : null }
  if (!('level' in op)) return {}
  // Level 0 removes the attribute. An undefined `collapsed` leaves what the tag has, while false
  // removes it.
  return { outlineLevel: op.level || null, ...(op.collapsed === undefined ? {} : { collapsed: op.collapsed ? 1 : null }) }
}

/** The highest outline level among the rows. */
export function rowOutlineLevel(xml: string): number {
  let level = 0
  for (const row of new ElementFinder(xml).all('row'))
    level = Math.max(level, indexAttr(xml.slice(row.from, row.contentFrom), 'outlineLevel') ?? 0)
  return level
}

function writeAttributes(xml: string, spans: readonly ValueSpan<AttributeChanges>[]): string {
  if (spans.length === 0) return xml
  const finder = new ElementFinder(xml)
  const data = finder.next('sheetData')
  if (!data) throw new StructuralShiftError('Worksheet has no sheetData element.')
  const splicer = new TextSplicer(xml)
  // Existing and new rows are walked side by side, both ascending. With rows 2 and 5 present and
  // 3–6 to be hidden, row 5 gets 3 and 4 put before it and its own tag changed, and 6 is appended
  // at the end.
  const created = newRows(spans)
  let next = created.next()
  const newRowsBefore = (end: number): string => {
    let text = ''
    for (; !next.done && next.value.row < end; next = created.next()) text += next.value.text
    return text
  }
  for (const element of finder.startsOf('row', data.contentFrom, data.contentTo)) {
    const row = rowIndexOf(xml, element)
    if (row === undefined) continue
    splicer.replace(element.from, element.from, newRowsBefore(row))
    // Nothing is lost by stopping here: the new rows all lie at or before the last span's end, so
    // they have just been written.
    if (row > spans.at(-1)!.end) break
    // The row exists already, so its new twin is dropped. Otherwise the sheet would hold the same
    // row twice.
    if (!next.done && next.value.row === row) next = created.next()
    const changes = valueAt(spans, row)
    const tag = changes ? xml.slice(element.from, element.contentFrom) : ''
    const changed = changes ? setAttrs(tag, changes) : ''
    if (changed !== tag) splicer.replace(element.from, element.contentFrom, changed)
    if (row >= spans.at(-1)!.end) break
  }
  // What is left lies behind the last existing row, or is everything when there are no rows.
  const rows = newRowsBefore(Infinity)
  if (rows !== '') {
    const { from, to, insert } = appendContent(xml, data, rows)
    splicer.replace(from, to, insert)
  }
  return splicer.finish()
}

/** The changes by the rows' final places. */
function gatherChanges(ops: readonly StructuralOp[]): ValueSpan<AttributeChanges>[] {
  let spans: ValueSpan<AttributeChanges>[] = []
  for (const op of ops) {
    // A shift moves only the spans set before it, since later operations already count by the new
    // places. Column shifts leave rows alone.
    if (isShifting(op) && !op.kind.endsWith('cols')) spans = shiftSpans(spans, toShift(op))
    if (!isRowAttribute(op)) continue
    const changes = 'size' in op ? heightOf(op) : outlineAndVisibility(op)
    // Changes merge by attribute: a row given a height and then hidden keeps both, and a later
    // height replaces the earlier one.
    updateSpans(spans, op.start, op.end, old => ({ ...old, ...changes }))
  }
  return spans
}

function heightOf({ size, isFitted }: Extract<AttributeOp, { size: unknown }>): AttributeChanges {
  if (size === null) return { ht: null, customHeight: null }
  // A size of 500 becomes 409.5, and 20.126 becomes 20.13. A fitted height is not marked as
  // custom.
  return { ht: Math.round(Math.min(size, MAX_HEIGHT) * 100) / 100, customHeight: isFitted ? null : 1 }
}

/** Inserted rows take nothing over from their neighbours, so a span that reaches over a change is cut there. */
function shiftSpans<T>(spans: readonly ValueSpan<T>[], shift: Shift): ValueSpan<T>[] {
  return spans
    .flatMap(span => {
      // An edge at the very start of a span needs no cut. When 4–5 are removed, a span 2–9 falls
      // into 2–3, 4–5 and 6–9, which end as 2–3, nothing and 4–7.
      const edges = edgesOf(shift).filter(edge => edge > span.start && edge <= span.end)
      return [span.start, ...edges].map((start, at) => ({ start, end: (edges[at] ?? span.end + 1) - 1, value: span.value }))
    })
    .flatMap(({ start, end, value }) => {
      // After the cuts each piece moves as a whole or vanishes, so its start decides for all of
      // it. A swap can change the order of the pieces, hence the sorting afterwards.
      const moved = movePosition(start, [shift])
      return moved === null ? [] : [{ start: moved, end: moved + end - start, value }]
    })
    .toSorted((a, b) => a.start - b.start)
}

function edgesOf(shift: Shift): number[] {
  if (shift.kind === 'insert') return [shift.boundary]
  if (shift.kind === 'remove') return [shift.deleted.start, shift.deleted.end + 1]
  // Three edges are enough because the second block is taken to begin right after the first.
  return [shift.first.start, shift.second.start, shift.second.end + 1]
}

/** Rows that must exist because something is set on them. */
function* newRows(spans: readonly ValueSpan<AttributeChanges>[]): Generator<{ row: number; text: string }> {
  for (const { start, end, value } of spans) {
    const attributes = Object.entries(value)
      .map(([name, set]) => (set === null ? '' : attributeText(name, set)))
      .join('')
    // A span that only removes attributes needs no new rows: a row that is absent has nothing to
    // remove.
    if (attributes === '') continue
    // Positions count from 0 but `r` from 1, so position 4 is written as 5.
    for (let row = start; row <= Math.min(end, LAST_ROW); row++) yield { row, text: `<row r="${row + 1}"${attributes}/>` }
  }
}
