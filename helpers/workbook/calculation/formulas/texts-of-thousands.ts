// "1.234" in a cell that holds a text is 1234 to whoever writes a comma before decimals, and 1.234 to the engine, whatever language it speaks.
// As money it reads it rightly. Few workbooks have such texts, so only there the cells that are reckoned with are read so.

import type { ValueWriting } from '../../../../main/xlsx/number-format'
import { parseFormula } from '../../../../main/xlsx/package'
import type { OpenWorkbook } from '../../workbook'

const TYPED = /^'-?\d{1,3}\.\d{3}$/
const IN_FILE = /<t(?:\s[^<>]*)?>-?\d{1,3}\.\d{3}<\/t>|t="str"[^>]*><v>-?\d{1,3}\.\d{3}<\/v>/
const SHEET_BEFORE = /(?:'(?:[^']|'')+'|[^\s'!(),;+\-*/^&=<>{}"]+)!$/u
const [SIGN_BEFORE, SIGN_AFTER] = [/[-+*/^]\s*$/, /^\s*[-+*/^]/]

export async function hasTextsOfThousands(workbook: OpenWorkbook, { separators }: ValueWriting): Promise<boolean> {
  if (separators.decimal !== ',') return false
  if (IN_FILE.test(await workbook.sharedTexts())) return true
  for (const place of workbook.sheets) if (IN_FILE.test((await workbook.worksheet(place)).xml)) return true
  return false
}

export function isTextOfThousands(input: string): boolean {
  return TYPED.test(input)
}

export function withTextsOfThousands(formula: string): string {
  let out = ''
  let copiedTo = 0
  for (const { from, to, sheet, corners } of parseFormula(formula).references) {
    if (corners.length !== 1) continue
    const start = from - (sheet === undefined ? 0 : (SHEET_BEFORE.exec(formula.slice(copiedTo, from))?.[0].length ?? 0))
    if (!SIGN_BEFORE.test(formula.slice(copiedTo, start)) && !SIGN_AFTER.test(formula.slice(to))) continue
    const cell = formula.slice(start, to)
    out += `${formula.slice(copiedTo, start)}IF(ISTEXT(${cell}),IFERROR(VALUE(${cell}&"€"),${cell}),${cell})`
    copiedTo = to
  }
  return out + formula.slice(copiedTo)
}
