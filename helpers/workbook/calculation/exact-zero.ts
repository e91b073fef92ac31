// Amounts that cancel each other out: 0.3-0.1-0.2 leaves -2.8E-17, which is neither nothing nor something to pay. Where a formula ends
// with adding or subtracting, and fifteen digits of both sides are the same, its result is 0.

/** Texts, sheets and numbers such as "1E-5" hold signs that add nothing. */
const PIECE = /"(?:[^"]|"")*"|'(?:[^']|'')*'|\[[^\]]*\]|\d+(?:\.\d*)?E[+-]\d+|[(){},+\-*/^&=<>%]|[^"'[(){},+\-*/^&=<>%\d]+|\d+/giu
/** Both sides are calculated twice, and looking things up takes long. */
const OTHER_FUNCTION = /(?<![\p{L}\p{N}_.])(?!SUM\(|ROUND\(|ABS\()[\p{L}_][\p{L}\p{N}_.]*\(/iu
const NUMBER = /^\s*\d+(?:\.\d+)?\s*$/

/** `formula` begins with "=". */
export function withExactZero(formula: string): string {
  if (!/[+-]/.test(formula) || OTHER_FUNCTION.test(formula)) return formula
  let depth = 0
  let last = -1
  let isValueBefore = false
  for (const { 0: piece, index } of formula.matchAll(PIECE)) {
    if (piece === '(' || piece === '{') depth++
    else if (piece === ')' || piece === '}') depth--
    else if (depth === 0 && index > 0 && /^[&=<>,]/.test(piece)) return formula
    else if (depth === 0 && isValueBefore && (piece === '+' || piece === '-')) last = index
    if (piece.trim() !== '') isValueBefore = !/^[(,{+\-*/^&=<>]$/.test(piece)
  }
  const [left, right] = [formula.slice(1, last), formula.slice(last + 1)]
  if (last < 0 || NUMBER.test(left) || NUMBER.test(right)) return formula
  return `=(${formula.slice(1)})*(${left}<>${formula[last] === '-' ? '' : '0-'}(${right}))`
}
