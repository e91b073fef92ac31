// What-if tables: the result of one formula for each of many inputs. Their cells hold no formula of their own.

import { parseA1, parseA1Area } from '../../../main/xlsx/package'
import type { CellArea } from '../../../main/xlsx/contract'
import { rawAttr } from '../../../main/office-graphics/markup'
import { flagOf } from '../package'

interface Place {
  row: number
  column: number
}

export interface WhatIfTable {
  area: CellArea
  /** The cell that gets what stands above the table, and the one that gets what stands beside it. */
  fromAbove?: Place
  fromBeside?: Place
}

const TABLE = /<f\s[^<>]*t="dataTable"[^<>]*>/g

export function readWhatIfTables(worksheetXml: string): WhatIfTable[] {
  if (!worksheetXml.includes('t="dataTable"')) return []
  return Array.from(worksheetXml.matchAll(TABLE), ([tag]) => tag).flatMap((tag): WhatIfTable[] => {
    const area = parseA1Area(rawAttr(tag, 'ref') ?? '')
    const [first, second] = [parseA1(rawAttr(tag, 'r1') ?? ''), parseA1(rawAttr(tag, 'r2') ?? '')]
    const hasLost = flagOf(rawAttr(tag, 'del1')) || flagOf(rawAttr(tag, 'del2'))
    if (!area || !first || hasLost) return []
    if (flagOf(rawAttr(tag, 'dt2D'))) return second ? [{ area, fromAbove: first, fromBeside: second }] : []
    return [flagOf(rawAttr(tag, 'dtr')) ? { area, fromAbove: first } : { area, fromBeside: first }]
  })
}
