// What lawyers work out of a table of fees: deadlines, interest, sums by client. First formulas that have gone wrong before, then others
// that are put together at random.

import { Random } from '../readers/random'
import { differentResults, formulaCell } from '../readers/calculated'
import type { Office } from '../readers/office'

type Value = string | number | undefined

/** Client, matter, day, hours, rate, state, amount and a note; some cells are empty. */
const FEES: readonly (readonly Value[])[] = [
  ['Client', 'Matter', 'Day', 'Hours', 'Rate', 'State', 'Amount', 'Note'],
  ['Silva', 'Lease', 45_306, 2.5, 180, 'paid', 450, 'a*b'],
  ['Costa', 'Merger', 45_351, 1.25, 220.5, 'open', 275.63, 'what?'],
  ['Silva', 'Lease', 45_382, 3, 180, 'open', 540],
  ['Müller', 'Dispute', 45_657, 0.1, 250, 'paid', 25, 'x'],
  ['costa', 'Merger', 45_658, 4.75, 220.5, 'Paid', 1047.38, 'late'],
  ['Ng', 'Will', 45_107, 1, 99.99, 'open', 99.99, 'x'],
  ['Silva', 'Dispute', undefined, undefined, 180, 'void', undefined, 'y'],
  ['Álvares', 'Lease', 45_716, 6, 150, 'open', 900, 'y'],
  ['Ng', 'Will', 45_842, 2, 99.99, 'paid', 199.98, 'x'],
]
/** From an amount on: a fee, and a share. */
const SCALE = [
  [0, 50, 0.05],
  [1000, 120, 0.04],
  [5000, 300, 0.03],
  [20_000, 900, 0.025],
  [100_000, 2500, 0.01],
] as const
const HOLIDAYS = [45_292, 45_380, 45_407, 45_413, 45_651, 45_658, 45_765].map(day => [day])

const FORMULAS = patterns(`
  WORKDAY(T!C2-1,1,H!A1:A7) | WORKDAY(DATE(2024,12,24),1,H!A1:A7) | NETWORKDAYS(DATE(2024,1,1),DATE(2024,12,31),H!A1:A7) |
  IF(COUNTIF(H!A1:A7,DATE(2024,4,25))>0,"holiday","") | EOMONTH(T!C2,0)-WEEKDAY(EOMONTH(T!C2,0)-6)+1 | EDATE(DATE(2024,1,31),1) |
  DATEDIF(T!C2,T!C6,"y")&"y "&DATEDIF(T!C2,T!C6,"ym")&"m "&DATEDIF(T!C2,T!C6,"md")&"d" | DATEDIF(43465,43594,"md") |
  ROUND(T!G2*0.04*(T!C6-T!C2)/365,2) | ROUND(T!G2*0.04*YEARFRAC(T!C2,T!C6,3),2) | DAYS360(T!C2,T!C6) | YEARFRAC(T!C6,T!C2,1) |
  SUMPRODUCT((30000>S!A1:A5)*(30000-S!A1:A5)*{0.05;-0.01;-0.01;-0.005;-0.015}) | VLOOKUP(7500,S!A1:C5,3) | LOOKUP(7500,S!A1:A5,S!B1:B5) |
  SUMIFS(T!G2:G10,T!F2:F10,"<>paid") | SUMIFS(T!G2:G10,T!H2:H10,"<>x") | SUMIFS(T!G2:G10,T!H2:H10,"<>x",T!A2:A10,"<>"&T!A2) |
  COUNTIF(T!H2:H10,"<>x*") | COUNTIF(T!G2:G10,"<>open") | SUMIF(T!A2:A10,"Silva",T!G2) | AVERAGEIF(T!H2:H10,"<>x",T!G2:G10) |
  SUMIFS(T!G2:G10,T!C2:C10,">="&DATE(2024,1,1),T!C2:C10,"<"&DATE(2025,1,1)) | COUNTIFS(T!C2:C10,"") | SUMIF(T!A:A,"c*",T!G:G) |
  LOOKUP(2,1/(T!A2:A10="Silva"),T!B2:B10) | INDEX(T!A1:H10,MATCH("Ng",T!A1:A10,0),MATCH("Amount",T!A1:H1,0)) | VLOOKUP(T!G8,T!A2:G10,7,0) |
  VLOOKUP("Lease",CHOOSE({1,2},T!B2:B10,T!A2:A10),2,0) | SUMPRODUCT((YEAR(T!C2:C10)=2024)*T!G2:G10) |
  SUMPRODUCT((T!A2:A10<>"")/COUNTIF(T!A2:A10,T!A2:A10&"")) | SUMPRODUCT(SUMIF(T!A2:A10,{"Silva","Ng"},T!G2:G10)) |
  SUMPRODUCT(--(WEEKDAY(ROW(INDIRECT(T!C2&":"&T!C3)))=1)) | AGGREGATE(14,6,T!C2:C10/(T!A2:A10="Silva"),1) |
  {AVERAGE(IF(T!F2:F10="open",T!G2:G10))} | {MEDIAN(IF(T!F2:F10="open",T!G2:G10))} | {COUNT(IF(T!F2:F10="open",T!G2:G10))} |
  {TEXTJOIN(", ",TRUE,IF(T!F2:F10="open",T!A2:A10,""))} | {SUM(NETWORKDAYS(T!C2:C4,T!C3:C5))} | {SUM(YEARFRAC(T!C2:C4,T!C5))} |
  {INDEX(T!G2:G10,MATCH(1,(T!A2:A10="Silva")*(T!F2:F10="open"),0))} | {SUM(LARGE(T!G2:G10,{1,2,3}))} | {SUM(ROUND(T!G2:G10*0.23,2))} |
  TEXT(2.5,"0") | TEXT(1.005,"0.00") | TEXT(T!C2,"[$-816]d ""de"" mmmm ""de"" yyyy") | TEXT(1234.5,"#,##0.00 [$€-816]") | TEXT(0.333,"# ?/?") |
  "Due "&TEXT(WORKDAY(T!C2,10,H!A1:A7),"dd/mm/yyyy")&": "&TEXT(SUM(T!G2:G4),"#,##0.00") | "Share "&0.3*3 | T!D2-T!D4+0.5 | 1.1+2.2-3.3
`)

