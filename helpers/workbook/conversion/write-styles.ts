// The old formats as the stylesheet of a new workbook. Numbers of formats stay as they were.

import { SHEET_NS, XML_DECLARATION } from '../../../main/office-graphics/package'
import { escapeXmlAttr } from '../../../main/office-graphics/xml'
import { escapeCellText, withBaseSections } from '../../../main/xlsx/package'
import type { OldFont, OldFormat, OldFormats } from './old-formats'

/**
 * In this and the lists below, the position is the number in the old format, so entries must not
 * be moved.
 */
const HORIZONTAL = ['general', 'left', 'center', 'right', 'fill', 'justify', 'centerContinuous', 'distributed']
const VERTICAL = ['top', 'center', 'bottom', 'justify', 'distributed']
/**
 * In the order in which a format holds its borders.
 */
const EDGES = ['left', 'right', 'top', 'bottom', 'diagonal']
const LINES =
  `none thin medium dashed dotted thick double hair mediumDashed dashDot mediumDashDot dashDotDot mediumDashDotDot slantDashDot`.split(' ')
/**
 * The list runs over two lines, so it is split at any white space.
 */
const PATTERNS = `none solid mediumGray darkGray lightGray darkHorizontal darkVertical darkDown darkUp darkGrid darkTrellis
  lightHorizontal lightVertical lightDown lightUp lightGrid lightTrellis gray125 gray0625`.split(/\s+/)
/** Beyond the palette stand the colours of the system. */
const FIRST_COLOR = 8
/**
 * From this index on no colour is written, which leaves the choice to the program.
 */
const AUTOMATIC = 64

/** A text of the workbook's list, as the inside of a cell. */
export type RunWriter = (index: number, text: string) => string

export function runWriter({ fonts, runs, palette }: OldFormats): RunWriter {
  return (index, text) => {
    // A text without pieces is written as a single run up to its end.
    const own = runs.get(index) ?? []
    const piece = (from: number, to: number | undefined, font?: OldFont): string => {
      const look = font ? `<rPr>${fontLook(font, colorWriter(palette))}<rFont val="${escapeXmlAttr(font.name)}"/></rPr>` : ''
      // A first piece that starts at 0 leaves nothing before it, and this avoids an empty run.
      return from === to ? '' : `<r>${look}<t xml:space="preserve">${escapeCellText(text.slice(from, to))}</t></r>`
    }
    // Each piece reaches to the start of the next, and what precedes the first keeps the font of
    // the cell. "Hello world" with a piece from 6 gives "Hello " without a font and "world" with
    // one.
    return piece(0, own[0]?.from) + own.map(({ from, font }, at) => piece(from, own[at + 1]?.from, fonts[fontPlace(font)])).join('')
  }
}

/**
 * Each format gets a fill and a border of its own at a fixed position, even if some are alike. So
 * ids follow from the format's index, and cells can keep their old numbers.
 */
export function writeStyles({ fonts, formats, numberFormats, palette }: OldFormats): string {
  const color = colorWriter(palette)
  const list = (name: string, items: readonly string[]): string => `<${name} count="${items.length}">${items.join('')}</${name}>`
  const stylesheet = [
    `${XML_DECLARATION}\n<styleSheet xmlns="${SHEET_NS}">`,
    numberFormats.size > 0
      ? list(
          'numFmts',
          Array.from(numberFormats, ([id, code]) => `<numFmt numFmtId="${id}" formatCode="${escapeXmlAttr(code)}"/>`),
        )
      : '',
    list(
      'fonts',
      fonts.map(font => fontXml(font, color)),
    ),
    list('fills', [
      '<fill><patternFill patternType="none"/></fill>',
      '<fill><patternFill patternType="gray125"/></fill>',
      ...formats.map(format => fillXml(format, color)),
    ]),
    list(
      'borders',
      formats.map(format => borderXml(format, color)),
    ),
    '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>',
    list(
      'cellXfs',
      formats.map((format, index) => formatXml(format, index, fonts.length)),
    ),
    '<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles></styleSheet>',
  ].join('')
  // Damaged workbooks may have no formats.
  return withBaseSections(stylesheet)
}

