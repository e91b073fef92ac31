// Formulas that lead to other workbooks. The reader of old workbooks leaves the workbook's name away: "[fees.xls]Rates!B1" would become
// the own "Rates!B1". Such formulas keep their results alone.

import type { CellObject, WorkBook } from '@e965/xlsx'
import { formatSheetQualifier, formulaWords } from '../../../main/xlsx/package'

const [WORKBOOK, NAME] = [0x1ae, 0x23]
/** In place of another workbook's name: this workbook, and the functions that came with the program. */
const OWN = [0x401, 0x3a01]
/** A name of a record begins here. */
const NAME_AT = 8
/** Stands for each character in the names of others. No sheet can be called so. */
const MARK = 1
/** Some of the reader's own words for what it did not find reach formulas, too. */
const LEADS_OUT = new RegExp(`${String.fromCharCode(MARK)}|SH33TJS`)

/** The stream with the names that other workbooks have for their sheets and cells made unlike any own one. */
export function withMarkedLinks(stream: Buffer): Buffer {
  const marked = Buffer.from(stream)
  let isOther = false
  for (let at = 0; at + 4 <= marked.length;) {
    const [type, length] = [marked.readUInt16LE(at), marked.readUInt16LE(at + 2)]
    const data = marked.subarray(at + 4, at + 4 + length)
    if (type === WORKBOOK && length >= 4) {
      isOther = !OWN.includes(data.readUInt16LE(2))
      if (isOther) markSheets(data)
    } else if (type === NAME && isOther && length > NAME_AT) markText(data, NAME_AT, data[NAME_AT - 2]!)
    at += 4 + length
  }
  return marked
}

/** Answers whether there were any. */
export function keepResultsOfLinks({ Sheets: sheets, Workbook: settings }: WorkBook): boolean {
  const names = settings?.Names ?? []
  const leadingOut = new Set(names.filter(({ Ref }) => LEADS_OUT.test(Ref ?? '')).map(({ Name }) => Name.toLowerCase()))
  if (settings?.Names) settings.Names = names.filter(({ Name }) => !leadingOut.has(Name.toLowerCase()) && !LEADS_OUT.test(Name))
  let isAny = false
  for (const sheet of Object.values(sheets)) {
    for (const row of (sheet as { '!data'?: (CellObject | undefined)[][] })['!data'] ?? []) {
      for (const cell of row ?? []) {
        if (cell?.f === undefined) continue
        const leadsOut = LEADS_OUT.test(cell.f) || (leadingOut.size > 0 && usesOne(cell.f, leadingOut))
        if (!leadsOut) continue
        delete cell.f
        isAny = true
      }
    }
  }
  return isAny || leadingOut.size > 0
}

/** The reader leaves the apostrophes away from names such as "2024", which other programs then take for numbers. */
export function withQuotedSheets(formula: string): string {
  let out = ''
  let copiedTo = 0
  for (const { from, to, kind } of formulaWords(formula)) {
    if (kind !== 'sheet' || formula[from] === "'") continue
    out += `${formula.slice(copiedTo, from)}${formatSheetQualifier(formula.slice(from, to - 1))}!`
    copiedTo = to
  }
  return out + formula.slice(copiedTo)
}

/** Whether one of the names is used; they are in small letters. */
function usesOne(formula: string, names: ReadonlySet<string>): boolean {
  for (const { from, to, kind } of formulaWords(formula))
    if (kind === 'word' && names.has(formula.slice(from, to).toLowerCase())) return true
  return false
}

/** The workbook's path comes first, then each of its sheets. */
function markSheets(data: Buffer): void {
  let at = 5 + data.readUInt16LE(2) * characterSize(data, 4)
  while (at + 3 <= data.length) at = markText(data, at + 3, data.readUInt16LE(at))
}

/** Answers where the text ends. The byte before it tells how its characters are written. */
function markText(data: Buffer, from: number, length: number): number {
  const size = characterSize(data, from - 1)
  const to = Math.min(data.length, from + length * size)
  data.fill(0, from, to)
  for (let at = from; at < to; at += size) data[at] = MARK
  return to
}

function characterSize(data: Buffer, at: number): 1 | 2 {
  return (data[at]! & 1) === 0 ? 1 : 2
}
