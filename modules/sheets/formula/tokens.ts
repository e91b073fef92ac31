// A formula in the making, cut into pieces. It begins with "=" and may be unfinished anywhere.

import { argumentCounts } from './functions'

export interface Token {
  kind: 'space' | 'text' | 'number' | 'error' | 'function' | 'word' | 'operator' | 'separator' | 'open' | 'close' | 'unknown'
  from: number
  to: number
}

const PIECES: readonly [Token['kind'], RegExp][] = [
  ['space', /\s+/y],
  ['text', /"(?:[^"]|"")*"?/y],
  ['error', /#(?:N\/A|DIV\/0!|VALUE!|REF!|NAME\?|NUM!|NULL!|SPILL!|CALC!)/iy],
  ['function', /[\p{L}_][\p{L}\p{N}_.]*(?=\()/uy],
  // Cells, names, columns of tables and sheets before "!", with what binds them together.
  ['word', /(?:'(?:[^']|'')*'?!?|\[(?:[^[\]']|'.|\[(?:[^\]']|'.)*\])*\]?|[\p{L}_$\\][\p{L}\p{N}_.$\\]*(?:!|(?=\[))?|\$?\d+:\$?\d+)+#?/uy],
  ['number', /(?:\d+\.?\d*|\.\d+)(?:E[+-]?\d+)?/iy],
  ['operator', /<=|>=|<>|[-+*/^&=<>%:@#]/y],
  ['separator', /[,;]/y],
  ['open', /[({]/y],
  ['close', /[)}]/y],
]

export function formulaTokens(text: string): Token[] {
  const tokens: Token[] = []
  for (let at = text.startsWith('=') ? 1 : 0; at < text.length;) {
    const token = tokenAt(text, at)
    tokens.push(token)
    at = token.to
  }
  return tokens
}

/** Whether a reference can stand here, so that a click on a cell writes one. */
export function takesReference(text: string, caret: number): boolean {
  if (!text.startsWith('=') || caret === 0) return false
  const before = formulaTokens(text.slice(0, caret)).filter(({ kind }) => kind !== 'space')
  const last = before.at(-1)
  const next = formulaTokens(text).find(({ from, kind }) => from >= caret && kind !== 'space')
  if (next && !['operator', 'separator', 'close'].includes(next.kind)) return false
  return !last || last.kind === 'operator' || last.kind === 'separator' || last.kind === 'open'
}

export interface Call {
  name: string
  /** Where the name begins. */
  from: number
  /** Which argument the caret is in, from 0. */
  argument: number
}

/** The innermost function call around the caret. */
export function callAt(text: string, caret: number): Call | undefined {
  const open: (Call | undefined)[] = []
  let name: Token | undefined
  for (const token of formulaTokens(text.slice(0, caret))) {
    if (token.kind === 'open') open.push(name && { name: text.slice(name.from, name.to).toUpperCase(), from: name.from, argument: 0 })
    else if (token.kind === 'close') open.pop()
    else if (token.kind === 'separator' && open.at(-1)) open.at(-1)!.argument++
    name = token.kind === 'function' ? token : undefined
  }
  return open.findLast(call => call !== undefined)
}

/** The beginning of a function's name, or of a name, that ends at the caret. */
export function wordBefore(text: string, caret: number): { from: number; word: string } | undefined {
  if (!text.startsWith('=')) return undefined
  const last = formulaTokens(text.slice(0, caret)).at(-1)
  const word = last?.kind === 'word' ? text.slice(last.from, caret) : ''
  return /^[\p{L}_][\p{L}\p{N}_.]*$/u.test(word) ? { from: last!.from, word } : undefined
}

export type FormulaFault =
  | 'text-open'
  | 'bracket-open'
  | 'bracket-extra'
  | 'value-missing'
  | 'operator-missing'
  | 'arguments-few'
  | 'arguments-many'
  | 'sheet-unknown'
  | 'column-unknown'
  | 'unknown'

/** What keeps a formula from being one, and where. Undefined when it can be calculated, whatever comes of it. */
export function faultOf(text: string): { fault: FormulaFault; at: number } | undefined {
  /** Only the arguments of a function may be left out. */
  const open: (Token & { isCall: boolean })[] = []
  /** A value must come next. */
  let isWanting = true
  let last: Token | undefined
  for (const token of formulaTokens(text)) {
    const { kind, from, to } = token
    const piece = text.slice(from, to)
    if (kind === 'space') continue
    if (kind === 'unknown') return { fault: 'unknown', at: from }
    if (kind === 'text' && !/^"(?:[^"]|"")*"$/.test(piece)) return { fault: 'text-open', at: from }
    if (kind === 'open') {
      if (!isWanting && last?.kind !== 'function') return { fault: 'operator-missing', at: from }
      open.push({ ...token, isCall: last?.kind === 'function' })
      isWanting = true
    } else if (kind === 'close') {
      const pair = open.pop()
      if (!pair || (text[pair.from] === '(') !== (piece === ')')) return { fault: 'bracket-extra', at: from }
      if (isWanting && (last?.kind === 'operator' || !pair.isCall)) return { fault: 'value-missing', at: from }
      isWanting = false
    } else if (kind === 'separator') {
      if (open.length === 0) return { fault: 'unknown', at: from }
      if (isWanting && (last?.kind === 'operator' || !open.at(-1)!.isCall)) return { fault: 'value-missing', at: from }
      isWanting = true
    } else if (kind === 'operator') {
      const isSign = /^[-+@]$/.test(piece)
      if (isWanting && !isSign) return { fault: 'value-missing', at: from }
      isWanting = piece !== '%' && piece !== '#'
    } else {
      // Two references with a blank between them mean the cells that they share.
      if (!isWanting && !(kind === 'word' && last?.kind === 'word')) return { fault: 'operator-missing', at: from }
      isWanting = kind === 'function'
    }
    const around = open.at(-1)
    if (around && text[around.from] === '{' && !isInList(kind, piece)) return { fault: 'unknown', at: from }
    last = token
  }
  if (isWanting && last?.kind !== 'open') return { fault: 'value-missing', at: text.length }
  return open.length > 0 ? { fault: 'bracket-open', at: text.length } : argumentFault(text)
}

