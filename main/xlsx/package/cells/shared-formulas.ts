// Formulas that one cell holds for many: the anchor has the text, the others only the number of their group.

import { decodeXmlEntities, escapeXmlText, TextSplicer } from '../../../office-graphics/xml'
import { ElementFinder, rawAttr, tagEnd, type MarkupElement } from '../../../office-graphics/markup'
import { parseA1 } from '../references/a1'
import { parseFormula, translateFormula, writeFormula, type ParsedFormula } from '../references/formula-references'
import { countBelow } from '../spans'
import type { CellChanges } from './cell-changes'
import { lastCellBefore } from './positions'

/** The formula of an anchor. */
export interface SharedFormula {
  /** Where it stands in the text. */
  at: number
  row: number
  column: number
  formula: ParsedFormula
}

/** One pass over the text, also for hostile ones: a tag ends before the next begins. */
const SHARED = /<f\s[^<>]*\bt=["']shared["'][^<>]*>/g

/** The shared formulas of one worksheet. Its cells have addresses. */
export class SharedFormulas {
  readonly #groups = new Map<string, SharedFormula[]>()

  constructor(xml: string) {
    if (!xml.includes('shared')) return
    for (const { 0: tag, index } of xml.matchAll(SHARED)) {
      const group = rawAttr(tag, 'si')
      if (group === undefined || tag.endsWith('/>') || rawAttr(tag, 'ref') === undefined) continue
      const place = cellAround(xml, index)
      const end = xml.indexOf('<', index + tag.length)
      if (!place || end < 0) continue
      const anchor = { at: index, ...place, formula: parseFormula(decodeXmlEntities(xml.slice(index + tag.length, end))) }
      const anchors = this.#groups.get(group)
      if (anchors) anchors.push(anchor)
      else this.#groups.set(group, [anchor])
    }
  }

  /**
   * What the formula at that place of the text shares. Groups may use a number again, so the last anchor up to there counts. Where cells
   * were moved there may be none but a later one.
   */
  anchorOf(group: string, at: number): SharedFormula | undefined {
    const anchors = this.#groups.get(group) ?? []
    return anchors[Math.max(countBelow(anchors, at + 1, anchor => anchor.at) - 1, 0)]
  }

  anchors(): SharedFormula[] {
    return [...this.#groups.values()].flat()
  }
}

/** Gives cells a formula of their own when the one that holds their formula is overwritten. */
export function materializeEditedSharedFormulaGroups(xml: string, changes: CellChanges): string {
  const shared = new SharedFormulas(xml)
  const broken = new Set(shared.anchors().filter(({ row, column }) => changes.writesValue(row, column)))
  if (broken.size === 0) return xml
  const splicer = new TextSplicer(xml)
  for (const element of new ElementFinder(xml).all('f')) {
    const group = element.contentTo > element.contentFrom ? undefined : sharedGroupOf(xml, element)
    const anchor = group === undefined ? undefined : shared.anchorOf(group, element.from)
    const cell = anchor && broken.has(anchor) ? cellAround(xml, element.from) : undefined
    if (!cell || changes.writesValue(cell.row, cell.column)) continue
    const own = translateFormula(anchor!.formula, cell.row - anchor!.row, cell.column - anchor!.column)
    // A formula that would leave the sheet is gone, and the cell keeps its last result.
    splicer.replace(element.from, element.to, own ? `<f>${escapeXmlText(writeFormula(own))}</f>` : '')
  }
  return splicer.finish()
}

/** The number of the group that an `f` element belongs to, if any. */
export function sharedGroupOf(xml: string, formula: MarkupElement): string | undefined {
  const tag = xml.slice(formula.from, formula.contentFrom)
  return rawAttr(tag, 't') === 'shared' ? rawAttr(tag, 'si') : undefined
}

/** A formula comes first in its cell. */
function cellAround(xml: string, formulaAt: number): { row: number; column: number } | undefined {
  const start = lastCellBefore(xml, formulaAt)
  return start < 0 ? undefined : parseA1(rawAttr(xml.slice(start, tagEnd(xml, start)), 'r') ?? '')
}
