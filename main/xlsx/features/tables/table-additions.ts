// New tables: ranges with a header row, a filter button for each column and a style.

import {
  appendChildren,
  element,
  findElements,
  firstTag,
  firstTagAttr,
  indexAttr,
  readAttr,
  readRoot,
  setAttrs,
} from '../../../office-graphics/markup'
import { SHEET_NS, XML_DECLARATION, relationshipKind, resolveRelTarget, type PackageEditor } from '../../../office-graphics/package'
import type { CellArea, WorkbookDefinedNamesState, WorkbookTableAdd } from '../../contract'
import { DefinedNameError, WORKBOOK_PATH, cellTextInAttribute, editWorksheetChild, overlaps, parseA1Area, toRef } from '../../package'
import { isValidName } from '../names'
import { TableAddError } from './errors'
import { settleHeaderRow } from './header-row'
import { tablePaths } from './table-paths'

/**
 * An addition whose sheet is already resolved to the path of its worksheet part.
 */
type TableAddition = Omit<WorkbookTableAdd, 'sheetId'> & { worksheetPath: string }

const CONTENT_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.table+xml'
const DEFAULT_STYLE = 'TableStyleMedium2'

/** Each table is written before the next is examined, so those of one save stand in each other's way as well. */
export async function applyTableAdditions(editor: PackageEditor, additions: readonly TableAddition[], shortDate?: string): Promise<void> {
  // Read once for the whole save. The tables added below are tracked through `names` and `lastId`
  // instead of being read again.
  const stored = await readTableTags(editor)
  const [names, defined] = [namesOf(stored), await definedNames(editor)]
  // Ids are unique across the workbook, not per sheet: with a highest stored id of 7 the first new
  // table gets 8. A workbook without tables starts at 1.
  let lastId = stored.reduce((max, tag) => Math.max(max, indexAttr(tag, 'id') ?? 0), 0)
  for (const addition of additions) {
    const { worksheetPath, area, name, columnNames } = addition
    // This check needs nothing but the record, so it comes before those that read the package.
    refuseBadRecord(addition)
    if (names.has(name.toLowerCase()))
      throw new TableAddError(`Table name "${name}" is already taken in this workbook.`, { code: 'name-taken', about: name })
    // Makes a later addition of this save fail if it asks for the same name in whatever case.
    names.add(name.toLowerCase())
    if (defined.has(name.toLowerCase()))
      throw new TableAddError(`Table name "${name}" collides with a defined name in the workbook.`, { code: 'name-taken', about: name })
    // Finds earlier additions too, because `appendTablePart` has already related them to their
    // worksheet.
    await refuseOverlaps(editor, addition)
    // The table part must carry the names that the header cells end up with, which can differ from
    // the requested `columnNames`. So the cells are settled first and the result goes into the
    // XML.
    const columns = await settleHeaderRow(editor, worksheetPath, area, columnNames, shortDate)
    const path = editor.allocatePartPath('xl/tables/table', '.xml')
    editor.add(path, tablePartXml(++lastId, addition, columns))
    await editor.addContentTypes({ [path]: CONTENT_TYPE })
    // Comes last, when the part that the sheet will point to exists.
    await appendTablePart(editor, worksheetPath, path)
  }
}

/** Tables and defined names share their names: a file in which two are the same counts as damaged. */
export async function refuseTableNames(editor: PackageEditor, { names }: WorkbookDefinedNamesState): Promise<void> {
  const [tables, defined] = [namesOf(await readTableTags(editor)), await definedNames(editor)]
  // A name that the workbook already defines passes even if a table shares it, so such a file can
  // still be saved. Only names new to this save are refused.
  const taken = names.find(({ name }) => tables.has(name.toLowerCase()) && !defined.has(name.toLowerCase()))
  if (taken) throw new DefinedNameError(`The name "${taken.name}" is already taken by a table.`, { code: 'name-taken', about: taken.name })
}

function namesOf(tableTags: readonly string[]): Set<string> {
  // Both attributes count as taken, since a table may be stored with a `name` that differs from
  // its `displayName`.
  return new Set(tableTags.flatMap(tag => [readAttr(tag, 'name'), readAttr(tag, 'displayName')]).map(name => (name ?? '').toLowerCase()))
}

async function definedNames(editor: PackageEditor): Promise<Set<string>> {
  const workbook = await editor.readText(WORKBOOK_PATH)
  const tags = findElements(workbook, 'definedName').map(({ from, contentFrom }) => workbook.slice(from, contentFrom))
  return new Set(tags.map(tag => (readAttr(tag, 'name') ?? '').toLowerCase()))
}

async function readTableTags(editor: PackageEditor): Promise<string[]> {
  const tags: string[] = []
  for (const path of tablePaths(editor)) tags.push(firstTag(await editor.readText(path), 'table') ?? '')
  return tags
}

