// The words of a formula, without what only looks like them: texts in double quotes, names of table columns in brackets.

/** A piece of a formula that may mean something to this engine. */
export interface FormulaWord {
  from: number
  to: number
  /**
   * `sheet`: the name before a "!", which is included in `to`. `word`: letters, digits, "_", ".", "$" and the like.
   * `foreign`: a reference to another workbook, or one that is already broken. It is nobody's business here.
   * `mark`: a parenthesis, a brace or a comma. `columns`: the brackets behind the name of a table, or without one.
   */
  kind: 'sheet' | 'word' | 'foreign' | 'mark' | 'columns'
}

const PIECE = /"(?:[^"]|"")*"?|'(?:[^']|'')*'!?|[[(){},]|#REF!|[\p{L}\p{N}_.$\\?・]+(?::[\p{L}_][\p{L}\p{N}_.・]*!|!)?/gu
const STARTS_WITH_CELL = /^\$?[A-Z]{1,3}\$?\d+:/i
/** What may follow the bracketed number or name of another workbook. */
const FOREIGN_SHEET = /[\p{L}\p{N}_.$\\?・]*(?::[\p{L}\p{N}_.$\\?・]+)?!/uy
const FOREIGN_TARGET = /[\p{L}\p{N}_.$\\?・]*(?::\$?[A-Z]{0,3}\$?\d*(?![\p{L}\p{N}_.(!]))?/uy

/** Those in the brackets of tables are left out, unless they are asked for. */
export function* formulaWords(formula: string, hasColumns = false): Generator<FormulaWord> {
  for (let at = 0; ;) {
    PIECE.lastIndex = at
    const found = PIECE.exec(formula)
    if (!found) return
    const from = found.index
    const text = found[0]
    at = from + text.length
    // An apostrophe that begins no sheet's name ends up in one that is skipped whole, so that none is tried twice.
    if (text.startsWith('"') || text.endsWith("'")) continue
    if ('(){},'.includes(text)) {
      yield { from, to: at, kind: 'mark' }
      continue
    }
    if (text === '[') {
      at = bracketEnd(formula, from)
      const sheetTo = matchEnd(FOREIGN_SHEET, formula, at)
      if (sheetTo === undefined) {
        if (hasColumns) yield { from, to: at, kind: 'columns' }
        continue
      }
      at = matchEnd(FOREIGN_TARGET, formula, sheetTo) ?? sheetTo
      yield { from, to: at, kind: 'foreign' }
    } else if (text === '#REF!') {
      at = matchEnd(FOREIGN_TARGET, formula, at) ?? at
      yield { from, to: at, kind: 'foreign' }
    } else if (STARTS_WITH_CELL.test(text)) {
      // "A1:Sheet1!B5" is a range from a cell of this sheet, not the range of sheets that it looks like.
      at = from + text.indexOf(':')
      yield { from, to: at, kind: 'word' }
    } else if (!text.endsWith('!')) yield { from, to: at, kind: 'word' }
    else if (text.includes('[')) {
      at = matchEnd(FOREIGN_TARGET, formula, at) ?? at
      yield { from, to: at, kind: 'foreign' }
    } else yield { from, to: at, kind: 'sheet' }
  }
}

/** Where the bracket at `from` is closed. Brackets nest; an apostrophe takes the meaning from the next character. */
export function bracketEnd(formula: string, from: number): number {
  let depth = 0
  for (let at = from; at < formula.length; at++) {
    const character = formula[at]
    if (character === "'") at++
    else if (character === '[') depth++
    else if (character === ']' && --depth === 0) return at + 1
  }
  return formula.length
}

function matchEnd(pattern: RegExp, text: string, at: number): number | undefined {
  pattern.lastIndex = at
  return pattern.test(text) ? pattern.lastIndex : undefined
}