/** A list in braces holds values alone: none is calculated. */
function isInList(kind: Token['kind'], piece: string): boolean {
  return ['text', 'number', 'error', 'separator'].includes(kind) || /^(?:[-+{]|TRUE|FALSE)$/i.test(piece)
}

/** What is wrong with the arguments of a formula whose brackets are right. */
function argumentFault(text: string): { fault: FormulaFault; at: number } | undefined {
  const calls: { name?: string; count: number }[] = []
  let last: Token | undefined
  for (const token of formulaTokens(text)) {
    if (token.kind === 'space') continue
    const call = calls.at(-1)
    if (token.kind === 'open') calls.push({ count: 0, ...(last?.kind === 'function' && { name: text.slice(last.from, last.to) }) })
    else if (token.kind === 'separator' && call) call.count++
    else if (token.kind === 'close' && call) {
      calls.pop()
      const count = last?.kind === 'open' ? 0 : call.count + 1
      const { least, most } = (call.name !== undefined && argumentCounts(call.name)) || { least: 0, most: Infinity }
      if (count < least) return { fault: 'arguments-few', at: token.from }
      if (count > most) return { fault: 'arguments-many', at: token.from }
    }
    last = token
  }
  return undefined
}

/** Closes what can be closed without a doubt. */
export function finished(text: string): string {
  const written = text.trimEnd()
  if (faultOf(written)?.fault !== 'bracket-open') return written
  const open = formulaTokens(written).reduce<Token[]>((stack, token) => {
    if (token.kind === 'open') stack.push(token)
    if (token.kind === 'close') stack.pop()
    return stack
  }, [])
  // All at once: behind a name whose quote is still open, no bracket ever closes anything.
  return written + open.toReversed().reduce((closing, { from }) => closing + (written[from] === '{' ? '}' : ')'), '')
}

function tokenAt(text: string, from: number): Token {
  for (const [kind, pattern] of PIECES) {
    pattern.lastIndex = from
    const found = pattern.exec(text)
    if (found && found[0] !== '') return { kind, from, to: pattern.lastIndex }
  }
  return { kind: 'unknown', from, to: from + 1 }
}
