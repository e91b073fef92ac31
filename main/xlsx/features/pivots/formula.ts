// The language of calculated fields: numbers, fields of the source by name, the four operations and parentheses.

export type PivotFormula =
  | { kind: 'num'; value: number }
  | { kind: 'field'; name: string }
  | { kind: 'neg'; operand: PivotFormula }
  | { kind: 'bin'; op: string; left: PivotFormula; right: PivotFormula }

/** Whoever asked shows it inside a message of their own. */
export class PivotFormulaError extends Error {
  override name = 'PivotFormulaError'
}

interface Token {
  kind: 'op' | 'field' | 'num'
  text: string
}

/** A quote inside of a quoted name is doubled. */
const QUOTED = /'((?:[^']|'')*)'/y
const NUMBER = /(?:\d+(?:\.\d+)?|\.\d+)(?:e[+-]?\d+)?/iy
const BARE_NAME = /[^\s+\-*/()']+/y
const OPERATORS = '+-*/()'

/** Names are found whatever their letter case; the formula has them as the source does. */
export function parsePivotFormula(text: string, fieldNames: readonly string[]): PivotFormula {
  const tokens = tokenize(text.replace(/^\s*=/, ''))
  const fields = new Map(fieldNames.map(name => [keyOf(name), name]))
  let at = 0

  const next = (): Token => {
    const token = tokens[at++]
    if (!token) throw new PivotFormulaError('The formula ended unexpectedly.')
    return token
  }
  const isNext = (...operators: string[]): boolean => tokens[at]?.kind === 'op' && operators.includes(tokens[at]!.text)
  const chain = (operand: () => PivotFormula, ...operators: string[]): PivotFormula => {
    let left = operand()
    while (isNext(...operators)) left = { kind: 'bin', op: next().text, left, right: operand() }
    return left
  }
  const sum = (): PivotFormula => chain(product, '+', '-')
  const product = (): PivotFormula => chain(signed, '*', '/')
  const signed = (): PivotFormula => {
    if (!isNext('+', '-')) return primary()
    return next().text === '-' ? { kind: 'neg', operand: signed() } : signed()
  }
  const primary = (): PivotFormula => {
    const { kind, text: word } = next()
    if (kind === 'num') return { kind, value: Number(word) }
    if (kind === 'field') {
      const name = fields.get(keyOf(word))
      if (name === undefined) throw new PivotFormulaError(`The formula references a nonexistent field "${word}".`)
      return { kind, name }
    }
    if (word !== '(') throw new PivotFormulaError(`Unexpected "${word}" in the formula.`)
    const inner = sum()
    const end = next()
    if (end.kind !== 'op' || end.text !== ')') throw new PivotFormulaError('Unclosed parenthesis in the formula.')
    return inner
  }

  const formula = sum()
  const rest = tokens[at]
  if (rest) throw new PivotFormulaError(`The formula cannot be parsed further at "${rest.text}".`)
  return formula
}

/** One text for each formula, whatever blanks and parentheses it was typed with. It reads back as the same formula. */
export function formatPivotFormula(formula: PivotFormula): string {
  switch (formula.kind) {
    case 'num':
      return String(formula.value)
    case 'field':
      return `'${formula.name.replaceAll("'", "''")}'`
    case 'neg':
      return `(-${formatPivotFormula(formula.operand)})`
    case 'bin':
      return `(${formatPivotFormula(formula.left)}${formula.op}${formatPivotFormula(formula.right)})`
  }
}

function tokenize(text: string): Token[] {
  const tokens: Token[] = []
  let at = 0
  const take = (pattern: RegExp): RegExpExecArray | null => {
    pattern.lastIndex = at
    const found = pattern.exec(text)
    if (found) at = pattern.lastIndex
    return found
  }
  while (at < text.length) {
    const character = text[at]!
    if (character.trim() === '') at++
    else if (OPERATORS.includes(character)) tokens.push({ kind: 'op', text: text[at++]! })
    else if (character === "'") {
      const name = take(QUOTED)?.[1]!.replaceAll("''", "'").trim()
      if (name === undefined) throw new PivotFormulaError('Unclosed quote in the formula.')
      if (name === '') throw new PivotFormulaError('The formula references an empty field name.')
      tokens.push({ kind: 'field', text: name })
    } else if (/[\d.]/.test(character)) {
      const start = at
      const number = take(NUMBER)?.[0]
      if (number === undefined || !Number.isFinite(Number(number))) {
        throw new PivotFormulaError(`Cannot parse a number in the formula: "${text.slice(start, start + 8)}"`)
      }
      tokens.push({ kind: 'num', text: number })
    } else tokens.push({ kind: 'field', text: take(BARE_NAME)![0] })
  }
  return tokens
}

/** Names of fields that differ in nothing else than their letter case are one. */
export function keyOf(name: string): string {
  return name.trim().toLowerCase()
}
