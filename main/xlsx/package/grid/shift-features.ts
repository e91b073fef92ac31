// Everything of a worksheet beside its cells that names cells: filters, links, validations, conditional formats, and the
// extensions that hold their younger kinds and the sparklines.

import { decodeXmlEntities, escapeXmlText } from '../../../office-graphics/xml'
import { readXmlAttribute, readXmlIndex, setXmlAttributes } from '../markup/attributes'
import { readRoot } from '../markup/children'
import { ElementFinder, type MarkupElement } from '../markup/elements'
import { applySplices, type Splice } from '../markup/splices'
import { parseA1Area } from '../references/a1'
import { moveRefRange, shiftFormulaText, type ShiftContext } from '../references/formula-references'
import { movePosition, type SheetShifts } from '../references/shifts'

/** Children of a worksheet that are looked into. Merged cells and columns have files of their own. */
const SHIFTED = new Set(['dimension', 'autoFilter', 'sortState', 'conditionalFormatting', 'dataValidations', 'hyperlinks', 'extLst'])
/** The attribute that names cells. `isNeeded`: without any cell left, the element goes. */
const RANGES: Record<string, { attribute: string; isNeeded: boolean }> = {
  dimension: { attribute: 'ref', isNeeded: false },
  autoFilter: { attribute: 'ref', isNeeded: false },
  sortState: { attribute: 'ref', isNeeded: false },
  sortCondition: { attribute: 'ref', isNeeded: false },
  hyperlink: { attribute: 'ref', isNeeded: true },
  dataValidation: { attribute: 'sqref', isNeeded: true },
  conditionalFormatting: { attribute: 'sqref', isNeeded: true },
}
/** Elements whose text is a formula. Those of extensions are prefixed, and their list of cells is a text as well. */
const FORMULAS = new Set(['f', 'formula', 'formula1', 'formula2'])
/** An element that loses a part it cannot be without goes as well. */
const NEEDS: Record<string, string> = {
  conditionalFormatting: 'sqref',
  dataValidation: 'sqref',
  sparkline: 'sqref',
  sparklineGroup: 'sparklines',
}
/** An element that only lists others goes with the last of them. */
const LISTS = new Set(['hyperlinks', 'dataValidations', 'conditionalFormattings', 'sparklines', 'sparklineGroups', 'ext', 'extLst'])
/** No element that matters lies deeper. */
const MAX_DEPTH = 12

export function shiftFeatures(xml: string, context: ShiftContext): string {
  const shifts = context.home === undefined ? undefined : context.sheets.get(context.home)
  const work: Work = { xml, finder: new ElementFinder(xml), context, shifts }
  const splices = (readRoot(xml)?.children ?? [])
    .filter(child => SHIFTED.has(child.name))
    .map(child => shiftElement(child, work, 0) ?? [without(child)])
  return applySplices(xml, splices.flat())
}

interface Work {
  xml: string
  finder: ElementFinder
  context: ShiftContext
  /** Undefined when only other sheets change: then nothing but formulas can. */
  shifts: SheetShifts | undefined
}

/** Null when the element goes. */
function shiftElement(element: MarkupElement, work: Work, depth: number): Splice[] | null {
  const { xml, finder, context, shifts } = work
  const name = localName(element)
  const text = (): string => decodeXmlEntities(xml.slice(element.contentFrom, element.contentTo))
  if (FORMULAS.has(name)) return replaceText(element, text(), shiftFormulaText(text(), context))
  if (name === 'sqref') return shifts ? nullOr(moveRanges(text(), shifts), moved => replaceText(element, text(), moved)) : []

  const children = depth < MAX_DEPTH ? Array.from(finder.children(element.contentFrom, element.contentTo)) : []
  const shifted = children.map(child => shiftElement(child, work, depth + 1))
  const isGone = (child: string): boolean => children.some((one, at) => localName(one) === child && shifted[at] === null)
  if (name in NEEDS && isGone(NEEDS[name]!)) return null
  const left = shifted.filter(splices => splices !== null).length
  if (LISTS.has(name) && children.length > 0 && left === 0) return null

  const splices = children.flatMap((child, at) => shifted[at] ?? [without(child)])
  const tag = xml.slice(element.from, element.contentFrom)
  // The bound of a colour scale or data bar may be a formula too.
  const bound = name === 'cfvo' ? readXmlAttribute(tag, 'val') : undefined
  if (bound !== undefined) {
    const val = shiftFormulaText(decodeXmlEntities(bound), context)
    if (val !== decodeXmlEntities(bound))
      splices.push({ from: element.from, to: element.contentFrom, insert: setXmlAttributes(tag, { val }) })
  }
  if (!shifts) return splices
  const range = RANGES[name]
  const old = range && readXmlAttribute(tag, range.attribute)
  const moved = old === undefined ? undefined : moveRanges(old, shifts)
  if (moved === null && range!.isNeeded) return null
  const changes: Record<string, string | number> = {}
  if (moved && moved !== old) changes[range!.attribute] = moved
  if (left < children.length && readXmlIndex(tag, 'count') !== undefined) changes.count = left
  if (Object.keys(changes).length > 0) splices.push({ from: element.from, to: element.contentFrom, insert: setXmlAttributes(tag, changes) })
  if (name === 'autoFilter' && old !== undefined && moved) splices.push(...shiftFilterColumns(children, old, moved, work, shifts))
  return splices
}

/** A filter counts its columns from its first one. */
function shiftFilterColumns(children: readonly MarkupElement[], old: string, moved: string, { xml }: Work, shifts: SheetShifts): Splice[] {
  const oldStart = parseA1Area(old)?.startColumn
  const newStart = parseA1Area(moved)?.startColumn
  if (shifts.column.length === 0 || oldStart === undefined || newStart === undefined) return []
  return children.flatMap(child => {
    const tag = xml.slice(child.from, child.contentFrom)
    const colId = child.name === 'filterColumn' ? readXmlIndex(tag, 'colId') : undefined
    if (colId === undefined) return []
    const column = movePosition(oldStart + colId, shifts.column)
    if (column === null) return [without(child)]
    return column - newStart === colId
      ? []
      : [{ from: child.from, to: child.contentFrom, insert: setXmlAttributes(tag, { colId: column - newStart }) }]
  })
}

/** Ranges joined by spaces. Null when none is left. */
function moveRanges(ranges: string, shifts: SheetShifts): string | null {
  const moved = ranges.split(' ').flatMap(range => moveRefRange(range, shifts) ?? [])
  return moved.length === 0 ? null : moved.join(' ')
}

function replaceText(element: MarkupElement, old: string, text: string): Splice[] {
  return old === text ? [] : [{ from: element.contentFrom, to: element.contentTo, insert: escapeXmlText(text) }]
}

function nullOr<T, R>(value: T | null, then: (value: T) => R): R | null {
  return value === null ? null : then(value)
}

function without(element: MarkupElement): Splice {
  return { from: element.from, to: element.to, insert: '' }
}

function localName({ name }: MarkupElement): string {
  return name.slice(name.indexOf(':') + 1)
}
