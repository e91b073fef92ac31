// The parts of a new workbook from the records of an old one.

import type { CellObject, WorkBook, WorkSheet } from '@e965/xlsx'
import { escapeXmlAttr, escapeXmlText } from '../../../main/office-graphics/xml'
import { escapeCellText, toA1Address, withFutureFunctionMarkers, withoutFutureFunctionMarkers } from '../../../main/xlsx/package'
import type { OldFormats, OldSheet } from './old-formats'
import { writeDrawing } from './write-drawing'
import { writeNotes, type Note } from './write-notes'
import { writeStyles } from './write-styles'

const DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'
const MAIN = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
const RELATIONSHIPS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const PACKAGE = 'http://schemas.openxmlformats.org/package/2006'
const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml'
const DRAWING_TYPE = 'application/vnd.openxmlformats-officedocument.drawing+xml'
const VISIBILITY = ['', ' state="hidden"', ' state="veryHidden"']

interface SheetParts {
  xml: string
  /** Targets of links outside, by relationship id. */
  links: string[]
  notes: Note[]
}

export function writeParts(workbook: WorkBook, formats: OldFormats | undefined): Map<string, string | Uint8Array> {
  const parts = new Map<string, string | Uint8Array>()
  const overrides: [string, string][] = [
    ['/xl/workbook.xml', 'sheet.main'],
    ['/xl/styles.xml', 'styles'],
  ]
  const codes = collectFormats(workbook, formats)
  const pictures = (formats?.pictures ?? []).flatMap((picture, at) => (picture ? [{ ...picture, at: at + 1 }] : []))
  for (const { at, extension, bytes } of pictures) parts.set(`xl/media/image${at}.${extension}`, bytes)
  const pictureRelationships = relationshipsXml(
    pictures.map(({ at, extension }) => relationship(`rId${at}`, 'image', `../media/image${at}.${extension}`)),
  )
  for (const [index, name] of workbook.SheetNames.entries()) {
    const old = formats?.sheets.get(name)
    const places = old?.pictures.filter(({ picture }) => formats?.pictures[picture]) ?? []
    const hasPictures = places.length > 0
    const { xml, links, notes } = writeSheet(workbook.Sheets[name]!, old, codes, hasPictures)
    const number = index + 1
    parts.set(`xl/worksheets/sheet${number}.xml`, xml)
    overrides.push([`/xl/worksheets/sheet${number}.xml`, 'worksheet'])
    const targets = links.map((target, at) => relationship(`rId${at + 1}`, 'hyperlink', target, true))
    if (notes.length > 0) {
      const { comments, drawing } = writeNotes(notes)
      parts.set(`xl/comments${number}.xml`, comments)
      parts.set(`xl/drawings/vmlDrawing${number}.vml`, drawing)
      overrides.push([`/xl/comments${number}.xml`, 'comments'])
      targets.push(relationship('rIdNotes', 'comments', `../comments${number}.xml`))
      targets.push(relationship('rIdBoxes', 'vmlDrawing', `../drawings/vmlDrawing${number}.vml`))
    }
    if (hasPictures) {
      parts.set(`xl/drawings/drawing${number}.xml`, writeDrawing(places, old!))
      parts.set(`xl/drawings/_rels/drawing${number}.xml.rels`, pictureRelationships)
      overrides.push([`/xl/drawings/drawing${number}.xml`, DRAWING_TYPE])
      targets.push(relationship('rIdPictures', 'drawing', `../drawings/drawing${number}.xml`))
    }
    if (targets.length > 0) parts.set(`xl/worksheets/_rels/sheet${number}.xml.rels`, relationshipsXml(targets))
  }
  const sheets = workbook.SheetNames.map((_, index) => relationship(`rId${index + 1}`, 'worksheet', `worksheets/sheet${index + 1}.xml`))
  parts.set('xl/workbook.xml', writeWorkbook(workbook))
  parts.set('xl/_rels/workbook.xml.rels', relationshipsXml([...sheets, relationship('rIdStyles', 'styles', 'styles.xml')]))
  parts.set('xl/styles.xml', formats ? writeStyles(formats) : writeStyles(plainFormats(codes)))
  parts.set('_rels/.rels', relationshipsXml([relationship('rId1', 'officeDocument', 'xl/workbook.xml')]))
  parts.set('[Content_Types].xml', contentTypes(overrides))
  return new Map([...parts].toReversed())
}

