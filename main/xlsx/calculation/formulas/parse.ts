// Reads a formula as a tree.

import { LAST_COLUMN, LAST_ROW } from '../../contract'
import { lettersToColumn, unquoteSheetName, withoutFutureFunctionMarkers } from '../../package'
import { Fail } from '../values'
import { readTableReference } from './table-text'
import { readTokens, type Token } from './tokens'
import { NOTHING, RELATIVE, UnreadableFormula, type Node, type Reference } from './tree'

/** Where a formula stands. */
export interface Home {
  /**
   * Counts from 0: `cornerOf` takes 1 off a written row before this is subtracted from it.
   */
  row: number
  column: number
}

/** The formula without "=". */
interface Reading {
  tokens: readonly Token[]
  /**
   * The next token that nobody has read yet. All readers share this one object and only move `at`
   * forward, so a token that is taken cannot be given back.
   */
  at: number
  home: Home
  depth: number
}

/**
 * The larger number binds tighter. A sign that is missing here, such as `)`, `,` or `}`, ends an
 * expression and stays for the caller.
 */
const BINDS: Record<string, number> = {
  '=': 1,
  '<>': 1,
  '<': 1,
  '>': 1,
  '<=': 1,
  '>=': 1,
  '&': 2,
  '+': 3,
  '-': 3,
  '*': 4,
  '/': 4,
  '^': 5,
}
/** Nobody writes so many parentheses, and each takes some of the stack. */
const MOST_DEPTH = 300
/**
 * Kinds that can begin an area behind a blank. A number or a text there is left unread, so `A1 5`
 * is refused by `parseFormula`.
 */
const STARTS_OPERAND: readonly Token['kind'][] = ['sheet', 'cell', 'columns', 'rows', 'name']
const IS_AREA = new Set<Node['kind']>(['reference', 'table', 'name', 'call', 'areas', 'results'])
/** Functions that files have in the place of signs. */
const SIGNS_AS_FUNCTIONS: Record<string, 'single' | 'results'> = { SINGLE: 'single', ANCHORARRAY: 'results' }

/**
 * Goes down from the loosest binding to the tightest: `readExpression`, `readSigned`,
 * `readJoined`, `readRange`, `readOperand`. The last one calls `readExpression` again for what
 * stands in parentheses, arguments and lists.
 */
export function parseFormula(formula: string, home: Home): Node {
  const reading: Reading = { tokens: readTokens(withoutFutureFunctionMarkers(formula)), at: 0, home, depth: 0 }
  const tree = readExpression(reading, 1)
  // An expression ends at the first sign that it does not know, as in `1)`. Without this check the
  // rest would be dropped silently.
  const left = reading.tokens[reading.at]
  if (left) throw new UnreadableFormula(left.text)
  return tree
}

/**
 * Takes signs that bind at least as much as `least`. In `1+2*3` the right side of `+` (3) is read
 * with `least` 4, so it takes `*` (4) along. In `1-2-3` it stops at the second `-` (3), and the
 * loop makes (1-2)-3 of it; `2^3^2` is (2^3)^2 = 64 likewise.
 */
function readExpression(reading: Reading, least: number): Node {
  // Right sides count too, but only while they are read, so a long `1+1+1` does not come near the
  // limit.
  if (++reading.depth > MOST_DEPTH) throw new UnreadableFormula('too many parentheses')
  let left = readSigned(reading)
  for (;;) {
    const token = reading.tokens[reading.at]
    const binds = token?.kind === 'sign' ? BINDS[token.text] : undefined
    if (binds === undefined || binds < least) break
    reading.at++
    left = { kind: 'operation', sign: token!.text, left, right: readExpression(reading, binds + 1) }
  }
  reading.depth--
  return left
}

/** A sign before a value binds more than all others: `-2^2` is 4. */
function readSigned(reading: Reading): Node {
  // Signs are gathered first and laid around the value afterwards: "@" innermost, then "%", then
  // the minus, so `-5%` is the negation of 5%.
  let negations = 0
  let isSingle = false
  // A plus is skipped. Other signs, such as `(` and `{`, may begin the value itself, so they are
  // left for `readOperand`.
  for (; reading.tokens[reading.at]?.kind === 'sign'; reading.at++) {
    const { text } = reading.tokens[reading.at]!
    if (text === '-') negations++
    else if (text === '@') isSingle = true
    else if (text !== '+') break
  }
  let node = readJoined(reading)
  if (isSingle) node = { kind: 'single', of: node }
  while (takes(reading, '%')) node = { kind: 'percent', of: node }
  // Twice makes a number of a text or a truth value.
  for (let at = 0; at < Math.min(negations, 2 - (negations % 2)); at++) node = { kind: 'negation', of: node }
  return node
}

