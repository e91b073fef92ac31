// Amounts that cancel each other out: 0.3-0.1-0.2 leaves -2.8E-17, which is neither nothing nor something to pay. Where a formula ends
// with adding or subtracting, and fifteen digits of both sides are the same, its result is 0.

/** Both sides are calculated twice, and looking things up takes long. */
const OTHER_FUNCTION = /(?<![\p{L}\p{N}_.])(?!SUM\(|ROUND\(|ABS\()[\p{L}_][\p{L}\p{N}_.]*\(/iu
const NUMBER = /^\s*\d+(?:\.\d+)?\s*$/
const EXPONENT = /\dE$/i

/** `formula` begins with "=". */
export function withExactZero(formula: string): string {
  const at = lastSum(formula)
  if (at === undefined || OTHER_FUNCTION.test(formula)) return formula
  const [left, right] = [formula.slice(1, at), formula.slice(at + 1)]
  if (NUMBER.test(left) || NUMBER.test(right)) return formula
  return `=(${formula.slice(1)})*(${left}<>${formula[at] === '-' ? '' : '0-'}(${right}))`
}

/** Where the sign stands that is calculated last. Undefined when something else is. */
function lastSum(formula: string): number | undefined {
  let depth = 0
  let last: number | undefined
  /** Signs that follow nothing belong to what they precede. */
  let isValueBefore = false
  for (let at = 1; at < formula.length; at++) {
    const character = formula[at]!
    if (character === '"' || character === "'") {
      at = formula.indexOf(character, at + 1)
      if (at < 0) return undefined
      isValueBefore = true
    } else if ('({['.includes(character)) depth++
    else if (')}]'.includes(character)) {
      depth--
      isValueBefore = true
    } else if (depth > 0 || character === ' ') continue
    else if ('&=<>,'.includes(character)) return undefined
    else if ('+-*/^'.includes(character)) {
      if ((character === '+' || character === '-') && isValueBefore && !EXPONENT.test(formula.slice(at - 2, at))) last = at
      isValueBefore = false
    } else isValueBefore = true
  }
  return last
}
