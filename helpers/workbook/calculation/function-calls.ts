// Calls of functions in the text of a formula.

import { formulaWords, type FormulaWord } from '../../../main/xlsx/package'

export interface Call {
  /** In capital letters. */
  name: string
  /** What each argument says, as it is written. */
  given: string[]
  /** Whether it is an end of a range: "A1:INDEX(…)". */
  isCorner: boolean
}

/**
 * Puts what `write` answers in the place of each call of these functions; undefined leaves the call. From the last call to the first,
 * so that those inside of others come before them.
 */
export function rewriteCalls(formula: string, names: string | ReadonlySet<string>, write: (call: Call) => string | undefined): string {
  const isNamed = (name: string): boolean => (typeof names === 'string' ? name === names : names.has(name))
  if (typeof names === 'string' && !formula.toUpperCase().includes(`${names}(`)) return formula
  let text = formula
  for (let before = formula.length; ;) {
    const words = [...formulaWords(text)]
    const at = words.findLastIndex(({ from, to }) => from < before && text[to] === '(' && isNamed(text.slice(from, to).toUpperCase()))
    if (at < 0) return text
    const { from, to } = words[at]!
    before = from
    const call = readCall(text, to, words.slice(at + 1))
    const name = text.slice(from, to).toUpperCase()
    const isCorner = text[from - 1] === ':' || text[call?.to ?? -1] === ':'
    const written = call && write({ name, given: call.given, isCorner })
    if (written !== undefined) text = text.slice(0, from) + written + text.slice(call!.to)
    if (typeof names === 'string' && !text.slice(0, from).toUpperCase().includes(`${names}(`)) return text
  }
}

/** What a function is given, and where its call ends. Undefined without a closing parenthesis. */
function readCall(formula: string, open: number, words: readonly FormulaWord[]): { given: string[]; to: number } | undefined {
  const given: string[] = []
  let depth = 0
  let start = open + 1
  for (const { from, kind } of words) {
    if (kind !== 'mark') continue
    const mark = formula[from]!
    if (mark === ',' && depth === 1) {
      given.push(formula.slice(start, from))
      start = from + 1
    } else if (mark === '(' || mark === '{') depth++
    else if (mark !== ',' && --depth === 0) return { given: [...given, formula.slice(start, from)], to: from + 1 }
  }
  return undefined
}
