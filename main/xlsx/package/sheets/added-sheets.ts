// New sheets, empty or copied from another. Their parts exist from the beginning of a save, so that its edits can reach them.

import {
  R_NS,
  SHEET_NS,
  XML_DECLARATION,
  parseRelationships,
  relationshipKind,
  relsPathFor,
  removeRelationships,
  type PackageEditor,
} from '../../../office-graphics/package'
import { applySplices } from '../../../office-graphics/xml'
import { ElementFinder, indexAttr, rawAttr, readRoot, setAttrs } from '../../../office-graphics/markup'
import { WORKBOOK_PATH } from '../workbook-parts'
import { SheetEditError } from './errors'
import { parseSheetElements, resolveWorksheetPath } from './sheet-elements'
import type { AddedSheet, SheetPlan } from './sheet-plan'

const EMPTY_WORKSHEET = [
  `${XML_DECLARATION}\n<worksheet xmlns="${SHEET_NS}" xmlns:r="${R_NS}">`,
  '<dimension ref="A1"/><sheetViews><sheetView workbookViewId="0"/></sheetViews><sheetData/></worksheet>',
].join('')

/** Nobody else in the save may take these numbers. */
export async function allocateAddedSheets(editor: PackageEditor, additions: SheetPlan['additions']): Promise<AddedSheet[]> {
  if (additions.length === 0) return []
  const partNumbers = editor.paths().map(path => Number(/^xl\/worksheets\/sheet(\d{1,9})\.xml$/.exec(path)?.[1] ?? 0))
  const part = Math.max(0, ...partNumbers) + 1
  const sheets = parseSheetElements(await editor.readText(WORKBOOK_PATH))
  const sheetId = Math.max(0, ...sheets.map(({ xml }) => indexAttr(xml, 'sheetId') ?? 0)) + 1
  const relationship = (await editor.maxRelationshipId(WORKBOOK_PATH)) + 1
  return additions.map(({ name, sheetName = name }, at) => ({
    sheetName,
    name,
    path: `xl/worksheets/sheet${part + at}.xml`,
    sheetId: sheetId + at,
    relationshipId: `rId${relationship + at}`,
  }))
}

/** Copies are taken of sheets as they were saved, before any edit of this save. */
export async function seedAddedSheets(
  editor: PackageEditor,
  additions: SheetPlan['additions'],
  added: readonly AddedSheet[],
): Promise<void> {
  for (const [at, { path }] of added.entries()) {
    const source = additions[at]!.sourceSheetName
    if (source === undefined) editor.add(path, EMPTY_WORKSHEET)
    else await copySheet(editor, source, path)
  }
}

async function copySheet(editor: PackageEditor, source: string, path: string): Promise<void> {
  const sourcePath = await resolveWorksheetPath(editor, source)
  if (!editor.canPatch(sourcePath)) {
    throw new SheetEditError(`${sourcePath} is too large to load — duplicating "${source}" cannot be saved.`, { code: 'too-large' })
  }
  assertNoSheetScopedDefinedNames(await editor.readText(WORKBOOK_PATH), source)
  const relsPath = relsPathFor(sourcePath)
  let hasPrinterSettings = false
  if (editor.has(relsPath)) {
    const rels = await editor.readText(relsPath)
    const kinds = parseRelationships(rels).map(({ type }) => relationshipKind(type))
    if (kinds.some(kind => kind !== 'hyperlink' && kind !== 'printerSettings')) {
      throw new SheetEditError(`Sheet "${source}" carries charts, images, tables, or comments — duplicating it is not supported yet.`, {
        code: 'sheet-copy',
        about: source,
      })
    }
    hasPrinterSettings = kinds.includes('printerSettings')
    // The links keep their ids, so the copied cells still find them.
    const links = removeRelationships(rels, ({ type }) => relationshipKind(type) === 'printerSettings')
    if (kinds.includes('hyperlink')) editor.add(relsPathFor(path), links)
  }
  editor.add(path, cloneWorksheet(await editor.readText(sourcePath), hasPrinterSettings))
}

function assertNoSheetScopedDefinedNames(workbookXml: string, source: string): void {
  const position = parseSheetElements(workbookXml).findIndex(({ name }) => name === source)
  for (const { from, contentFrom } of new ElementFinder(workbookXml).all('definedName')) {
    if (indexAttr(workbookXml.slice(from, contentFrom), 'localSheetId') === position) {
      throw new SheetEditError(`Sheet "${source}" has sheet-scoped defined names — duplicating it is not supported yet.`, {
        code: 'sheet-copy',
        about: source,
      })
    }
  }
}

/** The copy is not the selected tab, has no module of macros, and names no printer settings that it lost. */
function cloneWorksheet(xml: string, hadPrinterSettings: boolean): string {
  const finder = new ElementFinder(xml)
  const children = readRoot(xml)?.children ?? []
  const views = children
    .filter(child => child.name === 'sheetViews')
    .flatMap(({ contentFrom, contentTo }) => [...finder.all('sheetView', contentFrom, contentTo)])
  const printed = hadPrinterSettings ? children.filter(child => child.name === 'pageSetup') : []
  const splices = [
    ...views.map(element => ({ element, attribute: 'tabSelected' })),
    ...children.filter(child => child.name === 'sheetPr').map(element => ({ element, attribute: 'codeName' })),
    ...printed.map(element => ({ element, attribute: 'r:id' })),
  ].flatMap(({ element: { from, contentFrom }, attribute }) => {
    const tag = xml.slice(from, contentFrom)
    return rawAttr(tag, attribute) === undefined ? [] : [{ from, to: contentFrom, insert: setAttrs(tag, { [attribute]: null }) }]
  })
  return applySplices(xml, splices)
}
