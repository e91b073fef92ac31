// The parts of a new workbook from the records of an old one.

import type { CellObject, WorkBook } from '@e965/xlsx'
import {
  CONTENT_TYPES_PATH,
  R_NS,
  SHEET_NS,
  XML_DECLARATION,
  contentTypesXml,
  relationshipsXml,
  relsPathFor,
  type NewRelationship,
} from '../../../main/office-graphics/package'
import { escapeXmlAttr, escapeXmlText } from '../../../main/office-graphics/xml'
import { commentsPartXml, noteBoxesPartXml } from '../../../main/xlsx/features'
import type { OldFormats } from './old-formats'
import { newName, withNewNames } from './old-names'
import { withQuotedSheets } from './other-workbooks'
import { writeDrawing } from './write-drawing'
import { writeSheet } from './write-sheet'
import { runWriter, writeStyles } from './write-styles'

const DECLARATION = `${XML_DECLARATION}\n`
/**
 * Start of the types that are given by a short name, such as "worksheet" or "styles".
 */
const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml'
const DRAWING_TYPE = 'application/vnd.openxmlformats-officedocument.drawing+xml'
/**
 * Types by file extension, for the parts that are set without a type of their own: pictures and
 * the boxes of notes.
 */
const EXTENSION_TYPES = {
  png: 'image/png',
  jpeg: 'image/jpeg',
  tiff: 'image/tiff',
  emf: 'image/x-emf',
  wmf: 'image/x-wmf',
  vml: 'application/vnd.openxmlformats-officedocument.vmlDrawing',
}
/**
 * The place in the list is the number in the sheet's Hidden setting: 0 is visible, 1 hidden, 2
 * very hidden.
 */
const VISIBILITY = ['', ' state="hidden"', ' state="veryHidden"']

/**
 * Sheets refer to styles, pictures, links and notes by number or id only. So the lists behind
 * these numbers are made once here and handed on in the same order to whatever writes either side.
 */
export function writeParts(workbook: WorkBook, formats: OldFormats | undefined, isCalculated: boolean): Map<string, string | Uint8Array> {
  const parts = new Map<string, string | Uint8Array>()
  const types: Record<string, string> = {}
  const set = (path: string, xml: string, type?: string): void => {
    parts.set(path, xml)
    // A type with a slash is complete, while a short one is filled in: "styles" becomes the common
    // start, ".styles+xml" behind it.
    if (type) types[path] = type.includes('/') ? type : `${TYPE}.${type}+xml`
  }
  const relate = (owner: string, relationships: readonly NewRelationship[]): void => {
    // An owner without relationships gets no part for them. The empty owner stands for the package
    // itself.
    if (relationships.length > 0) set(relsPathFor(owner), DECLARATION + relationshipsXml(relationships))
  }
  const codes = collectFormats(workbook, formats)
  // Pictures that could not be read leave a gap, and the others keep their numbers: if the second
  // of three is missing, image1 and image3 are written.
  const pictures = (formats?.pictures ?? []).flatMap((picture, at) => (picture ? [{ ...picture, at: at + 1 }] : []))
  for (const { at, extension, bytes } of pictures) parts.set(`xl/media/image${at}.${extension}`, bytes)
  for (const [index, name] of workbook.SheetNames.entries()) {
    const old = formats?.sheets.get(name)
    // A place whose picture is missing is dropped, because its relationship would lead nowhere.
    const places = old?.pictures.filter(({ picture }) => formats?.pictures[picture]) ?? []
    // The sheet mentions its drawing only if told that there are places, so this condition must
    // stay the same as the one that writes the drawing below.
    const { xml, links, notes } = writeSheet(workbook.Sheets[name]!, old, codes, places.length > 0, formats && runWriter(formats))
    const number = index + 1
    const path = `xl/worksheets/sheet${number}.xml`
    set(path, xml, 'worksheet')
    // The sheet calls its links rId1, rId2 and so on by their position, so they must come first
    // and in this order. The relationships added later have names as ids, which cannot collide
    // with these numbers.
    const related: NewRelationship[] = links.map(target => ({ kind: 'hyperlink', target, isExternal: true }))
    if (notes.length > 0) {
      set(`xl/comments${number}.xml`, commentsPartXml(notes), 'comments')
      set(`xl/drawings/vmlDrawing${number}.vml`, noteBoxesPartXml(notes))
      related.push({ id: 'rIdNotes', kind: 'comments', target: `../comments${number}.xml` })
      related.push({ id: 'rIdBoxes', kind: 'vmlDrawing', target: `../drawings/vmlDrawing${number}.vml` })
    }
    if (places.length > 0) {
      const drawingPath = `xl/drawings/drawing${number}.xml`
      // Places come from the old sheet, so it exists whenever there are some.
      set(drawingPath, writeDrawing(places, old!), DRAWING_TYPE)
      // A drawing is related to all pictures of the workbook, not just its own, as places use the
      // workbook's numbers. The ids are explicit because a gap would otherwise shift those behind
      // it.
      relate(
        drawingPath,
        pictures.map(({ at, extension }) => ({ id: `rId${at}`, kind: 'image', target: `../media/image${at}.${extension}` })),
      )
      related.push({ id: 'rIdPictures', kind: 'drawing', target: `../drawings/drawing${number}.xml` })
    }
    relate(path, related)
  }
  // Sheets come first, since the workbook refers to them as rId1, rId2 and so on in the order of
  // their names.
  const sheets = workbook.SheetNames.map((_, index) => ({ kind: 'worksheet', target: `worksheets/sheet${index + 1}.xml` }))
  set('xl/workbook.xml', writeWorkbook(workbook, isCalculated), 'sheet.main')
  relate('xl/workbook.xml', [...sheets, { id: 'rIdStyles', kind: 'styles', target: 'styles.xml' }])
  // Without old formats, the styles are built from the same list of codes in which the sheets
  // looked up their cells.
  set('xl/styles.xml', writeStyles(formats ?? plainFormats(codes)), 'styles')
  relate('', [{ kind: 'officeDocument', target: 'xl/workbook.xml' }])
  // This must follow the other parts, since each call of set may add a type to the list.
  set(CONTENT_TYPES_PATH, DECLARATION + contentTypesXml(types, EXTENSION_TYPES))
  // A map keeps the order of insertion, so turning it round puts the content types first, then the
  // relationships of the package, then the workbook's parts before the sheets.
  return new Map([...parts].toReversed())
}

