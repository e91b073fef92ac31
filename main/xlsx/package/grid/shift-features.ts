// Everything of a worksheet beside its cells that names cells: filters, links, protected ranges, validations, conditional formats,
// and the extensions that hold their younger kinds and the sparklines.

import { decodeXmlEntities, escapeXmlText, applySplices, localName, type Splice } from '../../../office-graphics/xml'
import { ElementFinder, indexAttr, rawAttr, readRoot, setAttrs, type MarkupElement } from '../../../office-graphics/markup'
import { parseA1Area } from '../references/a1'
import { moveRefRanges, shiftFormulaText, type ShiftContext } from '../references/formula-references'
import { shiftRuleFormula } from '../references/rule-formulas'
import { StructuralShiftError, movePosition, unlessRefused, type SheetShifts } from '../references/shifts'

/** Children of a worksheet that are looked into. Merged cells and columns have files of their own. */
const SHIFTED = new Set([
  'dimension',
  'protectedRanges',
  'autoFilter',
  'sortState',
  'conditionalFormatting',
  'dataValidations',
  'hyperlinks',
  'extLst',
])
/** The attribute that names cells. In extensions that is a child, "xm:sqref". */
const RANGES: Record<string, string> = {
  dimension: 'ref',
  protectedRange: 'sqref',
  autoFilter: 'ref',
  sortState: 'ref',
  sortCondition: 'ref',
  hyperlink: 'ref',
  dataValidation: 'sqref',
  conditionalFormatting: 'sqref',
}
/** Elements that go with the last of their cells. */
const BOUND_TO_CELLS = new Set(['protectedRange', 'autoFilter', 'hyperlink', 'dataValidation', 'conditionalFormatting', 'sparkline'])
/** Elements whose formulas are those of their first cell, and count on from there for every other one. */
const RULES = new Set(['dataValidation', 'conditionalFormatting'])
/** Elements whose text is a formula. In extensions some of them hold another, "xm:f", that has the text. */
const FORMULAS = new Set(['f', 'formula', 'formula1', 'formula2'])
/** An element that only lists others goes with the last of them. */
const LISTS = new Set([
  'protectedRanges',
  'hyperlinks',
  'dataValidations',
  'conditionalFormattings',
  'sparklines',
  'sparklineGroups',
  'ext',
  'extLst',
])
/** No element that matters lies deeper. */
const MAX_DEPTH = 12

/** `rewritten` names children that the same save writes anew: one that cannot follow may go. */
export function shiftFeatures(xml: string, context: ShiftContext, rewritten: ReadonlySet<string> = new Set()): string {
  const shifts = context.home === undefined ? undefined : context.sheets.get(context.home)
  const work: Work = { xml, finder: new ElementFinder(xml), context: { ...context, marksGone: true }, shifts }
  const splices = (readRoot(xml)?.children ?? [])
    .filter(child => SHIFTED.has(child.name))
    .map(child => {
      try {
        return shiftElement(child, work, 0) ?? [without(child)]
      } catch (error) {
        if (error instanceof StructuralShiftError && rewritten.has(child.name)) return [without(child)]
        throw error
      }
    })
  return applySplices(xml, splices.flat())
}

interface Work {
  xml: string
  finder: ElementFinder
  context: ShiftContext
  /** Undefined when only other sheets change: then nothing but formulas can. */
  shifts: SheetShifts | undefined
  /** The cells of the rule that is looked into. */
  ruleCells?: string
}

/** Null when the element goes. */
function shiftElement(element: MarkupElement, work: Work, depth: number): Splice[] | null {
  const { xml, finder, context, shifts, ruleCells } = work
  const name = localName(element.name)
  const shifted = (formula: string): string =>
    ruleCells === undefined ? shiftFormulaText(formula, context) : shiftRuleFormula(formula, ruleCells, context)
  const linked = (location: string): string => shiftFormulaText(location, { ...context, marksGone: false })
  const text = (part: MarkupElement): string => decodeXmlEntities(xml.slice(part.contentFrom, part.contentTo))
  if (name === 'sqref') return shifts ? replaceText(element, text(element), moveRefRanges(text(element), shifts) ?? '') : []

  const children = depth < MAX_DEPTH ? Array.from(finder.children(element.contentFrom, element.contentTo)) : []
  if (FORMULAS.has(name) && children.length === 0) return replaceText(element, text(element), shifted(text(element)))
  const tag = xml.slice(element.from, element.contentFrom)
  const attribute = RANGES[name]
  const listed = children.find(child => localName(child.name) === 'sqref')
  const inAttribute = attribute && rawAttr(tag, attribute)
  const cells = inAttribute ?? (listed && text(listed))
  const moved = shifts && cells !== undefined ? moveRefRanges(cells, shifts) : undefined
  // Looked at first: what the formulas of such an element name no longer matters.
  if (moved === null && BOUND_TO_CELLS.has(name)) return null

  const inner = RULES.has(name) ? { ...work, ruleCells: cells } : work
  const changed = children.map(child => shiftElement(child, inner, depth + 1))
  const left = changed.filter(splices => splices !== null).length
  if (left === 0 && children.length > 0 && LISTS.has(name)) return null
  if (name === 'sparklineGroup' && left < children.length) return null

  const splices = children.flatMap((child, at) => changed[at] ?? [without(child)])
  const changes: Record<string, string | number> = {}
  // The bound of a colour scale or data bar may be a formula too.
  const bound = name === 'cfvo' ? rawAttr(tag, 'val') : undefined
  if (bound !== undefined) {
    const val = shifted(decodeXmlEntities(bound))
    if (val !== decodeXmlEntities(bound)) changes.val = val
  }
  const location = name === 'hyperlink' ? decodeXmlEntities(rawAttr(tag, 'location') ?? '') : ''
  // A link to cells that go leads where they were.
  const locationNow = unlessRefused(location, () => linked(location))
  if (locationNow !== location) changes.location = locationNow
  if (inAttribute && moved && moved !== cells) changes[attribute] = moved
  if (left < children.length && indexAttr(tag, 'count') !== undefined) changes.count = left
  if (Object.keys(changes).length > 0) splices.push({ from: element.from, to: element.contentFrom, insert: setAttrs(tag, changes) })
  if (shifts && name === 'autoFilter' && cells && moved) splices.push(...shiftFilterColumns(children, cells, moved, work, shifts))
  return splices
}

/** A filter counts its columns from its first one. */
function shiftFilterColumns(children: readonly MarkupElement[], old: string, moved: string, { xml }: Work, shifts: SheetShifts): Splice[] {
  const oldStart = parseA1Area(old)?.startColumn
  const newStart = parseA1Area(moved)?.startColumn
  if (shifts.column.length === 0 || oldStart === undefined || newStart === undefined) return []
  return children.flatMap(child => {
    const tag = xml.slice(child.from, child.contentFrom)
    const colId = child.name === 'filterColumn' ? indexAttr(tag, 'colId') : undefined
    if (colId === undefined) return []
    const column = movePosition(oldStart + colId, shifts.column)
    if (column === null) return [without(child)]
    return column - newStart === colId
      ? []
      : [{ from: child.from, to: child.contentFrom, insert: setAttrs(tag, { colId: column - newStart }) }]
  })
}

function replaceText(element: MarkupElement, old: string, text: string): Splice[] {
  return old === text ? [] : [{ from: element.contentFrom, to: element.contentTo, insert: escapeXmlText(text) }]
}

function without(element: MarkupElement): Splice {
  return { from: element.from, to: element.to, insert: '' }
}
