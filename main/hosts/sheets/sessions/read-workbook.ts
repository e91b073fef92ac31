// What pages read of their workbooks, and what they have calculated.

import { setTimeout } from 'node:timers/promises'
import {
  workbookPivotDefinitionSchema,
  type WorkbookPivotDefinition,
  type WorkbookPivotRequest,
  type WorkbookRecalcRequest,
  type WorkbookRecalcResult,
} from '../../../xlsx/contract'
import { getUiLang } from '../../../../common'
import { checkOf } from '../check-of'
import { sessionOf, type SheetsContext, type SheetsView } from '../context'
import { readArchiveEntryText } from './read-entry'

const MANY_CELLS = 5_000

export async function recalculate(
  { helper }: SheetsContext,
  view: SheetsView,
  { sessionId, edits, reads, shifts = [], shownRows = [], onlyCalculated }: WorkbookRecalcRequest,
): Promise<WorkbookRecalcResult> {
  const { snapshotPath, sheetNames } = sessionOf(view, sessionId)
  const nameOf = (sheetId: string): string => {
    const name = sheetNames.get(sheetId)
    if (name === undefined) throw new Error(`Unknown sheet for recalculation: ${sheetId}`)
    return name
  }
  const order = {
    path: snapshotPath,
    edits: edits.map(({ sheetId, ...edit }) => ({ sheet: nameOf(sheetId), ...edit })),
    reads: reads.map(({ sheetId, range }) => ({ sheet: nameOf(sheetId), range })),
    ...(shifts.length > 0 && { shifts: shifts.map(op => ({ sheet: nameOf(op.sheetId), op })) }),
    ...(shownRows.length > 0 && { shownRows: shownRows.map(({ sheetId, ...shown }) => ({ sheet: nameOf(sheetId), ...shown })) }),
    ...(onlyCalculated && { onlyCalculated }),
    locale: getUiLang(),
  }
  const controller = new AbortController()
  view.calculations.add(controller)
  const { cells, keptResults = [] } = await helper
    .request('recalc_cells', order, controller.signal)
    .finally(() => view.calculations.delete(controller))
  // Reading the answer has taken a while, and telling it takes as long again: others get their turn first.
  if (cells.length > MANY_CELLS) await setTimeout()
  const ids = new Map([...sheetNames].map(([id, name]) => [name, id]))
  const withIds = <T extends { sheet: string }>(records: readonly T[]) =>
    records.flatMap(({ sheet, ...record }) => {
      const sheetId = ids.get(sheet)
      return sheetId === undefined ? [] : [{ sheetId, ...record }]
    })
  return { cells: withIds(cells), ...(keptResults.length > 0 && { kept: withIds(keptResults) }) }
}

/** Those who wait for results learn that there will be none. */
export function stopCalculating({ calculations }: SheetsView): void {
  for (const controller of calculations) controller.abort(new Error('The calculation was stopped.'))
}

export async function readPivotDefinition(
  view: SheetsView,
  { sessionId, path, cachePath }: WorkbookPivotRequest,
): Promise<WorkbookPivotDefinition> {
  const { snapshotPath } = sessionOf(view, sessionId)
  const [table, cache] = await Promise.all([path, cachePath].map(entry => readArchiveEntryText(snapshotPath, entry)))
  // The readers of pivot tables take a twentieth of a second to load.
  const { parsePivotDefinition } = await import('../../../xlsx/features')
  return checkOf(workbookPivotDefinitionSchema)(parsePivotDefinition(table!, cache!))
}
