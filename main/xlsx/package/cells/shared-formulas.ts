// Formulas that one cell holds for many: the anchor has the text, the others only the number of their group.

import { decodeXmlEntities, escapeXmlText, TextSplicer } from '../../../office-graphics/xml'
import { ElementFinder, rawAttr, tagEnd, type MarkupElement } from '../../../office-graphics/markup'
import { parseA1 } from '../references/a1'
import { translateSharedFormula } from '../references/formula-references'
import type { CellChanges } from './cell-changes'
import { lastCellBefore } from './positions'

/** A formula that others share. */
interface SharedFormulaAnchor {
  row: number
  column: number
  formula: string
}

/** Gives the cells of a group formulas of their own when the cell that holds their formula is overwritten. */
export function materializeEditedSharedFormulaGroups(xml: string, changes: CellChanges): string {
  if (!xml.includes('shared')) return xml
  const groups = new Map<string, SharedFormulaAnchor & { isBroken: boolean }>()
  const splicer = new TextSplicer(xml)
  for (const element of new ElementFinder(xml).all('f')) {
    const group = sharedGroupOf(xml, element)
    const cell = group === undefined ? undefined : cellAround(xml, element)
    if (group === undefined || !cell) continue
    const isRewritten = changes.writesValue(cell.row, cell.column)
    const anchor = groups.get(group)
    if (element.contentTo > element.contentFrom) {
      const formula = decodeXmlEntities(xml.slice(element.contentFrom, element.contentTo))
      if (isAnchor(xml, element)) groups.set(group, { ...cell, formula, isBroken: isRewritten })
    } else if (anchor?.isBroken && !isRewritten) splicer.replace(element.from, element.to, ownFormula(anchor, cell))
  }
  return splicer.finish()
}

/** The number of the group that an `f` element belongs to, if any. */
export function sharedGroupOf(xml: string, formula: MarkupElement): string | undefined {
  const tag = xml.slice(formula.from, formula.contentFrom)
  return rawAttr(tag, 't') === 'shared' ? rawAttr(tag, 'si') : undefined
}

/** Groups may use a number again: a cell belongs to the last anchor before it. */
export function isAnchor(xml: string, formula: MarkupElement): boolean {
  return rawAttr(xml.slice(formula.from, formula.contentFrom), 'ref') !== undefined
}

/** A formula comes first in its cell. */
function cellAround(xml: string, formula: MarkupElement): { row: number; column: number } | undefined {
  const start = lastCellBefore(xml, formula.from)
  return start < 0 ? undefined : parseA1(rawAttr(xml.slice(start, tagEnd(xml, start)), 'r') ?? '')
}

/** Empty when the formula would leave the sheet: the cell then keeps its last result. */
function ownFormula(anchor: SharedFormulaAnchor, cell: { row: number; column: number }): string {
  const formula = translateSharedFormula(anchor.formula, cell.row - anchor.row, cell.column - anchor.column)
  return formula === null ? '' : `<f>${escapeXmlText(formula)}</f>`
}
