// What functions are given, told by its text alone.

import { SEVERAL_RESULTS, parseFormula, type ParsedFormula } from '../../../../main/xlsx/package'
import { isMany } from './each-value'

/** As LET and LAMBDA declare them. */
const NAME = /^\s*[\p{L}_][\p{L}\p{N}_.]*\s*$/u

/** What depends on the formula's place, and functions with many results. */
const BOUND =
  /\b(?:(?:ROW|COLUMN|SHEET|CELL)\(\s*\)|(?:CELL|INDIRECT|FILTER|UNIQUE|SORT|SORTBY|SEQUENCE|RANDARRAY|TRANSPOSE|TOCOL|TOROW|TAKE|DROP|[HV]STACK|TEXTSPLIT)\()|[@#[]/i

/** These give other results each time, and so may whatever uses them. */
export const VOLATILE = /\b(?:RAND|RANDBETWEEN|RANDARRAY|NOW|TODAY|CELL|INFO)\(/i

export const TEXT_LITERAL = /^\s*"((?:[^"]|"")*)"\s*$/

/** Cells, and nothing done to them. */
export function readReference(text: string): ParsedFormula['references'][number] | undefined {
  const [reference, ...more] = parseFormula(text).references
  if (!reference || more.length > 0 || reference.to !== text.trimEnd().length) return undefined
  return /^\s*(?:[^()]*!)?$/.test(text.slice(0, reference.from)) ? reference : undefined
}

/** As an area, also when it is one cell: the engine takes that for a value, and an empty one for 0. */
export function asRange(text: string): string {
  const cell = readReference(text)
  return cell?.corners.length === 1 ? `${text.trimEnd()}:${text.slice(cell.from, cell.to)}` : text
}

/** Several values that are not simply those of cells. Names may stand for such. */
export function isArray(text: string): boolean {
  if (readReference(text)) return false
  return isMany(text) || SEVERAL_RESULTS.test(text) || (NAME.test(text) && !/^\s*(?:TRUE|FALSE)\s*$/i.test(text))
}

/** Whether it means something else, or nothing, in a cell of another sheet. */
export function isBound(text: string): boolean {
  return !TEXT_LITERAL.test(text) && (BOUND.test(text) || isMany(text, true))
}