type ColorXml = (tag: string, index: number) => string

function colorWriter(palette: readonly string[]): ColorXml {
  return (tag, index) => {
    // Index 8 is the first of the palette. A colour below that, or one missing from the palette,
    // is written by its index.
    const rgb = palette[index - FIRST_COLOR]
    return index >= AUTOMATIC ? '' : rgb ? `<${tag} rgb="FF${rgb}"/>` : `<${tag} indexed="${index}"/>`
  }
}

function fontXml(font: OldFont, colorXml: ColorXml): string {
  return `<font>${fontLook(font, colorXml)}<name val="${escapeXmlAttr(font.name)}"/></font>`
}

/**
 * Shared by the stylesheet and the runs in cells. The name is left to the callers, because its tag
 * differs between them.
 */
function fontLook({ size, bold, italic, underline, strike, color }: OldFont, colorXml: ColorXml): string {
  const look = [bold && '<b/>', italic && '<i/>', strike && '<strike/>', underline && '<u/>'].filter(Boolean).join('')
  return `${look}<sz val="${size}"/>${colorXml('color', color)}`
}

/** There is no fourth font. */
function fontPlace(font: number): number {
  // Old numbers skip 4, so 3 stays 3 while 5 means the font at index 4.
  return font > 4 ? font - 1 : font
}

function fillXml({ pattern, front, back }: OldFormat, colorXml: ColorXml): string {
  const colors = colorXml('fgColor', front) + colorXml('bgColor', back)
  // An unknown pattern counts as none, and colours without a pattern are left out.
  return `<fill><patternFill patternType="${PATTERNS[pattern] ?? 'none'}">${pattern === 0 ? '' : colors}</patternFill></fill>`
}

function borderXml({ borders, diagonal }: OldFormat, colorXml: ColorXml): string {
  const edges = borders.map(({ style, color }, at) => {
    // An edge without a line is still written, as an empty element. An unknown line becomes a thin
    // one.
    return style === 0 ? `<${EDGES[at]}/>` : `<${EDGES[at]} style="${LINES[style] ?? 'thin'}">${colorXml('color', color)}</${EDGES[at]}>`
  })
  // The diagonal is a pair of bits: 1 runs down, 2 runs up, 3 is both.
  return `<border${diagonal & 1 ? ' diagonalDown="1"' : ''}${diagonal & 2 ? ' diagonalUp="1"' : ''}>${edges.join('')}</border>`
}

function formatXml(format: OldFormat, index: number, fontCount: number): string {
  // A number beyond the fonts takes the last one. With no fonts at all this is -1, which is raised
  // to 0 below.
  const font = Math.min(fontPlace(format.font), fontCount - 1)
  // General and bottom are the defaults and are left out.
  const alignment = [
    format.horizontal > 0 && `horizontal="${HORIZONTAL[format.horizontal]}"`,
    format.vertical !== 2 && `vertical="${VERTICAL[format.vertical] ?? 'bottom'}"`,
    format.wraps && 'wrapText="1"',
    format.shrinks && 'shrinkToFit="1"',
    format.rotation > 0 && `textRotation="${format.rotation}"`,
    format.indent > 0 && `indent="${format.indent}"`,
  ].filter(Boolean)
  // Two fixed fills stand before those of the formats, hence the 2: format 3 with a pattern uses
  // fill 5 and border 3.
  const ids = `numFmtId="${format.numberFormat}" fontId="${Math.max(0, font)}" fillId="${format.pattern === 0 ? 0 : index + 2}" borderId="${index}" xfId="0"`
  // Cells are locked and show their formulas by default, so only a departure from this is written.
  const isPlain = !format.isOpen && !format.hidesFormula
  const protection = isPlain ? '' : `<protection locked="${format.isOpen ? 0 : 1}" hidden="${format.hidesFormula ? 1 : 0}"/>`
  return `<xf ${ids}${isPlain ? '' : ' applyProtection="1"'}>${alignment.length > 0 ? `<alignment ${alignment.join(' ')}/>` : ''}${protection}</xf>`
}
