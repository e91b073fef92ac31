// How a sheet of an old workbook is printed.

export interface OldPrint {
  paperSize?: number
  scale?: number
  isPortrait?: boolean
  fitToWidth?: number
  fitToHeight?: number
  fitsPages?: boolean
  gridLines?: boolean
  headings?: boolean
  header?: string
  footer?: string
  /** The first rows and columns after breaks. */
  rowBreaks?: number[]
  columnBreaks?: number[]
}

const [SETUP, HEADER, FOOTER, GRID_LINES, HEADINGS, SHEET_SETTINGS, COLUMN_BREAKS, ROW_BREAKS] = [
  0xa1, 0x14, 0x15, 0x2b, 0x2a, 0x81, 0x1a, 0x1b,
]

/** What one record tells of it; nothing for records of other things. */
export function readOldPrint(type: number, data: Buffer, readText: (data: Buffer, at: number, lengthBytes: 2) => string): OldPrint {
  if (type === SETUP && data.length >= 12) return readSetup(data)
  if (type === GRID_LINES) return { gridLines: data[0] === 1 }
  if (type === HEADINGS) return { headings: data[0] === 1 }
  if (type === SHEET_SETTINGS && data.length >= 2) return { fitsPages: (data.readUInt16LE(0) & 0x100) !== 0 }
  if (type === ROW_BREAKS) return { rowBreaks: readBreaks(data) }
  if (type === COLUMN_BREAKS) return { columnBreaks: readBreaks(data) }
  // Without a text the record is empty.
  if ((type !== HEADER && type !== FOOTER) || data.length < 3) return {}
  return { [type === HEADER ? 'header' : 'footer']: readText(data, 0, 2) }
}

function readSetup(data: Buffer): OldPrint {
  const [paperSize, scale, , fitToWidth, fitToHeight, look] = Array.from({ length: 6 }, (_, at) => data.readUInt16LE(at * 2))
  const fit = { fitToWidth, fitToHeight }
  // Without a printer, paper, scale and direction mean nothing.
  return (look! & 4) !== 0 ? fit : { ...fit, paperSize, scale, isPortrait: (look! & 2) !== 0 }
}

function readBreaks(data: Buffer): number[] {
  return Array.from({ length: Math.floor((data.length - 2) / 6) }, (_, at) => data.readUInt16LE(2 + at * 6))
}