function writeWorkbook({ SheetNames, Workbook: settings }: WorkBook): string {
  const sheets = SheetNames.map((name, index) => {
    return `<sheet name="${escapeXmlAttr(name)}" sheetId="${index + 1}"${VISIBILITY[settings?.Sheets?.[index]?.Hidden ?? 0]} r:id="rId${index + 1}"/>`
  })
  const names = (settings?.Names ?? []).flatMap(({ Name, Ref, Sheet }) => {
    if (!Name || !Ref || /#REF!|undefined/.test(Ref)) return []
    const scope = Sheet === undefined ? '' : ` localSheetId="${Sheet}"`
    return [
      `<definedName name="${escapeXmlAttr(Name)}"${scope}${Name === '_xlnm._FilterDatabase' ? ' hidden="1"' : ''}>${escapeXmlText(Ref)}</definedName>`,
    ]
  })
  const properties = settings?.WBProps?.date1904 ? '<workbookPr date1904="1"/>' : ''
  return [
    `${DECLARATION}<workbook xmlns="${MAIN}" xmlns:r="${RELATIONSHIPS}">${properties}<sheets>${sheets.join('')}</sheets>`,
    names.length > 0 ? `<definedNames>${names.join('')}</definedNames>` : '',
    '</workbook>',
  ].join('')
}

/** The order of the elements is that of the schema. */
function writeSheet(sheet: WorkSheet, old: OldSheet | undefined, codes: readonly string[], hasPictures: boolean): SheetParts {
  const links: string[] = []
  const notes: Note[] = []
  const hyperlinks: string[] = []
  const cells = ((sheet as { '!data'?: (CellObject | undefined)[][] })['!data'] ?? []) as (CellObject | undefined)[][]
  const rows: string[] = []
  const lastRow = [...(old?.rows.keys() ?? []), ...(old?.cells.keys() ?? [])].reduce((last, row) => Math.max(last, row), cells.length - 1)
  for (let row = 0; row <= lastRow; row++) {
    const formats = old?.cells.get(row)
    const columns = Array.from(new Set([...(formats?.keys() ?? []), ...Object.keys(cells[row] ?? []).map(Number)])).toSorted(
      (a, b) => a - b,
    )
    const texts = columns.map(column => {
      const cell = cells[row]?.[column]
      if (cell?.c?.length) notes.push({ row, column, author: cell.c[0]!.a ?? '', text: cell.c.map(({ t }) => t).join('\n') })
      if (cell?.l?.Target) hyperlinks.push(hyperlink(toA1Address(row, column), cell.l.Target, links))
      return writeCell(cell, toA1Address(row, column), formats?.get(column) ?? Math.max(0, codes.indexOf(String(cell?.z ?? 'General'))))
    })
    const attributes = rowAttributes(old, row)
    if (texts.join('') !== '' || attributes !== '') rows.push(`<row r="${row + 1}"${attributes}>${texts.join('')}</row>`)
  }
  const merges = (sheet['!merges'] ?? []).map(({ s, e }) => `<mergeCell ref="${toA1Address(s.r, s.c)}:${toA1Address(e.r, e.c)}"/>`)
  const filter = sheet['!autofilter']?.ref
  const { left, right, top, bottom, header, footer } = {
    left: 0.7,
    right: 0.7,
    top: 0.75,
    bottom: 0.75,
    header: 0.3,
    footer: 0.3,
    ...sheet['!margins'],
  }
  const xml = [
    `${DECLARATION}<worksheet xmlns="${MAIN}" xmlns:r="${RELATIONSHIPS}">`,
    old ? writeView(old) + writeDefaults(old) + writeColumns(old) : '',
    `<sheetData>${rows.join('')}</sheetData>`,
    sheet['!protect'] ? '<sheetProtection sheet="1" objects="1" scenarios="1"/>' : '',
    filter ? `<autoFilter ref="${escapeXmlAttr(filter)}"/>` : '',
    merges.length > 0 ? `<mergeCells count="${merges.length}">${merges.join('')}</mergeCells>` : '',
    hyperlinks.length > 0 ? `<hyperlinks>${hyperlinks.join('')}</hyperlinks>` : '',
    `<pageMargins left="${left}" right="${right}" top="${top}" bottom="${bottom}" header="${header}" footer="${footer}"/>`,
    hasPictures ? '<drawing r:id="rIdPictures"/>' : '',
    notes.length > 0 ? '<legacyDrawing r:id="rIdBoxes"/>' : '',
    '</worksheet>',
  ].join('')
  return { xml, links, notes }
}

function writeCell(cell: CellObject | undefined, address: string, format: number): string {
  const style = format > 0 ? ` s="${format}"` : ''
  if (!cell || (cell.v === undefined && !cell.f)) return style && `<c r="${address}"${style}/>`
  const formula = cell.f ? writeFormula(cell) : ''
  if (cell.t === 'b') return `<c r="${address}"${style} t="b">${formula}<v>${cell.v ? 1 : 0}</v></c>`
  if (cell.t === 'e') return `<c r="${address}"${style} t="e">${formula}<v>${escapeXmlText(errorName(cell))}</v></c>`
  if (cell.t === 'n') return `<c r="${address}"${style}>${formula}<v>${Number(cell.v)}</v></c>`
  const text = escapeCellText(String(cell.v ?? ''))
  if (formula) return `<c r="${address}"${style} t="str">${formula}<v>${text}</v></c>`
  return `<c r="${address}"${style} t="inlineStr"><is><t xml:space="preserve">${text}</t></is></c>`
}

function writeFormula({ f = '', F: range }: CellObject): string {
  // Formulas that could not be read leave their result.
  if (/undefined|\bNaN\b/.test(f)) return ''
  const text = escapeXmlText(withFutureFunctionMarkers(withoutFutureFunctionMarkers(f)))
  return range ? `<f t="array" ref="${escapeXmlAttr(range)}">${text}</f>` : `<f>${text}</f>`
}

const ERROR_NAMES = new Map([
  [0, '#NULL!'],
  [7, '#DIV/0!'],
  [15, '#VALUE!'],
  [23, '#REF!'],
  [29, '#NAME?'],
  [36, '#NUM!'],
  [42, '#N/A'],
])

function errorName({ v }: CellObject): string {
  return ERROR_NAMES.get(Number(v)) ?? '#N/A'
}

/** A place in the workbook begins with "#". */
function hyperlink(address: string, target: string, links: string[]): string {
  if (target.startsWith('#')) return `<hyperlink ref="${address}" location="${escapeXmlAttr(target.slice(1))}"/>`
  links.push(target)
  return `<hyperlink ref="${address}" r:id="rId${links.length}"/>`
}

function rowAttributes(old: OldSheet | undefined, row: number): string {
  const found = old?.rows.get(row)
  if (!found) return ''
  const { height, isCustomHeight, hidden, level, collapsed, format } = found
  return [
    format !== undefined && ` s="${format}" customFormat="1"`,
    height > 0 && (isCustomHeight || height !== old?.defaultRowHeight) && ` ht="${height}"${isCustomHeight ? ' customHeight="1"' : ''}`,
    hidden && ' hidden="1"',
    level > 0 && ` outlineLevel="${level}"`,
    collapsed && ' collapsed="1"',
  ]
    .filter(Boolean)
    .join('')
}

function writeView({ view }: OldSheet): string {
  const { gridLines, headings, rightToLeft, frozen } = view
  const look = `${gridLines ? '' : ' showGridLines="0"'}${headings ? '' : ' showRowColHeaders="0"'}${rightToLeft ? ' rightToLeft="1"' : ''}`
  if (!frozen || frozen.columns + frozen.rows === 0) return `<sheetViews><sheetView${look} workbookViewId="0"/></sheetViews>`
  const { columns, rows } = frozen
  const pane = columns === 0 ? 'bottomLeft' : rows === 0 ? 'topRight' : 'bottomRight'
  const split = `${columns ? ` xSplit="${columns}"` : ''}${rows ? ` ySplit="${rows}"` : ''}`
  const corner = toA1Address(rows, columns)
  return `<sheetViews><sheetView${look} workbookViewId="0"><pane${split} topLeftCell="${corner}" activePane="${pane}" state="frozen"/></sheetView></sheetViews>`
}

function writeDefaults({ defaultRowHeight, defaultColumnWidth }: OldSheet): string {
  const width = defaultColumnWidth === undefined ? '' : ` baseColWidth="${defaultColumnWidth}"`
  return defaultRowHeight ? `<sheetFormatPr${width} defaultRowHeight="${defaultRowHeight}"/>` : ''
}

function writeColumns({ columns }: OldSheet): string {
  const texts = columns
    .toSorted((a, b) => a.first - b.first)
    .map(({ first, last, width, hidden, level, collapsed, format }) => {
      const look = `${hidden ? ' hidden="1"' : ''}${level > 0 ? ` outlineLevel="${level}"` : ''}${collapsed ? ' collapsed="1"' : ''}`
      return `<col min="${first + 1}" max="${Math.min(last, 255) + 1}" width="${width}" customWidth="1"${format > 0 ? ` style="${format}"` : ''}${look}/>`
    })
  return texts.length > 0 ? `<cols>${texts.join('')}</cols>` : ''
}

/** Without formats of cells, their number formats are all there is. */
function collectFormats({ Sheets }: WorkBook, formats: OldFormats | undefined): string[] {
  const codes = new Set(['General'])
  if (formats) return [...codes]
  for (const sheet of Object.values(Sheets)) {
    for (const row of (sheet as { '!data'?: (CellObject | undefined)[][] })['!data'] ?? [])
      for (const cell of row ?? []) codes.add(String(cell?.z ?? 'General'))
  }
  return [...codes]
}

function plainFormats(codes: readonly string[]): OldFormats {
  const font = { name: 'Arial', size: 10, bold: false, italic: false, underline: false, strike: false, color: 64 }
  const edges = Array.from({ length: 5 }, () => ({ style: 0, color: 64 }))
  const plain = {
    font: 0,
    horizontal: 0,
    vertical: 2,
    wraps: false,
    shrinks: false,
    rotation: 0,
    indent: 0,
    borders: edges,
    diagonal: 0,
    pattern: 0,
    front: 64,
    back: 65,
  }
  return {
    fonts: [font],
    formats: codes.map((_, at) => ({ ...plain, numberFormat: at === 0 ? 0 : 163 + at })),
    numberFormats: new Map(codes.slice(1).map((code, at) => [164 + at, code])),
    palette: [],
    pictures: [],
    sheets: new Map(),
  }
}

function contentTypes(overrides: readonly [string, string][]): string {
  const texts = overrides.map(
    ([name, type]) => `<Override PartName="${name}" ContentType="${type.includes('/') ? type : `${TYPE}.${type}+xml`}"/>`,
  )
  const defaults = [
    `<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>`,
    `<Default Extension="xml" ContentType="application/xml"/>`,
    ...['png', 'jpeg', 'tiff'].map(extension => `<Default Extension="${extension}" ContentType="image/${extension}"/>`),
    ...['emf', 'wmf'].map(extension => `<Default Extension="${extension}" ContentType="image/x-${extension}"/>`),
    `<Default Extension="vml" ContentType="application/vnd.openxmlformats-officedocument.vmlDrawing"/>`,
  ]
  return `${DECLARATION}<Types xmlns="${PACKAGE}/content-types">${defaults.join('')}${texts.join('')}</Types>`
}

function relationshipsXml(relationships: readonly string[]): string {
  return `${DECLARATION}<Relationships xmlns="${PACKAGE}/relationships">${relationships.join('')}</Relationships>`
}

function relationship(id: string, kind: string, target: string, isExternal = false): string {
  return `<Relationship Id="${id}" Type="${RELATIONSHIPS}/${kind}" Target="${escapeXmlAttr(target)}"${isExternal ? ' TargetMode="External"' : ''}/>`
}
