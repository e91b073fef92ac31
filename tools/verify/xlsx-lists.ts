// Long lists, in which formulas look for something: names in any case, numbers that are texts, dates, empty cells and results of formulas.

import type { Office } from '../readers/office'
import { differentResults, formulaCell } from '../readers/calculated'
import { Random } from '../readers/random'
import { escapeXmlText } from '../../main/office-graphics/xml'

const ROWS = 300
const FORMULAS = 1500
const FIRST_DAY = 45_300

/** A key, an amount, a day, a state, a number that grows, and a value of any kind. */
const KINDS: readonly ((random: Random, row: number) => string | number | undefined)[] = [
  (random, row) => random.pick([`K${row}`, `k${random.below(ROWS)}`, `Silva ${row % 40}`, row % 50]),
  random => random.pick([random.below(50) * 10, random.below(9) + 0.5, undefined]),
  random => FIRST_DAY + random.below(400),
  random => random.pick(['paid', 'Paid', 'open', 'open (part)', undefined]),
  (_, row) => row * 2,
  random => random.pick([random.below(9), 'x', 'x*y', undefined, '=""', '=2+3', '=B1', 'Ünal']),
]

const PARTS: Record<string, (random: Random) => string> = {
  k: random =>
    random.pick([`"K${random.below(ROWS)}"`, `"silva ${random.below(45)}"`, String(random.below(60)), `L!A${1 + random.below(ROWS)}`]),
  n: random => String(random.below(2 * ROWS + 9) - 4),
  m: random => String(1 + random.below(ROWS - 50)),
  d: random => String(FIRST_DAY + random.below(400)),
  s: random => random.pick(['">="&', '"<"&', '">"&', '"<="&']),
  a: random => random.pick(['"paid"', '"<>paid"', '"open*"', '"p??d"', '"="', '"<>"', '"*"', '"nothing"']),
  v: random => random.pick(['5', '"x"', '"x~*y"', '"x*"', '">3"', '"<=4"', '"<>5"', '"<>x"', '"ünal"']),
  r: random => random.pick(['L!B1:B300', 'L!$B$1:$B$300', 'L!B:B']),
}
const PATTERNS = `
  VLOOKUP({k},L!A1:F300,2,FALSE) | VLOOKUP({k},L!$A:$F,5,0) | IFERROR(VLOOKUP({k},L!A1:F300,4,FALSE),"none") | VLOOKUP({n},L!E1:F300,1) |
  MATCH({k},L!A1:A300,0) | MATCH({n},L!E1:E300,1) | MATCH({n},L!E:E) | INDEX(L!B1:B300,MATCH({k},L!A1:A300,0)) | MATCH("Silva*",L!A20:A300,0) |
  INDEX(L!A1:F300,MATCH({k},L!A1:A300,0),3) | LOOKUP({n},L!E1:E300,L!C1:C300) | LOOKUP({n},L!E1:F300) |
  LOOKUP(9E+307,{r}) | LOOKUP(9E+307,L!F{m}:F300) | LOOKUP("zz",L!F1:F300) | LOOKUP("zz",L!D:D,L!E:E) |
  COUNTIF(L!A1:A300,{k}) | COUNTIF(L!D1:D300,{a}) | COUNTIF(L!F1:F300,{v}) | SUMIF(L!A1:A300,{k},{r}) | SUMIF(L!C1:C300,{s}{d},L!B1:B300) |
  SUMIFS(L!B1:B300,L!D1:D300,{a},L!C1:C300,{s}{d}) | SUMIFS(L!B:B,L!A:A,{k},L!D:D,{a}) | COUNTIFS(L!C1:C300,{s}{d},L!C1:C300,{s}{d},L!F1:F300,{v}) |
  ROUND(AVERAGEIFS(L!B1:B300,L!C1:C300,{s}{d}),6) | MAXIFS(L!B1:B300,L!D1:D300,{a}) | MINIFS(L!E1:E300,L!F1:F300,{v},L!D1:D300,{a}) |
  ROUND(AVERAGEIF(L!D1:D300,{a},L!B1:B300),6) | COUNTIF(L!B1:B300,{s}{n})
`
  .trim()
  .split(/\s*\|\s*/)

export function verify(office: Office): Promise<string[]> {
  const random = new Random(3)
  const list = Array.from(
    { length: ROWS },
    (_, row) => `<row r="${row + 1}">${KINDS.map((kind, at) => cell(kind(random, row), row, at)).join('')}</row>`,
  )
  const formulas = Array.from({ length: FORMULAS }, () =>
    random.pick(PATTERNS).replace(/\{(\w)\}/g, (_, part: string) => PARTS[part]!(random)),
  )
  const rows = formulas.map((formula, row) => `<row r="${row + 1}">${formulaCell(row, 0, formula)}</row>`)
  return differentResults({ sheets: { F: rows.join(''), L: list.join('') } }, 'F', 0, formulas, office)
}

function cell(value: string | number | undefined, row: number, column: number): string {
  const address = `${'ABCDEF'[column]}${row + 1}`
  if (value === undefined) return ''
  if (typeof value === 'number') return `<c r="${address}"><v>${value}</v></c>`
  if (value.startsWith('=')) return `<c r="${address}"><f>${escapeXmlText(value.slice(1))}</f></c>`
  return `<c r="${address}" t="inlineStr"><is><t>${value}</t></is></c>`
}
