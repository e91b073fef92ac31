// What the reader of values leaves out of the old binary format: fonts, fills, borders and alignments, which cell, row and column
// has which, pictures and print settings.

import { readOldPictures, readPicturePlaces, type OldPicture, type OldPicturePlace } from './old-pictures'
import { readRuns, type OldRun } from './old-texts'
import { readOldPrint, type OldPrint } from './old-print'

export interface OldFont {
  name: string
  size: number
  bold: boolean
  italic: boolean
  underline: boolean
  strike: boolean
  color: number
}

export interface OldFormat {
  font: number
  numberFormat: number
  horizontal: number
  vertical: number
  wraps: boolean
  shrinks: boolean
  rotation: number
  indent: number
  /** Left, right, top, bottom, diagonal. */
  borders: readonly { style: number; color: number }[]
  diagonal: number
  pattern: number
  front: number
  back: number
  /** What counts on a protected sheet. */
  isOpen: boolean
  hidesFormula: boolean
}

export interface OldSheet {
  /** Where the texts stand that have runs, by row and column. */
  texts: Map<string, number>
  /** Numbers of formats by row and column. */
  cells: Map<number, Map<number, number>>
  /**
   * Heights are in points. `format` is there only when the row's flag for it is set.
   */
  rows: Map<number, { height: number; isCustomHeight: boolean; hidden: boolean; level: number; collapsed: boolean; format?: number }>
  columns: { first: number; last: number; width: number; hidden: boolean; level: number; collapsed: boolean; format: number }[]
  defaultRowHeight?: number
  defaultColumnWidth?: number
  pictures: OldPicturePlace[]
  print: OldPrint
  /** Four digits that a password leads to, as new workbooks have them. */
  password?: string
  view: { gridLines: boolean; headings: boolean; rightToLeft: boolean; frozen?: { columns: number; rows: number } }
}

export interface OldFormats {
  fonts: OldFont[]
  /**
   * In the order of their records, since cells, rows and columns name a format by its place.
   */
  formats: OldFormat[]
  numberFormats: Map<number, string>
  /** Colours from the eighth on, six digits each. */
  palette: string[]
  /**
   * Pictures that can't be read stay as undefined, so that the numbers in the sheets' `pictures`
   * still lead to the right ones.
   */
  pictures: (OldPicture | undefined)[]
  /** Of the texts whose letters have fonts of their own. */
  runs: ReadonlyMap<number, readonly OldRun[]>
  /** By name of the sheet. */
  sheets: Map<string, OldSheet>
}

const VERSION_8 = 0x0600
const [BOF, EOF, BOUND_SHEET, FONT, FORMAT, XF, PALETTE] = [0x809, 0x0a, 0x85, 0x31, 0x41e, 0xe0, 0x92]
const [ROW, COLUMNS, DEFAULT_ROW, DEFAULT_COLUMN, WINDOW, PANE] = [0x208, 0x7d, 0x225, 0x55, 0x23e, 0x41]
/** Long contents go on in records of their own. */
const [ALL_PICTURES, DRAWING, CONTINUED] = [0xeb, 0xec, 0x3c]
const PASSWORD = 0x13
const [VIEW, VIEW_END] = [0x1aa, 0x1ab]
const [MULTIPLE_BLANKS, MULTIPLE_NUMBERS] = [0xbe, 0xbd]
/** All begin with row, column and format. */
const SINGLE_CELLS = new Set([0x06, 0x201, 0x203, 0x204, 0x205, 0x27e, 0xfd, 0xd6])
const LISTED_TEXT = 0xfd
const TWIPS_PER_POINT = 20

/** Undefined for workbooks before the eighth version, whose records are others. */
export function readOldFormats(stream: Buffer): OldFormats | undefined {
  if (stream.length < 8 || stream.readUInt16LE(4) !== VERSION_8) return undefined

  // Must come before the loop, as sheets are read inside it and ask which listed texts have runs.
  const runs = readRuns(stream)
  const found: OldFormats = { fonts: [], formats: [], numberFormats: new Map(), palette: [], pictures: [], runs, sheets: new Map() }
  const drawings: Buffer[] = []
  // From 0 this yields the workbook's own records and stops at their end. Each sheet is read from
  // the offset that its BOUND_SHEET record gives.
  for (const { type, data } of recordsFrom(stream, 0)) {
    if (type === ALL_PICTURES) drawings.push(data)
    else if (type === FONT) found.fonts.push(readFont(data))
    else if (type === XF) found.formats.push(readFormat(data))
    else if (type === FORMAT) found.numberFormats.set(data.readUInt16LE(0), readText(data, 2, 2))
    else if (type === PALETTE)
      found.palette = Array.from({ length: data.readUInt16LE(0) }, (_, at) => data.toString('hex', 2 + at * 4, 5 + at * 4).toUpperCase())
    else if (type === BOUND_SHEET) found.sheets.set(readText(data, 6, 1), readSheet(stream, data.readUInt32LE(0), runs))
  }
  found.pictures = readOldPictures(Buffer.concat(drawings))
  return found
}

