// The looks that the program offers for tables.

import { element } from '../../../office-graphics/markup'
import { OWN_STYLE_ID } from '../../reader'
import { solidFill, srgbClrXml } from '../shapes/colors'

export interface TableStylePreset {
  /** What the table itself says. */
  tblPrXml: string
  description: string
  /** A style that the presentation has to define. */
  styleId?: string
  /**
   * Goes together with `styleId`: `ensureTableStyle` does nothing if either is missing.
   */
  styleDefXml?: string
  /** Lines that every cell gets. */
  border?: { color: string; widthEmu: number }
}

interface StyleColors {
  fill?: string
  insideH?: string
  /**
   * Shows only in tables with `bandRow`. The header presets leave that flag off, so their band
   * appears once somebody turns it on.
   */
  band: string
  header?: { fill: string; text: string }
}

/** The plain table of the gallery. */
const NO_STYLE = '{2D5ABB26-0587-4C30-8999-92F81FD0307C}'
const BANDED = { firstRow: 1, bandRow: 1 }
const WHITE = 'FFFFFF'

/**
 * The number of an own style becomes part of its id. `ensureTableStyle` skips ids that the
 * presentation already lists, so colours changed under an old number do not reach presentations
 * that define it, and two presets with one number would share the first definition.
 */
export const TABLE_STYLE_PRESETS = {
  none: { tblPrXml: tblPr(NO_STYLE), description: 'No style' },
  lightGrid: { tblPrXml: tblPr(NO_STYLE), description: 'Light grid', border: { color: '#BFBFBF', widthEmu: 12_700 } },
  zebraBlue: ownStyle(1, 'Banded blue', BANDED, { fill: WHITE, band: 'D6E4F0', header: { fill: '4472C4', text: WHITE } }),
  zebraGray: ownStyle(2, 'Banded gray', BANDED, { fill: WHITE, band: 'EDEDED', header: { fill: '595959', text: WHITE } }),
  headerDarkBlue: ownStyle(
    3,
    'Dark blue header',
    { firstRow: 1 },
    { fill: WHITE, insideH: 'D9D9D9', band: 'E9EDF5', header: { fill: '1F3864', text: WHITE } },
  ),
  headerOrange: ownStyle(
    4,
    'Orange header',
    { firstRow: 1 },
    { fill: WHITE, insideH: 'D9D9D9', band: 'FBE5D6', header: { fill: 'ED7D31', text: WHITE } },
  ),
  noBorder: ownStyle(5, 'Minimal (no borders)', BANDED, { band: 'F2F2F2' }),
  fullBorder: { tblPrXml: tblPr(NO_STYLE), description: 'All borders', border: { color: '#000000', widthEmu: 12_700 } },
} satisfies Record<string, TableStylePreset>

/**
 * The flags choose which parts of the style apply. Without them only the look of the whole table
 * shows.
 */
export function tblPr(styleId: string, flags: Record<string, number> = {}): string {
  return element('a:tblPr', flags, `<a:tableStyleId>${styleId}</a:tableStyleId>`)
}

function ownStyle(
  number: number,
  description: string,
  flags: Record<string, number>,
  { fill, insideH, band, header }: StyleColors,
): TableStylePreset {
  // The last brace is literal and closes the id that `OWN_STYLE_ID` opens: number 3 ends in
  // 000000000003 and the brace.
  const styleId = `${OWN_STYLE_ID}${String(number).padStart(12, '0')}}`
  // The parts stand in the order of the schema, with the first row last. The bold columns and last
  // row wait for their flags in the table.
  const parts =
    partXml('a:wholeTbl', { fill, insideH, text: '000000' }) +
    partXml('a:band1H', { fill: band }) +
    partXml('a:lastCol', { isBold: true }) +
    partXml('a:firstCol', { isBold: true }) +
    partXml('a:lastRow', { isBold: true }) +
    partXml('a:firstRow', { fill: header?.fill, text: header?.text, isBold: true })
  return {
    tblPrXml: tblPr(styleId, flags),
    description,
    styleId,
    styleDefXml: element('a:tblStyle', { styleId, styleName: description }, parts),
  }
}

function partXml(name: string, { fill, insideH, text, isBold }: { fill?: string; insideH?: string; text?: string; isBold?: true }): string {
  // Bold alone is enough for a text style: the header of `noBorder` has no colours and gets just
  // that.
  const textStyle = text || isBold ? element('a:tcTxStyle', { b: isBold && 'on' }, text && srgbClrXml(text)) : ''
  const line = insideH && element('a:insideH', {}, element('a:ln', { w: 9525, cap: 'flat' }, solidFill(insideH)))
  const borders = line ? element('a:tcBdr', {}, line) : ''
  // Borders have to come before the fill. If both are empty, the cell style is left out below.
  const cells = borders + (fill ? element('a:fill', {}, solidFill(fill)) : '')
  return element(name, {}, textStyle + (cells && element('a:tcStyle', {}, cells)))
}