function writeWorkbook({ SheetNames, Workbook: settings }: WorkBook, isCalculated: boolean): string {
  const sheets = SheetNames.map((name, index) => {
    return `<sheet name="${escapeXmlAttr(name)}" sheetId="${index + 1}"${VISIBILITY[settings?.Sheets?.[index]?.Hidden ?? 0]} r:id="rId${index + 1}"/>`
  })
  const names = (settings?.Names ?? []).flatMap(({ Name, Ref, Sheet }) => {
    // A reference containing "undefined" was not read properly, and a name without a reference has
    // no meaning, so both are left out.
    if (!Name || !Ref || Ref.includes('undefined')) return []
    const isGone = Ref.includes('#REF!')
    // Built-in names, such as print areas, are dropped when their target is gone. Other names stay
    // as a bare #REF!, so that formulas using them still find the name.
    if (isGone && Name.startsWith('_xlnm.')) return []
    // Sheet 0 is a real scope, so only undefined means the whole workbook.
    const scope = Sheet === undefined ? '' : ` localSheetId="${Sheet}"`
    return [
      `<definedName name="${escapeXmlAttr(newName(Name))}"${scope}${Name === '_xlnm._FilterDatabase' ? ' hidden="1"' : ''}>${isGone ? '#REF!' : escapeXmlText(withNewNames(withQuotedSheets(Ref)))}</definedName>`,
    ]
  })
  const properties = settings?.WBProps?.date1904 ? '<workbookPr date1904="1"/>' : ''
  // The parts stand in the order of the schema. If the results were not calculated, the program
  // that opens the workbook is told to do so on loading.
  return [
    `${DECLARATION}<workbook xmlns="${SHEET_NS}" xmlns:r="${R_NS}">${properties}<sheets>${sheets.join('')}</sheets>`,
    names.length > 0 ? `<definedNames>${names.join('')}</definedNames>` : '',
    isCalculated ? '' : '<calcPr fullCalcOnLoad="1"/>',
    '</workbook>',
  ].join('')
}

/** Without formats of cells, their number formats are all there is. */
function collectFormats({ Sheets }: WorkBook, formats: OldFormats | undefined): string[] {
  // General must be first, because style 0 is what cells without a style get.
  const codes = new Set(['General'])
  // With old formats, cells take their style numbers from there, and the codes of the cells are
  // not needed.
  if (formats) return [...codes]
  for (const sheet of Object.values(Sheets)) {
    // Both rows and cells may be missing in between. A cell without a code counts as General.
    for (const row of (sheet as { '!data'?: (CellObject | undefined)[][] })['!data'] ?? [])
      for (const cell of row ?? []) codes.add(String(cell?.z ?? 'General'))
  }
  return [...codes]
}

/**
 * Makes one format for each code at the same index, so that a cell's position in the codes is its
 * style. The codes General, 0.00 and 0% get the number formats 0, 164 and 165, as numbers below
 * 164 are reserved for built-in ones.
 */
function plainFormats(codes: readonly string[]): OldFormats {
  const font = { name: 'Arial', size: 10, bold: false, italic: false, underline: false, strike: false, color: 64 }
  // Left, right, top, bottom and diagonal, all without a line.
  const edges = Array.from({ length: 5 }, () => ({ style: 0, color: 64 }))
  // These are the values for which the stylesheet writes nothing special: vertical 2 is the
  // bottom, and colours from 64 on are left to the program.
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
    isOpen: false,
    hidesFormula: false,
  }
  return {
    fonts: [font],
    formats: codes.map((_, at) => ({ ...plain, numberFormat: at === 0 ? 0 : 163 + at })),
    numberFormats: new Map(codes.slice(1).map((code, at) => [164 + at, code])),
    palette: [],
    pictures: [],
    runs: new Map(),
    sheets: new Map(),
  }
}