/** The records of one part of the stream, without those of charts and of views that users keep for themselves. */
function* recordsFrom(stream: Buffer, from: number): Generator<{ type: number; data: Buffer }> {
  // BOF raises the depth and EOF lowers it: 1 is the part itself, 2 a part inside it such as a
  // chart, whose records are passed over. The EOF that leads back to 0 ends the walk before the
  // next part of the stream.
  let depth = 0
  let last = 0
  let isInView = false
  for (let at = from; at + 4 <= stream.length;) {
    const type = stream.readUInt16LE(at)
    const end = at + 4 + stream.readUInt16LE(at + 2)
    // Shares memory with the stream. A length that runs past the end gives shorter data;
    // `readUInt16LE` and its like then throw beyond it, which `readOld` reports as a damaged
    // workbook.
    const data = stream.subarray(at + 4, end)
    at = end
    if (type === BOF) depth++
    else if (type === EOF && --depth <= 0) return
    else if (type === VIEW || type === VIEW_END) isInView = type === VIEW
    else if (depth === 1 && !isInView) yield { type: type === CONTINUED && last === ALL_PICTURES ? last : type, data }
    // Continuations leave `last` alone, so a second or third one after ALL_PICTURES still counts
    // as a piece of it.
    if (type !== CONTINUED) last = type
  }
}

/**
 * Height comes in twentieths of a point, so 220 gives 11. Weight is a number, usually 400 for
 * plain and 700 for bold, and 600 divides them.
 */
function readFont(data: Buffer): OldFont {
  const look = data.readUInt16LE(2)
  return {
    size: data.readUInt16LE(0) / TWIPS_PER_POINT,
    italic: (look & 2) !== 0,
    strike: (look & 8) !== 0,
    color: data.readUInt16LE(4),
    bold: data.readUInt16LE(6) >= 600,
    underline: data[10] !== 0,
    name: readText(data, 14, 1),
  }
}

function readFormat(data: Buffer): OldFormat {
  // `edges` holds the styles of four sides in bits 0 to 15, then the colours of left and right.
  // Those of top and bottom have no room there and open `more`, followed by the diagonal's.
  const [edges, more, colors] = [data.readUInt32LE(10), data.readUInt32LE(14), data.readUInt16LE(18)]
  // Takes `count` bits from bit `from` upwards. A byte of 0x2a at 6, for one, gives horizontal 2,
  // wraps 1 and vertical 2.
  const bits = (value: number, from: number, count: number): number => (value >>> from) & ((1 << count) - 1)
  return {
    font: data.readUInt16LE(0),
    numberFormat: data.readUInt16LE(2),
    horizontal: bits(data[6]!, 0, 3),
    wraps: bits(data[6]!, 3, 1) === 1,
    vertical: bits(data[6]!, 4, 3),
    rotation: data[7]!,
    indent: bits(data[8]!, 0, 4),
    shrinks: bits(data[8]!, 4, 1) === 1,
    borders: [
      { style: bits(edges, 0, 4), color: bits(edges, 16, 7) },
      { style: bits(edges, 4, 4), color: bits(edges, 23, 7) },
      { style: bits(edges, 8, 4), color: bits(more, 0, 7) },
      { style: bits(edges, 12, 4), color: bits(more, 7, 7) },
      { style: bits(more, 21, 4), color: bits(more, 14, 7) },
    ],
    diagonal: bits(edges, 30, 2),
    pattern: bits(more, 26, 6),
    front: bits(colors, 0, 7),
    back: bits(colors, 7, 7),
    isOpen: bits(data[4]!, 0, 1) === 0,
    hidesFormula: bits(data[4]!, 1, 1) === 1,
  }
}

/**
 * `from` must point at the sheet's BOF record, as `recordsFrom` yields nothing until it has met
 * one.
 */
