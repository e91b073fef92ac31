// Tables that get another place, or are tables no longer. They leave their sheet before its rows and columns change, which lead them nowhere.

import { relationshipKind, type PackageEditor } from '../../../office-graphics/package'
import type { WorkbookTableMove } from '../../contract'
import { formulaPartOf, movedTablePart, withoutTableParts, type WorkbookChanges } from '../../package'
import { TableAddError } from './errors'
import { appendTablePart, refuseOverlaps } from './table-additions'
import { pathOfTable } from './table-paths'

export async function takeOutTables(
  editor: PackageEditor,
  { tableMoves = [], tableRemovals = [] }: Pick<WorkbookChanges, 'tableMoves' | 'tableRemovals'>,
): Promise<void> {
  const moved = tableMoves.map(({ name }) => name.toLowerCase())
  for (const name of new Set([...moved, ...tableRemovals.map(removed => removed.toLowerCase())])) {
    const path = await pathOfTable(editor, name)
    if (path === undefined) continue
    await takeFromSheet(editor, path)
    if (!moved.includes(name)) await editor.removeParts([...(await editor.targetsOf(path)), path])
  }
}

export async function placeTable(
  editor: PackageEditor,
  { worksheetPath, name, area, columns, hasTotals }: Omit<WorkbookTableMove, 'sheetId'> & { worksheetPath: string },
): Promise<void> {
  const path = await pathOfTable(editor, name)
  if (path === undefined) throw new TableAddError(`The workbook has no table "${name}".`)
  await refuseOverlaps(editor, { worksheetPath, area, name })
  await editor.change(path, xml => movedTablePart(xml, area, columns, hasTotals))
  await appendTablePart(editor, worksheetPath, path)
}

async function takeFromSheet(editor: PackageEditor, path: string): Promise<void> {
  for (const worksheet of editor.paths()) {
    if (formulaPartOf(worksheet) !== 'worksheet') continue
    const relationships = await editor.relationshipsOf(worksheet)
    const own = relationships.filter(
      ({ type, target, external }) => relationshipKind(type) === 'table' && !external && editor.partAt(worksheet, target) === path,
    )
    if (own.length === 0) continue
    const ids = new Set(own.flatMap(({ id }) => id ?? []))
    await editor.change(worksheet, xml => withoutTableParts(xml, ids))
    await editor.removeRelationships(worksheet, ({ id }) => id !== undefined && ids.has(id))
  }
}
