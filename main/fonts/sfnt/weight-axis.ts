// Whether one face serves for many weights.

import { readTable, type ReadAt, type TableDirectory } from './tables'

const FVAR_MAX = 2 ** 16
const HEADER = 16

/**
 * Axis records lie `size` bytes apart: from 16 with a size of 20, the second tag is read at 36.
 * Past the end `toString` gives an empty or cut string, which cannot match.
 */
export function hasWeightAxis(readAt: ReadAt, tables: TableDirectory): boolean {
  const fvar = readTable(readAt, tables, 'fvar', FVAR_MAX)
  if (!fvar || fvar.length < HEADER) return false
  const start = fvar.readUInt16BE(4)
  const size = fvar.readUInt16BE(10)
  const axes = Array.from({ length: fvar.readUInt16BE(8) }, (_, axis) => start + axis * size)
  return axes.some(at => fvar.toString('latin1', at, at + 4) === 'wght')
}
