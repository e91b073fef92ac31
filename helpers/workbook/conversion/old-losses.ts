// What an old workbook has that stays behind when it is converted, so that its user can be told.

import type { WorkbookWarning } from '../../../main/xlsx/contract'

const BOF = 0x809
const CHART = 0x20
const OBJECT = 0x5d
/** By the record that such a thing begins with. */
const LOSSES = new Map<number, WorkbookWarning>([
  [0x1b0, 'rules-lost'],
  [0x879, 'rules-lost'],
  [0x1be, 'validations-lost'],
  [0xb0, 'pivot-tables-lost'],
  // A picture as it was kept before 1997. Some tools still write them.
  [0x7f, 'shapes-lost'],
])
/** Groups, lines, boxes, texts, drawn lines, and whatever can be pressed or filled in. Lists belong to filters as well. */
const SHAPES = [0, 1, 2, 3, 4, 6, 7, 9, 0x0b, 0x0c, 0x0d, 0x0e, 0x10, 0x11, 0x12, 0x13, 0x1e]

const END = 0x0a
/** Tells where the sheet begins. */
const LISTED_SHEET = 0x85
const FORMULA = 0x06
/** Formulas, numbers, texts and truth values, one or many in a record. */
const CELLS = new Set([FORMULA, 0x203, 0x27e, 0xbd, 0xfd, 0x204, 0x205])
/** What stands before the formula itself. */
const LEAST_FORMULA_BYTES = 22
/** Whatever is longer goes on in a second record. */
const MOST_RECORD_BYTES = 8_224

/**
 * Whether the reader would lose its way without a word. It takes zeros, which stand where the disk has lost a piece, for the end of the
 * sheet, passes over all that a wrong length covers, looks for ever for the end of a formula that breaks off, and never sees a sheet
 * that the list of sheets has lost.
 */
export function isTorn(stream: Buffer): boolean {
  const listed = new Set([0])
  let depth = 0
  for (let at = 0; at + 4 <= stream.length;) {
    const [type, length] = [stream.readUInt16LE(at), stream.readUInt16LE(at + 2)]
    if (type === LISTED_SHEET) listed.add(stream.readUInt32LE(at + 4))
    else if (type === END) depth--
    else if (type === BOF) {
      if (depth === 0 && !listed.has(at) && hasCells(stream, at)) return true
      depth++
    }
    const isWrong = (type === 0 && length === 0) || (type === FORMULA && length < LEAST_FORMULA_BYTES) || length > MOST_RECORD_BYTES
    if (depth > 0 && isWrong) return true
    at += 4 + length
  }
  return false
}

/** Whether the part that begins there has cells: some files end with an empty sheet that they do not list. */
function hasCells(stream: Buffer, from: number): boolean {
  for (let at = from; at + 4 <= stream.length; at += 4 + stream.readUInt16LE(at + 2)) {
    const type = stream.readUInt16LE(at)
    if (type === END) return false
    if (CELLS.has(type)) return true
  }
  return true
}

/** Tells how all that follows is encrypted. */
const PASSWORD = 0x2f

/** Names what has calculated all formulas. Tools that only write formulas leave it out, and any results with them. */
const CALCULATOR = 0x1c1

export function hasPassword(stream: Buffer): boolean {
  return isInHead(stream, PASSWORD)
}

export function hasResults(stream: Buffer): boolean {
  return isInHead(stream, CALCULATOR)
}

/** Before the first sheet. */
function isInHead(stream: Buffer, wanted: number): boolean {
  for (let at = 0; at + 4 <= stream.length; at += 4 + stream.readUInt16LE(at + 2)) {
    const type = stream.readUInt16LE(at)
    if (type === wanted) return true
    if (type === END) return false
  }
  return false
}

export function findLosses(stream: Buffer): WorkbookWarning[] {
  const found = new Set<WorkbookWarning>()
  for (let at = 0; at + 4 <= stream.length;) {
    const [type, length] = [stream.readUInt16LE(at), stream.readUInt16LE(at + 2)]
    const data = stream.subarray(at + 4, at + 4 + length)
    const loss = LOSSES.get(type)
    if (loss) found.add(loss)
    if (type === BOF && data[2] === CHART) found.add('charts-lost')
    // Each object begins with a record about its kind.
    if (type === OBJECT && SHAPES.includes(data[4] ?? -1)) found.add('shapes-lost')
    at += 4 + length
  }
  return [...found]
}
