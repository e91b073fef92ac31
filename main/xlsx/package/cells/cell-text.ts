// The text of one cell: written for a value, with another format, or with a new stored result.

import { LONGEST_TEXT, type CellScalar, type RichRun, type WorkbookStyleEdit } from '../../contract'
import { escapeXmlText, applySplices } from '../../../office-graphics/xml'
import { ElementFinder, attributeText, indexAttr, rawAttr, setAttrs, tagEnd } from '../../../office-graphics/markup'
import { toA1Address } from '../references/a1'
import { withFutureFunctionMarkers } from '../references/future-functions'
import type { StylesheetEditor } from '../styles/stylesheet'

const EMPTY = '/>'
/** Those that every program knows. */
const ERROR = /^#(?:NULL!|DIV\/0!|VALUE!|REF!|NAME\?|NUM!|N\/A)$/
const ESCAPED = /_x([0-9A-Fa-f]{4})_/g

/** What a cell holds. A formula counts before the value; its result is calculated when the file is opened. */
export interface CellContent {
  value: CellScalar
  formula?: string
  array?: ArrayMark
}

/** Tells a formula that takes and gives many values. */
export interface ArrayMark {
  /** Number of the cell metadata that lets its results spill. */
  metadata: number
  /** The cells that its results take. */
  ref: string
}

/** One change of a cell, in the coordinates after the save's changes of rows and columns. */
export interface CellEdit {
  /** The name that the sheet has in the saved file. */
  sheetName: string
  row: number
  column: number
  /** False: only the format changes. */
  writeValue: boolean
  cell: CellContent
  style?: WorkbookStyleEdit
  /** The runs of a text; `cell.value` holds them joined. */
  rich?: readonly RichRun[]
  /** Back to the default format before `style` applies. */
  styleReset?: boolean
}

/** Texts stand in their cells: the shared strings of a workbook are never changed. Empty when there is nothing to write. */
export function serializeStyledCell(row: number, column: number, content: CellContent, style?: number, runs?: readonly RichRun[]): string {
  return cellWith(row, column, serializeContent(content, runs), style)
}

/** The text of a cell after its address and format, which many cells can share. */
export function serializeContent({ value, formula, array }: CellContent, runs: readonly RichRun[] = []): string {
  if (formula) {
    const marks = array
      ? `${attributeText('cm', array.metadata)}><f${attributeText('t', 'array')}${attributeText('ref', array.ref)}`
      : '><f'
    return `${marks}>${escapeXmlText(withFutureFunctionMarkers(formula.replace(/^=/, ''), array !== undefined))}</f></c>`
  }
  if (value === null) return EMPTY
  if (typeof value === 'boolean') return ` t="b"><v>${value ? 1 : 0}</v></c>`
  if (typeof value === 'number') return `><v>${value}</v></c>`
  // As a text it would count as one in other cells.
  if (runs.length === 0 && ERROR.test(value)) return ` t="e"><v>${value}</v></c>`
  const text =
    runs.length > 0 ? runs.map(run => `<r>${serializeRunProperties(run)}${textElement(run.text)}</r>`).join('') : textElement(value)
  return ` t="inlineStr"><is>${text}</is></c>`
}

/** Puts new content into a cell and keeps its format. */
export function withContent(cell: string, row: number, column: number, content: string): string {
  return cellWith(row, column, content, indexAttr(cell.slice(0, tagEnd(cell, 0)), 's'))
}

/** `cell` is the text of the cell so far, empty when it does not exist. So may be the answer. */
export function applyEditToCellXml(
  cell: string,
  row: number,
  column: number,
  edit: Omit<CellEdit, 'sheetName' | 'row' | 'column'>,
  stylesheet?: StylesheetEditor,
): string {
  const tag = cell.slice(0, tagEnd(cell, 0))
  const oldStyle = indexAttr(tag, 's')
  const newStyle = styleOf(edit, oldStyle ?? 0, stylesheet)
  if (edit.writeValue) return serializeStyledCell(row, column, edit.cell, newStyle ?? oldStyle, edit.rich)
  if (newStyle === undefined) return cell
  if (cell === '') return serializeStyledCell(row, column, { value: null }, newStyle)
  return setAttrs(tag, { s: newStyle }) + cell.slice(tag.length)
}

