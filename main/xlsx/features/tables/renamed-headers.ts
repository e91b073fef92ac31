// Tables whose header cells were written over. Their columns take the new names, and the formulas that name them: readers report a damaged
// file where both differ.

import { firstTag, findElements, indexAttr, readAttr, setAttrs } from '../../../office-graphics/markup'
import { PackageEditor, relationshipKind, type PackageEntrySource, type PackagePlan } from '../../../office-graphics/package'
import { applySplices } from '../../../office-graphics/xml'
import {
  WORKBOOK_PATH,
  cellTextInAttribute,
  decodeCellText,
  formulaPartOf,
  parseA1Area,
  renameColumnsInFormula,
  rewriteAllFormulas,
  type ColumnRenames,
  type FormulaPart,
} from '../../package'
import { settleHeaderRow, shownHeaders } from './header-row'

/** For the tables of these worksheets. */
export async function planTableHeaders(source: PackageEntrySource, worksheets: Iterable<string>): Promise<PackagePlan> {
  const editor = new PackageEditor(source, 'workbook')
  // Table name in lower case to its renames, each of which leads from the old column name in lower
  // case to the new name as the header shows it.
  const renames = new Map<string, ReadonlyMap<string, string>>()
  /** By the part in which they may go without the name of their table. */
  const own = new Map<string, ReadonlyMap<string, string>>()
  for (const worksheet of worksheets) {
    // Worksheets the editor lacks or cannot patch are passed over whole, so their tables keep the
    // stored names and no formula is changed for them.
    if (formulaPartOf(worksheet) !== 'worksheet' || !editor.has(worksheet) || !editor.canPatch(worksheet)) continue
    for (const { type, target, external } of await editor.relationshipsOf(worksheet)) {
      const path = editor.partAt(worksheet, target)
      if (external || relationshipKind(type) !== 'table' || !editor.has(path)) continue
      const [name, columns] = (await renameColumns(editor, worksheet, path)) ?? []
      // `renameColumns` gives nothing for a table whose names still fit its header cells.
      if (name === undefined || !columns) continue
      renames.set(name.toLowerCase(), columns)
      own.set(path, columns)
      // A sheet can hold several tables, so the renames of this one join those collected from the
      // tables before it.
      own.set(worksheet, new Map([...(own.get(worksheet) ?? []), ...columns]))
    }
  }
  // Formulas wait until all tables are read, since a formula in one sheet may name a table of
  // another.
  if (renames.size > 0) await renameInFormulas(editor, renames, own)
  return editor.toPlan()
}

/**
 * Compares the stored column names with the header cells and, where they differ, brings both to
 * the same names. Returns the table's name with its changed columns, or undefined when nothing was
 * written.
 */
async function renameColumns(
  editor: PackageEditor,
  worksheet: string,
  path: string,
): Promise<[table: string, columns: ReadonlyMap<string, string>] | undefined> {
  const xml = await editor.readText(path)
  const table = firstTag(xml, 'table') ?? ''
  const area = parseA1Area(readAttr(table, 'ref') ?? '')
  const columns = findElements(xml, 'tableColumn')
  const old = columns.map(({ from, contentFrom }) => decodeCellText(readAttr(xml.slice(from, contentFrom), 'name') ?? ''))
  // Without a header row there are no cells to take names from, and names are matched to cells by
  // position: a table over B2:D9 must have exactly three `tableColumn` elements.
  if (!area || indexAttr(table, 'headerRowCount') === 0 || old.length !== area.endColumn - area.startColumn + 1) return undefined
  const shown = await shownHeaders(editor, worksheet, area, old)
  // Leaves before the first write, so a table that is in order causes no change to its part or its
  // sheet.
  if (shown.every((text, at) => text === old[at])) return undefined
  const names = await settleHeaderRow(editor, worksheet, area, old)
  // Replaces just the start tags of renamed columns, so their other attributes and their content
  // stay.
  const splices = columns.flatMap(({ from, contentFrom }, at) => {
    const insert = setAttrs(xml.slice(from, contentFrom), { name: cellTextInAttribute(names[at]!) })
    return names[at] === old[at] ? [] : [{ from, to: contentFrom, insert }]
  })
  editor.write(path, applySplices(xml, splices))
  // A change of case counts as well: "net" that became "Net" gives the entry net → Net.
  const changed = old.flatMap((name, at) => (names[at] === name ? [] : [[name.toLowerCase(), names[at]!] as const]))
  return [readAttr(table, 'displayName') ?? readAttr(table, 'name') ?? '', new Map(changed)]
}

async function renameInFormulas(editor: PackageEditor, renames: ColumnRenames, own: ColumnRenames): Promise<void> {
  const parts: [string, FormulaPart][] = editor.paths().flatMap(path => {
    const part = formulaPartOf(path)
    return part && editor.canPatch(path) ? [[path, part]] : []
  })
  // The workbook part joins the list with a kind of its own. `own.get(path)` is undefined for
  // parts that neither are a renamed table nor hold one, and there a column must come with its
  // table's name.
  for (const [path, part] of [...parts, [WORKBOOK_PATH, 'workbook'] as const]) {
    await editor.change(path, xml => rewriteAllFormulas(xml, part, formula => renameColumnsInFormula(formula, renames, own.get(path))))
  }
}
