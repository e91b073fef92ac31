// What people type in their languages: dates, decimals and conditions in random cells and formulas. Another program, which speaks the same
// language, opens the saved workbook and has to come to the results that our screen shows.

import { readFileSync } from 'node:fs'
import type { Lang } from '../../common'
import type { CellScalar } from '../../main/xlsx/contract'
import { formatValue, valueWriting } from '../../main/xlsx/number-format'
import { openSheetsDesk, type SheetsTab } from '../../test/fakes/sheets-desk'
import { saveOf } from '../../test/fakes/save-request'
import { typedAs } from '../../test/fakes/typed-workbook'
import { buildXlsx } from '../../test/fakes/xlsx'
import { Office, isSameValue } from '../readers/office'
import { Random } from '../readers/random'

interface Writer {
  name: string
  language: Lang
  /** The language of his system, and of the other program. */
  locale: string
  shortDate: string
}

const WRITERS: readonly Writer[] = [
  { name: 'American', language: 'en', locale: 'en-US', shortDate: 'm/d/yyyy' },
  { name: 'British', language: 'en', locale: 'en-GB', shortDate: 'dd/mm/yyyy' },
  { name: 'Portuguese', language: 'pt', locale: 'pt-BR', shortDate: 'dd/mm/yyyy' },
  { name: 'German', language: 'de', locale: 'de-DE', shortDate: 'd.m.yyyy' },
]
/** For each of them. */
const FORMULAS = 1250
const ROWS = 60
const FIRST_DAY = 45_300
const MOST_TOLD = 12
const RESULTS = 7

export async function verify(): Promise<string[]> {
  const problems: string[] = []
  for (const writer of WRITERS) problems.push(...(await differencesFor(writer)))
  return problems
}

async function differencesFor(writer: Writer): Promise<string[]> {
  const { name, language, locale, shortDate } = writer
  const desk = await openSheetsDesk(language)
  const office = new Office(locale)
  try {
    Object.assign(desk.runtime.desktop, { locale })
    const path = desk.file('typed.xlsx', await buildXlsx({ sheets: { Data: '' } }))
    const tab = await desk.openTab(path)
    const file = await tab.ask('openWorkbook')
    const sheetId = file.sheets[0]!.id
    const { columns, formulas } = randomWorkbook(new Random(7), writer)
    const typed = [...columns.entries(), [RESULTS, formulas] as const].flatMap(([column, texts]) =>
      texts.map((text, row) => ({ sheetId, row, column, ...typedAs(text, shortDate) })),
    )
    const range = { startRow: 0, endRow: formulas.length - 1, startColumn: RESULTS, endColumn: RESULTS }
    const resultsIn = async (tab: SheetsTab, sessionId: string, edits: typeof typed): Promise<Map<number, string | number>> => {
      const inputs = edits.map(({ row, column, value, formula }) => ({ sheetId, row, column, input: inputOf(value, formula) }))
      const { cells } = await tab.ask('recalculate', { sessionId, edits: inputs, reads: [{ sheetId, range }] })
      return new Map(cells.map(cell => [cell.row, cell.number ?? cell.formatted]))
    }
    const onScreen = await resultsIn(tab, file.sessionId, typed)
    const edits = typed.map(({ row, column, value, formula, numberFormat }) => ({
      sheetId,
      row,
      column,
      writeValue: true,
      value,
      ...(formula !== undefined && { formula }),
      ...(numberFormat && { style: { numberFormat } }),
    }))
    await tab.ask('save', saveOf(file, { edits }), true)
    const bytes = readFileSync(path)
    const again = await desk.openTab(desk.file('saved.xlsx', bytes))
    const inFile = await resultsIn(again, (await again.ask('openWorkbook')).sessionId, [])
    const { Data: expected } = await office.cellsOf(bytes, 'xlsx')
    return [...compared(`${name}, typed`, formulas, onScreen, expected!), ...compared(`${name}, saved`, formulas, inFile, expected!)]
  } finally {
    office.close()
    await desk.dispose()
  }
}

/** Wrong numbers and texts. What only one side takes for a date or a number is told on the screen. */
function compared(
  name: string,
  formulas: readonly string[],
  ours: ReadonlyMap<number, string | number>,
  theirs: readonly (readonly (string | number | null)[])[],
): string[] {
  const refused: string[] = []
  const wrong: string[] = []
  for (const [row, formula] of formulas.entries()) {
    const [value, expected] = [ours.get(row) ?? '', theirs[row]![RESULTS]!]
    const isError = typeof value === 'string' && /^#(?:N\/A|[A-Z0-9/]+[!?])$/.test(value)
    if (isError !== (expected === null)) refused.push(`${formula} is ${value} instead of ${expected}`)
    else if (!isError && !isSameValue(expected, value)) wrong.push(`${name}: ${formula} is ${value} instead of ${expected}`)
  }
  console.log(`  ${name}: ${formulas.length - refused.length - wrong.length} alike, ${refused.length} that only one side calculates`)
  for (const line of refused.slice(0, MOST_TOLD)) console.log(`    ${line}`)
  return wrong.slice(0, MOST_TOLD)
}

