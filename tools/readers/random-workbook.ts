// Small workbooks of numbers, formulas of every form, and rules: the same one for the same seed.

import { escapeXmlText } from '../../main/office-graphics/xml'
import { workbookOf, type CellText } from './xlsx'
import type { Random } from './random'

export const RANDOM_SHEETS = ['Data', 'Other sheet', "It's"]
export const ROWS = 12
/** Formulas stand right of the numbers, so that none uses another. */
export const NUMBER_COLUMNS = 4
const QUALIFIERS = ['Data!', 'data!', "'Other sheet'!", "'It''s'!"]

/** "movable": few formulas, none of them over a stretch of rows, and no rules. Hardly any row could be moved otherwise. */
export type FormulaKind = 'any' | 'movable'

export async function randomWorkbook(random: Random, kind: FormulaKind): Promise<Uint8Array> {
  const sheets = Object.fromEntries(
    RANDOM_SHEETS.map(name => [name, { rows: randomRows(random, kind), after: kind === 'movable' ? '' : randomRules(random) }]),
  )
  return workbookOf(
    {
      ...sheets,
      Sales: {
        rows: [
          ['Q1', 'Q2'],
          [1, 2],
          [3, 4],
        ],
        table: { name: 'Sales', ref: 'A1:B3', columns: ['Q1', 'Q2'] },
      },
    },
    { Rate: 'Data!$B$3', Area: "'Other sheet'!$A$2:$C$6", YTD2024: 'Data!$A$6' },
  )
}

function randomRows(random: Random, kind: FormulaKind): CellText[][] {
  const shared = { from: random.below(kind === 'movable' ? 4 * ROWS : 4), formula: randomFormula(random, kind, 5) }
  return Array.from({ length: ROWS }, (_, row) => {
    const numbers = Array.from({ length: NUMBER_COLUMNS }, () => random.below(100))
    const isShared = row >= shared.from && row < shared.from + 5
    const group =
      row === shared.from
        ? `<f t="shared" si="0" ref="F${row + 1}:F${row + 5}">${escapeXmlText(shared.formula)}</f>`
        : '<f t="shared" si="0"/>'
    const array = `<f t="array" ref="G${row + 1}">${escapeXmlText(randomFormula(random, kind, 0))}</f>`
    return [
      ...numbers,
      random.below(kind === 'movable' ? 9 : 4) === 0 ? `=${randomFormula(random, kind, 0)}` : 0,
      isShared ? group : 0,
      random.below(12) === 0 ? array : 0,
    ]
  })
}

/**
 * Copies of the formula may stand up to `below` rows further down. Ranges run forwards: written the other way, the office program
 * mixes up their "$".
 */
function randomFormula(random: Random, kind: FormulaKind, below: number): string {
  const mark = (): string => random.pick(['', '$'])
  const column = (at: number): string => mark() + 'ABCD'[at]!
  const row = (at: number): string => mark() + String(at + 1)
  const cell = (): string => column(random.below(NUMBER_COLUMNS)) + row(random.below(ROWS - below))
  const span = (write: (at: number) => string, last: number): [string, string] => {
    const from = random.below(last)
    return [write(from), write(from + random.below(last - from))]
  }
  const range = (): string => {
    const [left, right] = span(column, NUMBER_COLUMNS)
    // Rows that are both fixed or both not: copies of others may run backwards.
    const [top, bottom] = span(String, ROWS - below)
    const fixed = mark()
    return `${left}${fixed}${Number(top) + 1}:${right}${fixed}${Number(bottom) + 1}`
  }
  const sheet = random.pick(['', '', ...QUALIFIERS])
  const anywhere = [
    cell,
    () => sheet + cell(),
    () => `SUM(${sheet}${span(column, NUMBER_COLUMNS).join(':')})`,
    () => `LOG10(${cell()})&"A5 B$6"`,
  ]
  const bound = [
    () => `SUM(${sheet}${range()})`,
    () => `SUM(${sheet}${range()})`,
    () => `SUM(${random.pick(QUALIFIERS)}${span(at => `$${at + 1}`, ROWS).join(':')})`,
    () => `SUM((${cell()},${sheet}${range()}))`,
    () => `SUM(OFFSET(${cell()},1,1):${cell()})`,
    () => `SUM(${cell()}:INDEX(${sheet}${range()},1))`,
    () => 'Rate*2+YTD2024+SUM(Area)',
    () => 'SUM(Sales[Q1])',
  ]
  const term = random.pick(kind === 'movable' ? anywhere : [...anywhere, ...bound])()
  return random.below(3) === 0 ? `${term}+${randomFormula(random, kind, below)}` : term
}

function randomRules(random: Random): string {
  const area = (): { from: number; ref: string } => {
    const from = 1 + random.below(8)
    const column = random.pick(['A', 'B', 'C'])
    return { from, ref: `${column}${from}:D${from + 1 + random.below(4)}` }
  }
  const format = area()
  const validation = area()
  return [
    `<mergeCells count="1"><mergeCell ref="${area().ref}"/></mergeCells>`,
    `<conditionalFormatting sqref="${format.ref}"><cfRule type="expression" priority="1"><formula>$A${format.from}&gt;$B$2</formula></cfRule></conditionalFormatting>`,
    `<dataValidations count="1"><dataValidation type="custom" sqref="${validation.ref}"><formula1>Data!$B$${validation.from}&gt;1</formula1></dataValidation></dataValidations>`,
  ].join('')
}
