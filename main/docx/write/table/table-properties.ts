// The `w:tblPr` of a table, and the lines and margins that tables and cells share.

import type { BorderLine, BorderLines, CellMargins, FloatPosition, TableLook, TableModel } from '../../model'
import { element } from '../../../office-graphics/markup'
import { valued } from '../../markup/valued-elements'

/** The text width of a page with one-inch margins, on which tables without widths of their own are laid out. */
export const TEXT_WIDTH = 9360

/** The order of the schema, for borders and margins alike. */
export const SIDES = ['top', 'left', 'bottom', 'right'] as const
export const TABLE_SIDES = [...SIDES, 'insideH', 'insideV'] as const

const DEFAULT_LINE: BorderLine = { style: 'single', szEighths: 4 }
const DEFAULT_LOOK: TableLook = {
  firstRow: true,
  lastRow: false,
  firstColumn: true,
  lastColumn: false,
  bandedRows: true,
  bandedColumns: false,
}

export const TBLPR_ORDER = [
  'tblStyle',
  'tblpPr',
  'tblOverlap',
  'bidiVisual',
  'tblStyleRowBandSize',
  'tblStyleColBandSize',
  'tblW',
  'jc',
  'tblCellSpacing',
  'tblInd',
  'tblBorders',
  'shd',
  'tblLayout',
  'tblCellMar',
  'tblLook',
  'tblCaption',
  'tblDescription',
  'tblPrChange',
].map(name => `w:${name}`)

/** In schema order. */
export function tablePropertiesXml(table: TableModel, widthTwips: number): string {
  const { align, tblStyleId, cellMarTwips } = table
  const autoFit = table.autoFit ?? (table.autoLayout ? 'contents' : 'fixed')
  const indent = Math.round(table.indentTwips ?? 0)
  const look = table.tableLook ?? (tblStyleId ? DEFAULT_LOOK : undefined)
  return element(
    'w:tblPr',
    {},
    (tblStyleId ? valued('w:tblStyle', tblStyleId) : '') +
      floatXml(table, widthTwips) +
      (table.bidiVisual ? '<w:bidiVisual/>' : '') +
      tableWidthXml(autoFit, widthTwips) +
      (align && align !== 'left' ? valued('w:jc', align) : '') +
      (indent === 0 ? '' : lengthXml('w:tblInd', indent)) +
      tableBordersXml(table.borders) +
      element('w:tblLayout', { 'w:type': autoFit === 'fixed' ? 'fixed' : 'autofit' }) +
      (cellMarTwips ? cellMarginsXml(cellMarTwips) : '') +
      (look ? tableLookXml(look) : ''),
  )
}

export function lengthXml(name: string, twips: number): string {
  return element(name, { 'w:w': Math.round(twips), 'w:type': 'dxa' })
}

export function borderLineXml(side: string, { style, szEighths, color }: BorderLine): string {
  return element(`w:${side}`, { 'w:val': style, 'w:sz': szEighths, 'w:space': '0', 'w:color': color ?? 'auto' })
}

function tableWidthXml(autoFit: NonNullable<TableModel['autoFit']>, widthTwips: number): string {
  if (autoFit === 'fixed') return lengthXml('w:tblW', widthTwips)
  // In fiftieths of a percent.
  return autoFit === 'window' ? '<w:tblW w:w="5000" w:type="pct"/>' : '<w:tblW w:w="0" w:type="auto"/>'
}

/** A table floats when it has a position or a side; an empty side stops it. */
function floatXml({ floatSide, floatPos }: TableModel, widthTwips: number): string {
  if (floatSide === undefined ? !floatPos : !floatSide) return ''
  const position: FloatPosition = floatPos ?? { xTwips: floatSide === 'right' ? Math.max(0, TEXT_WIDTH - widthTwips) : 0, yTwips: 0 }
  const { left, right, top, bottom } = position.distanceTwips ?? {}
  const distance = (twips: number | undefined): number | undefined => (twips === undefined ? undefined : Math.max(0, Math.round(twips)))
  const attributes = {
    'w:leftFromText': distance(left),
    'w:rightFromText': distance(right),
    'w:topFromText': distance(top),
    'w:bottomFromText': distance(bottom),
    'w:vertAnchor': position.vertAnchor ?? 'page',
    'w:horzAnchor': position.horzAnchor ?? 'page',
    'w:tblpX': Math.round(position.xTwips),
    'w:tblpY': Math.round(position.yTwips),
  }
  return element('w:tblpPr', attributes) + valued('w:tblOverlap', 'overlap')
}

/** Without a record every side has a line; a record without a side leaves that side to the style. */
function tableBordersXml(borders: BorderLines | undefined): string {
  const lines = TABLE_SIDES.map(side => {
    const line = borders ? borders[side] : DEFAULT_LINE
    return line ? borderLineXml(side, { ...line, szEighths: line.szEighths && Math.round(line.szEighths) }) : ''
  })
  return element('w:tblBorders', {}, lines.join(''))
}

export function cellMarginsXml(margins: CellMargins): string {
  const sides = SIDES.map(side => (margins[side] === undefined ? '' : lengthXml(`w:${side}`, margins[side])))
  return element('w:tblCellMar', {}, sides.join(''))
}

/** Every flag twice: as a bit of `w:val` for older readers, and by its name. */
function tableLookXml(look: TableLook): string {
  const flags = [
    ['w:firstRow', look.firstRow, 0x20],
    ['w:lastRow', look.lastRow, 0x40],
    ['w:firstColumn', look.firstColumn, 0x80],
    ['w:lastColumn', look.lastColumn, 0x100],
    ['w:noHBand', !look.bandedRows, 0x200],
    ['w:noVBand', !look.bandedColumns, 0x400],
  ] as const
  const bits = flags.reduce((sum, [, isOn, bit]) => sum + (isOn ? bit : 0), 0)
  const named = Object.fromEntries(flags.map(([name, isOn]) => [name, Number(isOn)]))
  return element('w:tblLook', { 'w:val': bits.toString(16).toUpperCase().padStart(4, '0'), ...named })
}