/** Areas that have a blank between them: what they have in common. */
function readJoined(reading: Reading): Node {
  let node = readRange(reading)
  for (;;) {
    const token = reading.tokens[reading.at]
    // In `A1 +B1` the next token is a plus, which begins no area, so the blank there means
    // nothing.
    const isOperand = token?.isAfterBlank && (STARTS_OPERAND.includes(token.kind) || token.text === '(')
    if (!isOperand || !IS_AREA.has(node.kind)) return node
    node = { kind: 'operation', sign: ' ', left: node, right: readRange(reading) }
  }
}

/**
 * What stands directly behind an operand binds tighter than a blank or any sign. The loop lets it
 * repeat: `LAMBDA(x,x+1)(2)` is a call that becomes `made` of an invocation, which may be called
 * again.
 */
function readRange(reading: Reading): Node {
  let node = readOperand(reading)
  for (;;) {
    if (takes(reading, ':')) {
      const end = readOperand(reading)
      // Two plain cells become one reference at once. An end that must be worked out first, as in
      // `A1:INDEX(B:B,3)`, stays an operation.
      node = joined(node, end) ?? { kind: 'operation', sign: ':', left: node, right: end }
    } else if (takes(reading, '#')) node = { kind: 'results', of: node }
    else if ((node.kind === 'call' || node.kind === 'invocation') && takes(reading, '('))
      node = { kind: 'invocation', made: node, given: readGiven(reading) }
    else return node
  }
}

/** Two cells that are written out. */
function joined(start: Node, end: Node): Reference | undefined {
  // An end without a sheet stands on that of the start, as in `S!A1:B2`. Corners are kept as
  // written, so `B2:A1` starts below its end.
  if (start.kind !== 'reference' || end.kind !== 'reference' || (end.sheet !== undefined && end.sheet !== start.sheet)) return undefined
  // A single cell has its marks for start and end alike, so half of each is taken. For `$A1:B$2`
  // the start has 1 + 4 and the end 2 + 8, which leaves 1 + 8: `startRow` and `endColumn`.
  const relative = (start.relative & (RELATIVE.startRow | RELATIVE.startColumn)) | (end.relative & (RELATIVE.endRow | RELATIVE.endColumn))
  return { ...start, endRow: end.endRow, endColumn: end.endColumn, relative }
}

function readOperand(reading: Reading): Node {
  const token = reading.tokens[reading.at++]
  if (!token) throw new UnreadableFormula('it ends too early')
  const { kind, text } = token
  if (kind === 'sheet') return readOnSheet(reading, unquoteSheetName(text.slice(0, -1)).toLowerCase())
  // An address outside the sheet, such as `A0`, is read as a name.
  if (kind === 'cell' || kind === 'columns' || kind === 'rows') return readReference(token, reading.home) ?? nameOf(text)
  if (kind === 'number') return { kind: 'constant', value: Number(text) }
  if (kind === 'text') return { kind: 'constant', value: text.slice(1, -1).replaceAll('""', '"') }
  if (kind === 'error') return readError(reading, text)
  if (kind === 'name') return readNamed(reading, text)
  if (text === '{') return readList(reading)
  if (text !== '(') throw new UnreadableFormula(text)
  // A comma in parentheses of its own joins areas, while `readGiven` parts arguments by it:
  // `F((A1,B1))` has one argument, `F(A1,B1)` two.
  const parts = [readExpression(reading, 1)]
  while (takes(reading, ',')) parts.push(readExpression(reading, 1))
  expect(reading, ')')
  return parts.length === 1 ? parts[0]! : { kind: 'areas', parts }
}

/** What a reference has lost its sheet by still stands behind it. */
function readError(reading: Reading, text: string): Node {
  const next = reading.tokens[reading.at]
  if (text === '#REF!' && next && !next.isAfterBlank && ['cell', 'columns', 'rows'].includes(next.kind)) reading.at++
  return { kind: 'constant', value: Fail.of(text) }
}

function readOnSheet(reading: Reading, sheet: string): Node {
  const token = reading.tokens[reading.at++]
  if (!token) throw new UnreadableFormula('it ends too early')
  // So files write names of the workbook itself.
  const own = sheet === '[0]' ? undefined : sheet
  const reference = readReference(token, reading.home)
  if (reference) return { ...reference, ...(own !== undefined && { sheet: own }) }
  if (token.kind === 'error') return readError(reading, token.text)
  // A cell that comes this far was refused by `readReference`, so it can only be a name.
  if (token.kind === 'name' || token.kind === 'cell') {
    if (takes(reading, '('))
      return { kind: 'call', name: (own === undefined ? token.text : `${own}!${token.text}`).toUpperCase(), given: readGiven(reading) }
    return { ...nameOf(token.text), ...(own !== undefined && { sheet: own }) }
  }
  throw new UnreadableFormula(token.text)
}