function readSheet(stream: Buffer, from: number, runs: OldFormats['runs']): OldSheet {
  const sheet: OldSheet = {
    texts: new Map(),
    pictures: [],
    print: {},
    cells: new Map(),
    rows: new Map(),
    columns: [],
    view: { gridLines: true, headings: true, rightToLeft: false },
  }
  // Set by WINDOW and asked by PANE, so WINDOW must come first. Panes that are merely split give
  // distances there, not counts of columns and rows, and are left out.
  let isFrozen = false
  const drawings: Buffer[] = []
  const setFormat = (row: number, column: number, format: number): void => {
    const cells = sheet.cells.get(row)
    if (cells) cells.set(column, format)
    else sheet.cells.set(row, new Map([[column, format]]))
  }
  for (const { type, data } of recordsFrom(stream, from)) {
    if (type === DRAWING) drawings.push(data)
    else if (SINGLE_CELLS.has(type)) {
      const [row, column] = [data.readUInt16LE(0), data.readUInt16LE(2)]
      setFormat(row, column, data.readUInt16LE(4))
      // Only this kind of cell has a place in the list of texts at byte 6, so the type is asked
      // before those bytes are read.
      if (type === LISTED_TEXT && runs.has(data.readUInt32LE(6))) sheet.texts.set(`${row},${column}`, data.readUInt32LE(6))
    } else if (type === MULTIPLE_BLANKS || type === MULTIPLE_NUMBERS) {
      const size = type === MULTIPLE_BLANKS ? 2 : 6
      const [row, first] = [data.readUInt16LE(0), data.readUInt16LE(2)]
      // Stops before the last two bytes, which hold the last column and no format. Twelve bytes of
      // blanks give formats at 4, 6 and 8, so three cells.
      for (let at = 4, column = first; at + size + 2 <= data.length; at += size, column++) setFormat(row, column, data.readUInt16LE(at))
    } else if (type === ROW) {
      // The top bit of the height is a flag and no part of it: 0x812c is 300 twips, so 15 points.
      // The row's format sits in bits 16 to 27 of `look`.
      const [height, look] = [data.readUInt16LE(6), data.readUInt32LE(12)]
      sheet.rows.set(data.readUInt16LE(0), {
        height: (height & 0x7fff) / TWIPS_PER_POINT,
        isCustomHeight: (look & 0x40) !== 0,
        hidden: (look & 0x20) !== 0,
        level: look & 7,
        collapsed: (look & 0x10) !== 0,
        ...((look & 0x80) !== 0 && { format: (look >>> 16) & 0xfff }),
      })
    } else if (type === COLUMNS) {
      // Widths come in 256ths of a character, so 2560 gives 10.
      const look = data.readUInt16LE(8)
      sheet.columns.push({
        first: data.readUInt16LE(0),
        last: data.readUInt16LE(2),
        width: data.readUInt16LE(4) / 256,
        format: data.readUInt16LE(6),
        hidden: (look & 1) !== 0,
        level: (look >>> 8) & 7,
        collapsed: (look & 0x1000) !== 0,
      })
    } else if (type === DEFAULT_ROW) sheet.defaultRowHeight = data.readUInt16LE(2) / TWIPS_PER_POINT
    else if (type === DEFAULT_COLUMN) sheet.defaultColumnWidth = data.readUInt16LE(0)
    else if (type === WINDOW) {
      const look = data.readUInt16LE(0)
      isFrozen = (look & 8) !== 0
      sheet.view = { gridLines: (look & 2) !== 0, headings: (look & 4) !== 0, rightToLeft: (look & 0x40) !== 0 }
    } else if (type === PASSWORD && data.readUInt16LE(0) !== 0)
      sheet.password = data.readUInt16LE(0).toString(16).toUpperCase().padStart(4, '0')
    else if (type === PANE && isFrozen) sheet.view.frozen = { columns: data.readUInt16LE(0), rows: data.readUInt16LE(2) }
    else Object.assign(sheet.print, readOldPrint(type, data, readText))
  }
  // Joined only now, since a drawing may be spread over several records and its inner lengths
  // count across them.
  sheet.pictures = readPicturePlaces(Buffer.concat(drawings))
  return sheet
}

/** Texts begin with their length, then say whether their characters take one byte or two. */
function readText(data: Buffer, at: number, lengthBytes: 1 | 2): string {
  // Counts characters, not bytes, so wide texts take twice as many. A font's name has its length
  // at 14, the flag at 15 and its letters from 16.
  const length = data.readUIntLE(at, lengthBytes)
  const from = at + lengthBytes + 1
  return (data[from - 1]! & 1) === 0 ? data.toString('latin1', from, from + length) : data.toString('utf16le', from, from + length * 2)
}
