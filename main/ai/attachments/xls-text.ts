// The text of a workbook of the old kind, in the form of `xlsxToText`.

import type { CellObject } from '@e965/xlsx'
import { toldNumber } from '../../xlsx/number-format'
import { readOldWorkbook } from '../../xlsx/old-workbooks'

export function xlsToText(bytes: Uint8Array): string {
  const { SheetNames, Sheets, Workbook } = readOldWorkbook(bytes, { cellNF: true, cellText: true, dense: true })
  const settings = { date1904: Workbook?.WBProps?.date1904 === true }
  return SheetNames.map(name => {
    const rows = (Sheets[name]?.['!data'] ?? []) as (CellObject[] | undefined)[]
    const lines = Array.from(rows, row => Array.from(row ?? [], cell => (cell ? cellText(cell, settings) : '')).join(' | '))
    return [`# ${name}`, ...lines].join('\n')
  }).join('\n\n')
}

function cellText({ t, v, w, z }: CellObject, settings: { date1904: boolean }): string {
  if (t === 'n' && typeof v === 'number') return toldNumber(v, String(z ?? ''), settings) ?? String(v)
  if (t === 'b') return v ? 'TRUE' : 'FALSE'
  return t === 'e' ? (w ?? '') : String(v ?? '')
}