function readNamed(reading: Reading, text: string): Node {
  if (takes(reading, '(')) {
    const name = text.toUpperCase()
    const given = readGiven(reading)
    const sign = SIGNS_AS_FUNCTIONS[name]
    return sign && given.length === 1 ? { kind: sign, of: given[0]! } : { kind: 'call', name, given }
  }
  // Comes after the look for `(`, so `TRUE()` stays a call.
  if (/^(?:true|false)$/i.test(text)) return { kind: 'constant', value: text.length === 4 }
  return text.includes('[') ? readTableReference(text) : nameOf(text)
}

function nameOf(text: string): { kind: 'name'; name: string } {
  return { kind: 'name', name: text.toLowerCase() }
}

function readGiven(reading: Reading): Node[] {
  const given: Node[] = []
  if (takes(reading, ')')) return given
  do {
    const next = reading.tokens[reading.at]
    // `F(1,)` has two arguments, the second being `NOTHING`, whereas `F()` has none at all.
    given.push(next?.kind === 'sign' && ',)'.includes(next.text) ? NOTHING : readExpression(reading, 1))
  } while (takes(reading, ','))
  expect(reading, ')')
  return given
}

/**
 * `{1,2;3,4}` gives the rows 1, 2 and 3, 4. Rows of unequal length are not refused here.
 */
function readList(reading: Reading): Node {
  const rows: Node[][] = [[]]
  for (;;) {
    rows.at(-1)!.push(readExpression(reading, 1))
    if (takes(reading, ';')) rows.push([])
    else if (!takes(reading, ',')) break
  }
  expect(reading, '}')
  return { kind: 'list', rows }
}

/** Undefined for what only looks like an address: no sheet is so large. */
function readReference({ kind, text }: Token, home: Home): Reference | undefined {
  if (kind !== 'cell' && kind !== 'columns' && kind !== 'rows') return undefined
  // A single cell is an area whose end is its start.
  const [start = '', end = start] = text.split(':')
  const [first, last] = [cornerOf(start), cornerOf(end)]
  if (!first || !last) return undefined
  // An empty mark means an address without "$"; undefined means that the part is not written. So
  // the rows of `A:C` are never relative and reach from 0 to `LAST_ROW`.
  const isRelative = (mark: string | undefined): boolean => mark === ''
  let relative = 0
  if (isRelative(first.rowMark)) relative |= RELATIVE.startRow
  if (isRelative(last.rowMark)) relative |= RELATIVE.endRow
  if (isRelative(first.columnMark)) relative |= RELATIVE.startColumn
  if (isRelative(last.columnMark)) relative |= RELATIVE.endColumn
  // Relative parts are kept as distances: `B3` seen from row 9 has the `startRow` 2 - 9 = -7, and
  // `B4` seen from row 10 has 3 - 10 = -7 too. That is why both formulas can have one tree, and
  // why distances may be below 0.
  return {
    kind: 'reference',
    startRow: (first.row ?? 0) - (relative & RELATIVE.startRow ? home.row : 0),
    startColumn: (first.column ?? 0) - (relative & RELATIVE.startColumn ? home.column : 0),
    endRow: (last.row ?? LAST_ROW) - (relative & RELATIVE.endRow ? home.row : 0),
    endColumn: (last.column ?? LAST_COLUMN) - (relative & RELATIVE.endColumn ? home.column : 0),
    relative,
  }
}

function cornerOf(text: string): { row?: number; column?: number; rowMark?: string; columnMark?: string } | undefined {
  const [, columnMark, letters, rowMark, digits] = /^(?:(\$?)([A-Za-z]{1,3}))?(?:(\$?)(\d{1,7}))?$/.exec(text) ?? []
  const column = letters === undefined ? undefined : lettersToColumn(letters.toUpperCase())
  const row = digits === undefined ? undefined : Number(digits) - 1
  if ((column ?? 0) > LAST_COLUMN || (row ?? 0) > LAST_ROW || (row ?? 0) < 0) return undefined
  return { row, column, rowMark: digits === undefined ? undefined : rowMark, columnMark: letters === undefined ? undefined : columnMark }
}

/**
 * Moves on only if the sign is there, so callers can try one sign after another.
 */
function takes(reading: Reading, sign: string): boolean {
  const token = reading.tokens[reading.at]
  if (token?.kind !== 'sign' || token.text !== sign) return false
  reading.at++
  return true
}

function expect(reading: Reading, sign: string): void {
  if (!takes(reading, sign)) throw new UnreadableFormula(`"${sign}" is missing`)
}