function refuseBadRecord({ name, area, columnNames }: TableAddition): void {
  if (!isValidName(name)) throw new TableAddError(`"${name}" is not a valid table name.`, { code: 'name-invalid', about: name })
  // Rows are inclusive: A1:A1 is a header alone and is refused, A1:A2 is the smallest range that
  // passes.
  if (area.endRow <= area.startRow)
    throw new TableAddError(`Table "${name}" needs a header row plus at least one data row.`, { code: 'table-emptied', about: name })
  // Columns are inclusive as well, so A1:B2 is 1 - 0 + 1 = 2 wide and needs two names.
  const width = area.endColumn - area.startColumn + 1
  if (width !== columnNames.length) {
    throw new TableAddError(`Table "${name}" spans ${width} columns but has ${columnNames.length} column names.`)
  }
}

/**
 * Throws at the first table, sheet filter or merged range that shares a cell with `area`. It
 * returns nothing when the place is free and writes nothing either way.
 */
export async function refuseOverlaps(
  editor: PackageEditor,
  { worksheetPath, area, name }: Pick<TableAddition, 'worksheetPath' | 'area' | 'name'>,
): Promise<void> {
  for (const { type, target } of await editor.relationshipsOf(worksheetPath)) {
    // Relationship targets can be relative, such as ../tables/table1.xml, and must be resolved
    // against the worksheet before the part can be looked up.
    const path = resolveRelTarget(worksheetPath, target)
    if (relationshipKind(type) !== 'table' || !editor.has(path)) continue
    const ref = firstTagAttr(await editor.readText(path), 'table', 'ref')
    if (overlapsRef(area, ref))
      throw new TableAddError(`Table "${name}" overlaps an existing table (${ref}).`, { code: 'table-place', about: ref })
  }
  const worksheet = await editor.readText(worksheetPath)
  // Looks at direct children of the root alone. A filter inside `customSheetViews` belongs to a
  // saved view and does not stand in the way.
  for (const { name: child, from, contentFrom, to } of readRoot(worksheet)?.children ?? []) {
    if (child === 'autoFilter') {
      const ref = readAttr(worksheet.slice(from, contentFrom), 'ref')
      if (overlapsRef(area, ref))
        throw new TableAddError(`Table "${name}" overlaps the sheet auto-filter (${ref}) — clear it first.`, {
          code: 'table-place',
          about: ref,
        })
    }
    if (child !== 'mergeCells') continue
    const merges = worksheet.slice(from, to)
    for (const merge of findElements(merges, 'mergeCell')) {
      const ref = readAttr(merges.slice(merge.from, merge.contentFrom), 'ref')
      if (overlapsRef(area, ref))
        throw new TableAddError(`Table "${name}" overlaps merged cells (${ref}) — unmerge them first.`, { code: 'table-place', about: ref })
    }
  }
}

/**
 * An element without a reference blocks nothing. A reference that cannot be parsed stops the save,
 * as whether it overlaps cannot be told.
 */
function overlapsRef(area: CellArea, ref: string | undefined): boolean {
  if (ref === undefined) return false
  const other = parseA1Area(ref)
  if (!other) throw new TableAddError(`Unsupported range reference "${ref}" in the workbook.`)
  return overlaps(area, other)
}

/**
 * Column ids count from 1 in the order of the range. The filter covers the whole table with its
 * header, and the children stand in the order that the file format prescribes.
 */
function tablePartXml(id: number, { name, area, style = DEFAULT_STYLE, bandedRows }: TableAddition, columns: readonly string[]): string {
  const ref = toRef(area)
  const elements = columns.map((column, index) => element('tableColumn', { id: index + 1, name: cellTextInAttribute(column) }))
  const look = { name: style, showFirstColumn: 0, showLastColumn: 0, showRowStripes: bandedRows ? 1 : 0, showColumnStripes: 0 }
  const content = [
    element('autoFilter', { ref }),
    element('tableColumns', { count: columns.length }, elements.join('')),
    element('tableStyleInfo', look),
  ]
  return `${XML_DECLARATION}\n${element('table', { xmlns: SHEET_NS, id, name, displayName: name, ref, totalsRowShown: 0 }, content.join(''))}`
}

/**
 * Relates the part to the sheet first, because the `tablePart` entry refers to it by the id of
 * that relationship.
 */
export async function appendTablePart(editor: PackageEditor, worksheetPath: string, path: string): Promise<void> {
  const relationshipId = await editor.relate(worksheetPath, 'table', path)
  // A sheet without tables starts from an empty `tableParts`. The count is taken from the children
  // after the new one is appended, so it is right even if the stored count was missing or wrong.
  await editor.change(worksheetPath, xml =>
    editWorksheetChild(xml, 'tableParts', (old = '<tableParts/>') => {
      const list = appendChildren(old, element('tablePart', { 'r:id': relationshipId }))
      return setAttrs(list, { count: readRoot(list)!.children.length })
    }),
  )
}
