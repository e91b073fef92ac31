// The words and signs of a formula.

import { UnreadableFormula } from './tree'

export type TokenKind = 'text' | 'error' | 'sheet' | 'cell' | 'columns' | 'rows' | 'number' | 'name' | 'sign'

export interface Token {
  kind: TokenKind
  text: string
  /** A blank between two areas means what they have in common. */
  isAfterBlank: boolean
}

/** What goes on behind an address is a longer name, or a function. */
const ENDS = String.raw`(?![\p{L}\p{N}_.\\?(!])`
const COLUMN = String.raw`\$?[A-Za-z]{1,3}`
const ROW = String.raw`\$?\d{1,7}`
/** The brackets behind the name of a table: its columns may have some of their own, behind an apostrophe. */
const BRACKETS = String.raw`\[(?:'.|[^'\[\]]|\[(?:'.|[^'\]])*\])*\]`

const KINDS: readonly (readonly [TokenKind, string])[] = [
  ['text', '"(?:[^"]|"")*"'],
  ['error', '#(?:REF!|N/A|NAME\\?|VALUE!|DIV/0!|NUM!|NULL!|SPILL!|CALC!|CIRC!|GETTING_DATA)'],
  ['sheet', String.raw`(?:'(?:[^']|'')+'|(?:\[[^\[\]]*\])?[\p{L}\p{N}_.\\?]*(?::[\p{L}\p{N}_.\\?]+)?)!`],
  ['cell', `${COLUMN}${ROW}${ENDS}`],
  ['columns', `${COLUMN}:${COLUMN}${ENDS}`],
  ['rows', `${ROW}:${ROW}${ENDS}`],
  ['number', String.raw`(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?`],
  ['name', String.raw`[\p{L}_\\][\p{L}\p{M}\p{N}_.\\?]*(?:${BRACKETS})?|${BRACKETS}`],
  ['sign', String.raw`<>|<=|>=|[-+*/^&=<>%(),;:{}@#]`],
]
const TOKEN = new RegExp(String.raw`\s*(?:${KINDS.map(([, pattern]) => `(${pattern})`).join('|')})`, 'uy')

export function readTokens(formula: string): Token[] {
  const tokens: Token[] = []
  const end = formula.trimEnd().length
  for (let at = 0; at < end; at = TOKEN.lastIndex) {
    TOKEN.lastIndex = at
    const match = TOKEN.exec(formula)
    if (!match) throw new UnreadableFormula(formula.slice(at, at + 20))
    const kind = match.findIndex((part, group) => group > 0 && part !== undefined) - 1
    const text = match[kind + 1]!
    tokens.push({ kind: KINDS[kind]![0], text, isAfterBlank: match[0].length > text.length })
  }
  return tokens
}
