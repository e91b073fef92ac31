// Calls of functions in the text of a formula.

import { formulaWords } from '../../../../main/xlsx/package'

export interface Call {
  /** In capital letters. */
  name: string
  /** What each argument says, as it is written. */
  given: string[]
  /** Whether it is an end of a range: "A1:INDEX(…)". */
  isCorner: boolean
}

/** What stands between two parentheses or braces, as far as it is read. */
interface Group {
  /** As written, before a parenthesis that opens a call. */
  name: string
  open: string
  given: string[]
  text: string
}

/** Some calls are written with what they are given twice. Within each other they would double the formula each time. */
const LONGEST = 32_768

/**
 * Puts what `write` answers in the place of each call of these functions; undefined leaves the call. Those inside of others come before
 * them.
 */
export function rewriteCalls(formula: string, names: string | ReadonlySet<string>, write: (call: Call) => string | undefined): string {
  const isNamed = (name: string): boolean => (typeof names === 'string' ? name === names : names.has(name))
  if (typeof names === 'string' && !formula.toUpperCase().includes(`${names}(`)) return formula
  const groups: Group[] = [{ name: '', open: '', given: [], text: '' }]
  let copiedTo = 0
  let word = { from: 0, to: -1 }
  for (const { from, to, kind } of formulaWords(formula)) {
    if (kind !== 'mark') {
      word = { from, to }
      continue
    }
    const group = groups.at(-1)!
    const mark = formula[from]!
    group.text += formula.slice(copiedTo, from)
    copiedTo = to
    if (mark === ',') {
      group.given.push(group.text)
      group.text = ''
    } else if (mark === '(' || mark === '{') {
      groups.push({ name: mark === '(' && word.to === from ? formula.slice(word.from, from) : '', open: mark, given: [], text: '' })
    } else if (groups.length === 1) group.text += mark
    else {
      groups.pop()
      const around = groups.at(-1)!
      const name = group.name.toUpperCase()
      const before = around.text.slice(0, around.text.length - group.name.length)
      const isCorner = before.endsWith(':') || formula[to] === ':'
      const written = name !== '' && isNamed(name) ? write({ name, given: [...group.given, group.text], isCorner }) : undefined
      around.text = written === undefined || written.length > LONGEST ? around.text + textOf(group) + mark : before + written
    }
  }
  // What is never closed is no call.
  return groups.map(textOf).join('') + formula.slice(copiedTo)
}

/**
 * The words of a formula, each with the calls around it, from the outermost on: by the names of their functions in capital letters, and
 * "" for parentheses and braces of their own.
 */
export function* wordsInCalls(formula: string): Generator<{ from: number; to: number; around: readonly string[] }> {
  const around: string[] = []
  let word = { from: 0, to: -1 }
  for (const { from, to, kind } of formulaWords(formula)) {
    yield { from, to, around }
    if (kind !== 'mark') word = { from, to }
    else if ('({'.includes(formula[from]!)) around.push(word.to === from ? formula.slice(word.from, from).toUpperCase() : '')
    else if (formula[from] !== ',') around.pop()
  }
}

function textOf({ open, given, text }: Group): string {
  return open + [...given, text].join(',')
}