const MIXED = 600
const DEPTH = 3

export function verify(office: Office): Promise<string[]> {
  const random = new Random(1)
  const mixed = Array.from({ length: MIXED }, () => random.pick([number, number, text, condition])(random, DEPTH))
  const formulas = [...FORMULAS, ...mixed]
  const rows = formulas.map((formula, row) => `<row r="${row + 1}">${formulaCell(row, 0, formula)}</row>`).join('')
  return differentResults({ sheets: { F: rows, T: sheetOf(FEES), S: sheetOf(SCALE), H: sheetOf(HOLIDAYS) } }, 'F', 0, formulas, office)
}

type Part = (random: Random, depth: number) => string

const amount: Part = random => random.pick(['T!D2', 'T!E3', 'T!G4', 'T!G6', 'S!C2', 'S!A3', 'T!G8', '3', '0.5', '12', '1.1'])
const day: Part = random => random.pick(['T!C2', 'T!C4', 'T!C6', 'DATE(2024,2,29)'])
const word: Part = random => random.pick(['T!A2', 'T!A5', 'T!F3', 'T!B2', '"Lisboa"', '"a-b"'])
const range: Part = random => random.pick(['T!G2:G10', 'T!D2:D10', 'T!E2:E10', 'S!A1:A5'])

/** Letters in braces stand for parts: numbers, texts, conditions, amounts, days, words and ranges. */
const NUMBERS = patterns(`
  {n}+{n} | {n}-{n} | ({n}-{n})*{n} | {n}*{n} | -{a}+{n} | {n}% | ROUND({n},2) | IF({c},{n},{n}) | SUM({r},{n}) | MAX({n},{n}) | MIN({n},{r}) |
  SUMIF(T!A2:A10,{w},T!G2:G10) | SUMIFS(T!G2:G10,T!F2:F10,"<>paid",T!E2:E10,">"&{a}) | COUNTIF({r},">"&{n}) | YEAR({d})-{n} | ({d}-{d})/7 | LEN({t})
`)
const TEXTS = patterns(`
  {t}&"-"&{t} | LEFT({t},2) | UPPER({t}) | TEXT({n},"#,##0.00") | TEXT({d},"dd/mm/yyyy") | IF({c},{t},{t}) | SUBSTITUTE({t},"a","o")
`)
const CONDITIONS = patterns('{n}>{n} | {n}<={n} | {t}={t} | AND({n}>1,{n}<500) | {d}<{d}')
const PARTS: Record<string, Part> = { n: number, t: text, c: condition, a: amount, d: day, w: word, r: range }

function number(random: Random, depth: number): string {
  return depth === 0 ? amount(random, 0) : filled(random, NUMBERS, depth)
}

function text(random: Random, depth: number): string {
  return depth === 0 ? word(random, 0) : filled(random, TEXTS, depth)
}

function condition(random: Random, depth: number): string {
  return filled(random, CONDITIONS, Math.max(depth, 1))
}

function patterns(text: string): string[] {
  return text.trim().split(/\s*\|\s*/)
}

function filled(random: Random, possible: readonly string[], depth: number): string {
  return random.pick(possible).replace(/\{(\w)\}/g, (_, part: string) => PARTS[part]!(random, depth - 1))
}

function sheetOf(rows: readonly (readonly Value[])[]): string {
  const cell = (value: Value, address: string): string => {
    if (value === undefined) return ''
    return typeof value === 'number' ? `<c r="${address}"><v>${value}</v></c>` : `<c r="${address}" t="str"><v>${value}</v></c>`
  }
  return rows
    .map((row, at) => `<row r="${at + 1}">${row.map((value, column) => cell(value, `${'ABCDEFGH'[column]}${at + 1}`)).join('')}</row>`)
    .join('')
}
