// A column of formulas that were filled down has one tree: of their texts only what differs from row to row is looked at.

import { LAST_COLUMN, LAST_ROW } from '../../contract'
import { lettersToColumn } from '../../package'
import { parseFormula, type Home } from './parse'
import { UnreadableFormula, type Node } from './tree'

/** Texts, names of sheets and columns of tables stay as they are; addresses without "$" are told from the formula's own cell. */
const PIECE =
  /(?<![\p{L}\p{N}_.\\$])[\p{L}\p{N}_.\\?]+:[\p{L}\p{N}_.\\?]+!|"(?:[^"]|"")*"|'(?:[^']|'')*'|\[(?:'.|[^'[\]]|\[(?:'.|[^'\]])*\])*\]|(?<![\p{L}\p{N}_.\\$])(?:(\$?)([A-Za-z]{1,3})(\$?)(\d{1,7})|(\$?)([A-Za-z]{1,3}):(\$?)([A-Za-z]{1,3})|(\$?)(\d{1,7}):(\$?)(\d{1,7}))(?![\p{L}\p{N}_.\\?(!])/gu

export class SharedTrees {
  readonly #trees = new Map<string, Node | UnreadableFormula>()

  /** Throws `UnreadableFormula`. */
  read(formula: string, home: Home): Node {
    const key = relativeText(formula, home)
    let tree = this.#trees.get(key)
    if (!tree) this.#trees.set(key, (tree = tryParsing(formula, home)))
    if (tree instanceof UnreadableFormula) throw tree
    return tree
  }
}

function tryParsing(formula: string, home: Home): Node | UnreadableFormula {
  try {
    return parseFormula(formula, home)
  } catch (error) {
    if (error instanceof UnreadableFormula) return error
    throw error
  }
}

function relativeText(formula: string, { row, column }: Home): string {
  const columnOf = (mark: string, letters: string): string => (mark ? letters : `\u0001${lettersToColumn(letters.toUpperCase()) - column}`)
  const rowOf = (mark: string, digits: string): string => (mark ? digits : `\u0002${Number(digits) - row}`)
  return formula.replace(PIECE, (piece: string, ...found: string[]) => {
    const [columnMark, letters, rowMark, digits, firstMark, first, lastMark, last, topMark, top, bottomMark, bottom] = found
    if (letters !== undefined && !isOnSheet(letters, Number(digits))) return piece
    if (letters !== undefined) return `\u0003${columnOf(columnMark!, letters)}${rowOf(rowMark!, digits!)}`
    if (first !== undefined) return `\u0003${columnOf(firstMark!, first)}:${columnOf(lastMark!, last!)}`
    if (top !== undefined) return `\u0003${rowOf(topMark!, top)}:${rowOf(bottomMark!, bottom!)}`
    return piece
  })
}

/** "YTD1" is a name. */
function isOnSheet(letters: string, row: number): boolean {
  return row > 0 && row <= LAST_ROW + 1 && (letters.length < 3 || lettersToColumn(letters.toUpperCase()) <= LAST_COLUMN)
}