function inputOf(value: CellScalar, formula: string | undefined): string {
  if (formula !== undefined) return `=${formula}`
  return typeof value === 'string' ? `'${value}` : String(value ?? '')
}

interface Typing {
  random: Random
  number: (value: number) => string
  date: (serial: number) => string
  /** The code of a number format. */
  code: (english: string) => string
}

/** Dates, amounts, states, amounts as texts, conditions, dates as texts. */
function randomWorkbook(random: Random, { language, shortDate }: Writer): { columns: string[][]; formulas: string[] } {
  const { separators } = valueWriting(language, shortDate)
  const written = (code: string) => (value: number) => formatValue(value, code, { separators, locale: language })
  const [plain, grouped, whole, date] = [written('0.##'), written('#,##0.00'), written('#,##0'), written(shortDate)]
  const number = (value: number): string => (random.below(3) === 0 ? grouped(value) : plain(value).replace(/\D$/, ''))
  const code = (english: string): string =>
    separators.decimal === ',' ? english.replaceAll(/[.,]/g, sign => (sign === '.' ? ',' : '.')) : english
  const typing: Typing = { random, number, date, code }
  const rows = Array.from({ length: ROWS }, () => [
    date(day(random)),
    number(amount(random)),
    random.pick(['paid', 'open', 'void', 'Silva, Lda', '']),
    `'${random.pick([grouped, whole])(amount(random))}`,
    condition(typing, random.pick(['A', 'B'])),
    `'${date(day(random))}`,
  ])
  const columns = rows[0]!.map((_, column) => rows.map(row => row[column]!))
  return { columns, formulas: Array.from({ length: FORMULAS }, () => `=${random.pick(KINDS)(typing)}`) }
}

const day = (random: Random): number => FIRST_DAY + random.below(700)
const amount = (random: Random): number =>
  random.pick([0.5, 1, 1.25, 12.5, 99.99, 1000, 1000.5, 1234.56, 20_000.75]) * (1 + random.below(3))
const row = (random: Random): number => 1 + random.below(ROWS)
const range = (column: string): string => `$${column}$1:$${column}$${ROWS}`

function condition({ random, number, date }: Typing, column: string): string {
  const sign = random.pick(['>', '<', '>=', '<=', '', '<>'])
  return sign + (column === 'A' ? date(day(random)) : number(amount(random)))
}

/** In quotes, made of a cell, or in one. */
function criterion(typing: Typing, column: string): string {
  const { random } = typing
  const sign = random.pick(['>', '<', '>=', '<='])
  return random.pick([
    () => `"${condition(typing, column)}"`,
    () => `"${condition(typing, column)}"`,
    () => `"${sign}"&${column}${row(random)}`,
    () => `"${sign}"&${column === 'A' ? 'F' : 'D'}${row(random)}`,
    () => `E${row(random)}`,
  ])()
}

const KINDS: readonly ((typing: Typing) => string)[] = [
  typing => `SUMIFS(${range('B')},${range('A')},${criterion(typing, 'A')},${range('B')},${criterion(typing, 'B')})`,
  typing => `SUMIFS(${range('B')},${range('C')},"paid",${range('A')},${criterion(typing, 'A')})`,
  typing => `COUNTIFS(${range('A')},${criterion(typing, 'A')},${range('B')},${criterion(typing, 'B')})`,
  typing => `COUNTIF(${range('B')},${criterion(typing, 'B')})`,
  typing => `SUMIF(${range('A')},${criterion(typing, 'A')},${range('B')})`,
  typing => `${typing.random.pick(['MAXIFS', 'MINIFS', 'AVERAGEIFS'])}(${range('B')},${range('A')},${criterion(typing, 'A')})`,
  typing => `SUMPRODUCT((${range('A')}>=DATEVALUE("${typing.date(day(typing.random))}"))*${range('B')})`,
  ({ random, number }) => `VALUE("${number(amount(random))}")+D${row(random)}*2`,
  ({ random, date }) => `DATEVALUE("${date(day(random))}")-DATEVALUE(F${row(random)})`,
  ({ random, date }) => `"${date(day(random))}"+${random.below(30)}`,
  ({ random, date }) =>
    `${random.pick(['YEAR', 'MONTH', 'DAY'])}(${random.pick([`"${date(day(random))}"`, `F${row(random)}`, `A${row(random)}`])})`,
  ({ random }) => `"Total: "&B${row(random)}&"/"&ROUND(B${row(random)}/3,${random.below(4)})`,
  ({ random }) => `${random.pick(['LEN', 'UPPER', 'TRIM'])}(B${row(random)}*1.5)&LEFT(B${row(random)},3)`,
  ({ random }) => `IF(B${row(random)}>${amount(random)},EDATE(A${row(random)},${random.below(9)}),B${row(random)}*0.23)`,
  ({ random }) => `TEXTJOIN("; ",TRUE,C${row(random)},"",B${row(random)})&CONCATENATE(B${row(random)},C1)`,
  ({ random, code }) =>
    `TEXT(B${row(random)},"${code(random.pick(['0.00', '#,##0.00', '#,##0', '0%']))}")&"/"&TEXT(D${row(random)},"${code('0.0')}")`,
  ({ random }) => `FIXED(B${row(random)}*10,${random.below(3)})&TEXT(A${row(random)},"0")`,
]
