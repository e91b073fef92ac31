// The `cols` of a worksheet: width, visibility, outline and default format of its columns.

import { applySplices } from '../../../office-graphics/xml'
import { LAST_COLUMN, type WorkbookStyleEdit } from '../../contract'
import { ElementFinder, attributeText, putChild, rawAttrs, readRoot } from '../../../office-graphics/markup'
import { WORKSHEET_ORDER } from '../markup/schema-orders'
import { StructuralShiftError, moveRange, toShift } from '../references/shifts'
import { updateSpans, type ValueSpan } from '../spans'
import { MOST_CHARACTERS } from './column-widths'
import { isColumnAttribute, isShifting, type AttributeOp, type StructuralOp } from './operations'
import { outlineAndVisibility, type AttributeChanges } from './row-attributes'

/** The index of the format `base` with a change laid over it. */
export type StyleResolver = (base: number, delta: WorkbookStyleEdit) => number

/**
 * Attributes of a `col` as written, without min and max: those are the bounds of its span, which
 * change while the attributes stay.
 */
type Column = ReadonlyMap<string, string>

export function applyColumnOps(xml: string, ops: readonly StructuralOp[], resolveStyle?: StyleResolver): string {
  const relevant = ops.filter(op => isColumnAttribute(op) || (isShifting(op) && op.kind.endsWith('cols')))
  if (relevant.length === 0) return xml
  const root = readRoot(xml)
  if (!root?.children.some(child => child.name === 'sheetData')) throw new StructuralShiftError('Worksheet has no sheetData element.')
  const section = root.children.find(child => child.name === 'cols')
  let columns = section ? readColumns(xml, section.contentFrom, section.contentTo) : []
  // Written from the parsed columns and not taken from the file, so that the comparison at the end
  // sees only real changes. If there are none, the old section stays as it is, however it was
  // formatted.
  const before = writeColumns(columns)
  for (const op of relevant) {
    if (isShifting(op)) {
      const shift = toShift(op)
      // A column inserted between two of one definition belongs to it.
      columns = columns.flatMap(({ start, end, value }) => {
        // The limit is Infinity so that columns pushed beyond the last one are still there if a
        // later operation of the same list brings them back.
        const moved = moveRange(start, end, [shift], Infinity)
        return moved ? [{ ...moved, value }] : []
      })
    } else if (isColumnAttribute(op) && op.start <= LAST_COLUMN) {
      // Spans are split at the borders of the change, and columns without a definition start from
      // an empty map.
      updateSpans(columns, op.start, Math.min(op.end, LAST_COLUMN), (old = new Map()) => changeColumn(old, op, resolveStyle))
    }
  }
  const after = writeColumns(columns)
  return after === before ? xml : applySplices(xml, [putChild(xml, root, WORKSHEET_ORDER, 'cols', after)])
}

/** The highest outline level among the columns. */
export function columnOutlineLevel(xml: string): number {
  const levels = Array.from(new ElementFinder(xml).all('col'), ({ from, to }) =>
    Number(rawAttrs(xml.slice(from, to)).get('outlineLevel') ?? 0),
  )
  return Math.max(0, ...levels)
}

function readColumns(xml: string, from: number, to: number): ValueSpan<Column>[] {
  const columns: ValueSpan<Column>[] = []
  for (const element of new ElementFinder(xml).all('col', from, to)) {
    const attributes = rawAttrs(xml.slice(element.from, element.contentFrom))
    const min = Number(attributes.get('min'))
    // Files count columns from 1 and spans from 0: min 2 and max 4 become 1 to 3. A missing bound
    // turns into NaN and fails the test below, so that definition is skipped.
    const max = Math.min(Number(attributes.get('max')), LAST_COLUMN + 1)
    attributes.delete('min')
    attributes.delete('max')
    if (Number.isInteger(min) && Number.isInteger(max) && min >= 1 && max >= min) updateSpans(columns, min - 1, max - 1, () => attributes)
  }
  return columns
}

function changeColumn(old: Column, op: AttributeOp, resolveStyle?: StyleResolver): Column | undefined {
  const changes: AttributeChanges = 'size' in op ? widthOf(op) : outlineAndVisibility(op)
  // A column without a readable style starts from format 0.
  if ('style' in op && resolveStyle) changes.style = resolveStyle(Number(old.get('style') ?? 0) || 0, op.style)
  // Works on a copy, since the old map still belongs to the parts of the span that the change does
  // not reach.
  const column = new Map(old)
  for (const [name, value] of Object.entries(changes)) {
    if (value === null) column.delete(name)
    else column.set(name, String(value))
  }
  // Without attributes a column needs no definition, and undefined removes it from the spans.
  return column.size > 0 ? column : undefined
}

function widthOf({ size, isFitted }: Extract<AttributeOp, { size: unknown }>): AttributeChanges {
  // Null gives up the column's own width, together with both marks that belong to it.
  if (size === null) return { width: null, customWidth: null, bestFit: null }
  return { width: Math.min(size, MOST_CHARACTERS), customWidth: 1, bestFit: isFitted ? 1 : null }
}

function writeColumns(columns: readonly ValueSpan<Column>[]): string {
  // Only what is still beyond the last column after all operations is cut off.
  const elements = columns.flatMap(({ start, end, value }) => {
    if (start > LAST_COLUMN) return []
    // Values are kept as written, entities included.
    const attributes = Array.from(value, ([name, text]) => ` ${name}="${text}"`).join('')
    return `<col${attributeText('min', start + 1)}${attributeText('max', Math.min(end, LAST_COLUMN) + 1)}${attributes}/>`
  })
  return elements.length === 0 ? '' : `<cols>${elements.join('')}</cols>`
}
