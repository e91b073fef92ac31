// A sheet that begins as a copy of another. Its notes, charts, tables and names become its own: what is changed here stays as it was there.

import { applySplices } from '../../../office-graphics/xml'
import {
  CONTENT_TYPES_PATH,
  contentTypeOf,
  parseRelationships,
  relationshipKind,
  relativeTarget,
  relsPathFor,
  removeRelationships,
  type PackageEditor,
} from '../../../office-graphics/package'
import { ElementFinder, findElements, firstTag, indexAttr, rawAttr, readAttr, readRoot, setAttrs } from '../../../office-graphics/markup'
import { formulaPartOf, rewriteAllFormulas, rewriteFormulas, type FormulaPart } from '../dependents/formula-texts'
import { changeTags } from '../markup/change-tags'
import { renameTablesInFormula } from '../references/column-names'
import { SheetMap, renameSheetInFormula, type SheetRenames } from '../references/sheet-names'
import { WORKBOOK_PATH } from '../workbook-parts'
import { SheetEditError } from './errors'
import { parseSheetElements, resolveWorksheetPath } from './sheet-elements'
import { renameSheetReferences } from './sheet-mentions'

/** What a sheet may lead to so that it can be copied. */
const COPIED_KINDS = new Set(['hyperlink', 'printerSettings', 'comments', 'threadedComment', 'vmlDrawing', 'drawing', 'image', 'table'])
/** Pictures and embedded files never change: the copies show the same ones. */
const HAS_MARKUP = /\.(?:xml|vml)$/i
const CONVERSATION_ID = /(?<=\{)[\da-f]{8}(?=-[\da-f]{4}-)/gi

interface Copy {
  /** By which the save knows the new sheet. */
  sheetName: string
  path: string
  /** Its position in the file's list of sheets, where names count. */
  position: number
  tableNames: Readonly<Record<string, string>>
}

/** What is called in another way on the copy than on the original. */
interface Renames {
  source: string
  sheets: SheetRenames
  /** By names in small letters. */
  tables: ReadonlyMap<string, string>
}

/** Answers the parts that the copy has in the place of the original's. */
export async function copySheet(
  editor: PackageEditor,
  source: string,
  { sheetName, path, position, tableNames }: Copy,
): Promise<Map<string, string>> {
  const sourcePath = await resolveWorksheetPath(editor, source)
  if (!editor.canPatch(sourcePath)) throw tooLarge(sourcePath, source)
  const relationships = await editor.relationshipsOf(sourcePath)
  if (relationships.some(({ type }) => !COPIED_KINDS.has(relationshipKind(type)))) throw notCopied(source)
  const renames = {
    source,
    sheets: new SheetMap([[source, sheetName]]),
    tables: new Map(Object.entries(tableNames).map(([old, name]) => [old.toLowerCase(), name])),
  }
  const hasPrinterSettings = relationships.some(({ type }) => relationshipKind(type) === 'printerSettings')
  const xml = withOwnCells(cloneWorksheet(await editor.readText(sourcePath), hasPrinterSettings), renames.sheets)
  editor.add(path, withOwnTables(xml, 'worksheet', renames))
  const copies = new Map([[sourcePath, path]])
  await copyRelated(editor, sourcePath, copies, renames)
  await editor.change(WORKBOOK_PATH, workbook => withCopiedNames(workbook, renames, position))
  return copies
}

/** Gives the copy of a part copies of all that the original leads to. */
async function copyRelated(editor: PackageEditor, owner: string, copies: Map<string, string>, renames: Renames): Promise<void> {
  const relsPath = relsPathFor(owner)
  if (!editor.has(relsPath)) return
  const copy = copies.get(owner)!
  const rels = removeRelationships(await editor.readText(relsPath), ({ type }) => relationshipKind(type) === 'printerSettings')
  const targets = new Map<string, string>()
  for (const { target, external } of parseRelationships(rels)) {
    const path = editor.partAt(owner, target)
    if (external || !editor.has(path)) continue
    if (HAS_MARKUP.test(path) && !copies.has(path)) {
      copies.set(path, await copyPart(editor, path, renames))
      await copyRelated(editor, path, copies, renames)
    }
    targets.set(target, relativeTarget(copy, copies.get(path) ?? path))
  }
  if (parseRelationships(rels).length === 0) return
  const own = changeTags(rels, 'Relationship', tag => {
    const target = rawAttr(tag, 'TargetMode')?.toLowerCase() === 'external' ? undefined : targets.get(readAttr(tag, 'Target') ?? '')
    return target === undefined ? tag : setAttrs(tag, { Target: target })
  })
  editor.add(relsPathFor(copy), own)
}

async function copyPart(editor: PackageEditor, path: string, renames: Renames): Promise<string> {
  if (!editor.canPatch(path)) throw tooLarge(path, renames.source)
  const [, before, after] = /^(.*?)\d*(\.\w+)$/.exec(path)!
  const copy = editor.allocatePartPath(before!, after!)
  const part = formulaPartOf(path)
  const text = await editor.readText(path)
  const number = Number(/\d+(?=\.\w+$)/.exec(copy)![0])
  const xml = /threadedComment|comments/i.test(path) ? withOwnConversations(text, number) : text
  const named = part === 'table' ? await withOwnName(editor, path, xml, renames) : xml
  editor.add(copy, part ? withOwnTables(renameSheetReferences(named, part, renames.sheets), part, renames) : named)
  const type = contentTypeOf(await editor.readText(CONTENT_TYPES_PATH), path)
  if (type !== undefined) await editor.addContentTypes({ [copy]: type })
  return copy
}

/** Notes find their conversations by ids that no other sheet may have. Those of persons stay. */
function withOwnConversations(xml: string, number: number): string {
  const own = (text: string): string =>
    text.replaceAll(CONVERSATION_ID, digits => ((parseInt(digits, 16) + number) % 2 ** 32).toString(16).toUpperCase().padStart(8, '0'))
  const inTags = ['comment', 'threadedComment'].reduce(
    (part, name) =>
      changeTags(part, name, tag => {
        const ids = ['xr:uid', 'id', 'parentId'].flatMap(attribute => {
          const id = rawAttr(tag, attribute)
          return id === undefined ? [] : [[attribute, own(id)] as const]
        })
        return ids.length === 0 ? tag : setAttrs(tag, Object.fromEntries(ids))
      }),
    xml,
  )
  const authors = findElements(inTags, 'author').filter(({ contentFrom }) => inTags.startsWith('tc=', contentFrom))
  return applySplices(
    inTags,
    authors.map(({ contentFrom: from, contentTo: to }) => ({ from, to, insert: own(inTags.slice(from, to)) })),
  )
}

/** Tables are told apart by their numbers and names in the whole workbook. One that takes its rows from elsewhere has more than can be copied. */
async function withOwnName(editor: PackageEditor, path: string, xml: string, { source, tables }: Renames): Promise<string> {
  const tag = firstTag(xml, 'table') ?? ''
  const name = tables.get((readAttr(tag, 'displayName') ?? readAttr(tag, 'name') ?? '').toLowerCase())
  if (name === undefined || (await editor.targetsOf(path)).length > 0) throw notCopied(source)
  const ids = await Promise.all(
    editor
      .paths()
      .filter(one => formulaPartOf(one) === 'table')
      .map(async one => indexAttr(firstTag(await editor.readText(one), 'table') ?? '', 'id') ?? 0),
  )
  return changeTags(xml, 'table', old => setAttrs(old, { id: Math.max(...ids) + 1, name, displayName: name, 'xr:uid': null }))
}

function withOwnTables(xml: string, part: FormulaPart, { tables }: Renames): string {
  return tables.size === 0 ? xml : rewriteAllFormulas(xml, part, formula => renameTablesInFormula(formula, tables))
}

/** What is printed and filtered of a sheet, and what only its formulas can name. */
function withCopiedNames(workbookXml: string, renames: Renames, position: number): string {
  const original = parseSheetElements(workbookXml).findIndex(({ name }) => name === renames.source)
  const own = findElements(workbookXml, 'definedName').filter(
    ({ from, contentFrom }) => indexAttr(workbookXml.slice(from, contentFrom), 'localSheetId') === original,
  )
  return applySplices(
    workbookXml,
    own.map(({ from, contentFrom, to }) => {
      const copy = setAttrs(workbookXml.slice(from, contentFrom), { localSheetId: position }) + workbookXml.slice(contentFrom, to)
      return { from: to, to, insert: withOwnTables(renameSheetReferences(copy, 'workbook', renames.sheets), 'workbook', renames) }
    }),
  )
}

/** Sparklines always name the sheet whose cells they show, and formulas do so when they are made while another one is looked at. */
function withOwnCells(xml: string, renames: SheetRenames): string {
  return rewriteFormulas(xml, 'worksheet', formula => renameSheetInFormula(formula, renames))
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

function notCopied(source: string): SheetEditError {
  const message = `Sheet "${source}" carries pivot tables or other parts that cannot be copied — duplicating it is not supported yet.`
  return new SheetEditError(message, { code: 'sheet-copy', about: source })
}

function tooLarge(path: string, source: string): SheetEditError {
  return new SheetEditError(`${path} is too large to load — duplicating "${source}" cannot be saved.`, { code: 'too-large' })
}
