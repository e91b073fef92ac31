// Calls of functions in the text of a formula.

import { formulaWords, type FormulaWord } from '../../../main/xlsx/package'

/**
 * Puts what `write` answers in the place of each call of a function; undefined leaves the call. From the last call to the first, so
 * that those inside of others come before them.
 */
export function rewriteCalls(formula: string, name: string, write: (given: string[]) => string | undefined): string {
  if (!formula.toUpperCase().includes(`${name}(`)) return formula
  let text = formula
  for (let before = formula.length; ;) {
    const words = [...formulaWords(text)]
    const at = words.findLastIndex(({ from, to }) => from < before && text[to] === '(' && text.slice(from, to).toUpperCase() === name)
    if (at < 0) return text
    const { from, to } = words[at]!
    before = from
    const call = readCall(text, to, words.slice(at + 1))
    const written = call && write(call.given)
    if (written !== undefined) text = text.slice(0, from) + written + text.slice(call!.to)
    if (!text.slice(0, from).toUpperCase().includes(`${name}(`)) return text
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