/** Stores the result of a formula, the first where it has several. A cell without one stays as it is. */
export function patchFormulaCachedValue(cell: string, value: CellScalar, array?: ArrayMark): string {
  const finder = new ElementFinder(cell)
  const formula = finder.next('f')
  if (!formula) return cell
  const tag = cell.slice(0, tagEnd(cell, 0))
  const type = typeof value === 'boolean' ? 'b' : typeof value !== 'string' || value === '' ? null : ERROR.test(value) ? 'e' : 'str'
  const text = value === null || value === '' ? '' : `<v>${typeof value === 'string' ? escapeCellText(value) : Number(value)}</v>`
  const old = Array.from(finder.all('v'), ({ from, to }) => ({ from, to, insert: '' }))
  const formulaTag = cell.slice(formula.from, formula.contentFrom)
  const isOlderArray = rawAttr(formulaTag, 't') === 'array' && rawAttr(tag, 'cm') === undefined
  return applySplices(cell, [
    { from: 0, to: tag.length, insert: setAttrs(tag, { t: type, ...(array && !isOlderArray && { cm: array.metadata }) }) },
    ...(array && !isOlderArray
      ? [{ from: formula.from, to: formula.contentFrom, insert: setAttrs(formulaTag, { t: 'array', ref: array.ref }) }]
      : []),
    { from: formula.to, to: formula.to, insert: text },
    ...old,
  ])
}

/**
 * Text in a cell. Characters that XML forbids have a form of their own there, and so have returns, which a parser would turn into line
 * feeds, and what looks like that form.
 */
export function escapeCellText(text: string): string {
  // oxlint-disable-next-line no-control-regex
  return escapeXmlText(withMarks(text, /[\u0000-\u0008\u000B-\u001F\uFFFE\uFFFF]/g))
}

/** The same for an attribute, not yet escaped: a parser would turn line breaks there into blanks. */
export function cellTextInAttribute(text: string): string {
  // oxlint-disable-next-line no-control-regex
  return withMarks(text, /[\u0000-\u001F\uFFFE\uFFFF]/g)
}

/** The way back, with line ends as cells have them. */
export function decodeCellText(stored: string): string {
  const text = stored.includes('_x') ? stored.replace(ESCAPED, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16))) : stored
  // A damaged file may repeat a text of megabytes in every cell.
  return (text.includes('\r') ? text.replaceAll('\r\n', '\n') : text).slice(0, LONGEST_TEXT)
}

function withMarks(text: string, characters: RegExp): string {
  return text
    .replace(/_(?=x[0-9A-Fa-f]{4}_)/g, '_x005F_')
    .replace(characters, character => `_x${character.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}_`)
}

/** An empty cell without a format needs no text. */
function cellWith(row: number, column: number, content: string, style?: number): string {
  if (style === undefined) return content === EMPTY ? '' : `<c r="${toA1Address(row, column)}"${content}`
  return `<c r="${toA1Address(row, column)}" s="${style}"${content}`
}

function styleOf(
  { style, styleReset }: Pick<CellEdit, 'style' | 'styleReset'>,
  old: number,
  stylesheet?: StylesheetEditor,
): number | undefined {
  if (style && stylesheet) return stylesheet.resolveStyle(styleReset ? 0 : old, style)
  return styleReset ? 0 : undefined
}

function textElement(text: string): string {
  return `<t xml:space="preserve">${escapeCellText(text)}</t>`
}

function serializeRunProperties(run: RichRun): string {
  const color = /^#?([0-9a-f]{6})$/i.exec(run.color ?? '')?.[1]
  const properties = [
    run.bold && '<b/>',
    run.italic && '<i/>',
    run.strikethrough && '<strike/>',
    run.underline && '<u/>',
    run.size !== undefined && `<sz${attributeText('val', run.size)}/>`,
    color && `<color rgb="FF${color.toUpperCase()}"/>`,
    run.family !== undefined && `<rFont${attributeText('val', run.family)}/>`,
    run.vertAlign && `<vertAlign val="${run.vertAlign}"/>`,
  ]
  const text = properties.filter(Boolean).join('')
  return text && `<rPr>${text}</rPr>`
}
