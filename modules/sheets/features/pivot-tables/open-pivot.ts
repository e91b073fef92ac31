// A pivot table with everything that is needed to compute it: its design, and what its source holds by now.

import { showMessage } from '../../../../page/ui'
import { withFeature } from '../../model/edits/features'
import type { Desk } from '../../desk/desk'
import { mayChange } from '../change'
import { TooManyMembers } from '../../model/features/pivots/compute'
import { designFault, withFieldsOf, type PivotDesign } from '../../model/features/pivots/design'
import { pivotTexts } from './pivot-texts'
import { changePivot, type PivotChange } from './place-pivot'
import { readDesign } from './read-design'
import { readSource, sourceNow, type SourceTable } from './source'
import { sourceArea, type PivotSource, type SheetPivot } from '../../model/features/pivot-tables'

export interface OpenPivot {
  design: PivotDesign
  source: PivotSource
  table: SourceTable
  /** Nothing but its values may differ from the file. */
  isOurs: boolean
}

/** Undefined for one that cannot be changed here. */
export async function openPivot({ editor, t }: Desk, { record, made }: SheetPivot): Promise<OpenPivot | undefined> {
  const found = made ? { ...made, isOurs: made.isOnlyFilled ?? false } : await readDesign(editor, record)
  if (!found) return undefined
  const source = sourceNow(editor.book, found.source)
  const table = await readSource(editor, source.sheetId, sourceArea(source), t('column'))
  const design = withFieldsOf(found.design, table.fieldNames)
  return { design, source, isOurs: found.isOurs && design === found.design, table }
}

/** False, with the reason on the screen, when nothing has changed. */
export async function showPivot(desk: Desk, pivot: SheetPivot, change: PivotChange): Promise<boolean> {
  const { editor, t } = desk
  if (!mayChange(desk)) return false
  try {
    const taken = await changePivot(editor, pivot, change, pivotTexts(t))
    if (!taken) return true
    showMessage(t('pivotNoRoom'))
    editor.select({ active: { row: taken.startRow, column: taken.startColumn }, ranges: [taken] })
  } catch (error) {
    pivotFailed(desk, error)
  }
  return false
}

/** Tells the user, and the log what he can do nothing about. */
export function pivotFailed({ t }: Desk, error: unknown): void {
  const isTooLarge = error instanceof TooManyMembers
  if (!isTooLarge) console.error('[sheets] a pivot table was left as it is:', error)
  showMessage(t(isTooLarge ? 'pivotTooLarge' : 'pivotFixed'))
}

/** The pivot tables of the shown sheet. What cannot be computed is left to the next program, and the user is told. */
export async function refreshPivots(desk: Desk): Promise<void> {
  const { editor, t } = desk
  const left: string[] = []
  for (const { record } of editor.book.feature(editor.sheet, 'pivotTables')) {
    const pivot = editor.book.feature(editor.sheet, 'pivotTables').find(one => one.record.path === record.path)
    const open = pivot && (await openPivot(desk, pivot))
    if (pivot && open && !designFault(open.design)) {
      const { design: was, table, isOurs } = open
      const isSame = was.fieldNames.every((name, at) => name === table.fieldNames[at])
      const design = isSame ? was : { ...was, fieldNames: table.fieldNames }
      await showPivot(desk, pivot, { ...open, was, design, isOnlyFilled: isOurs && isSame })
    } else left.push(record.path)
  }
  if (left.length === 0 || !mayChange(desk)) return
  const { id } = editor.sheet
  const pivots = editor.book
    .feature(editor.sheet, 'pivotTables')
    .map(pivot => (left.includes(pivot.record.path) ? { ...pivot, mustRefresh: true as const } : pivot))
  editor.edit(workbook => withFeature(workbook, id, 'pivotTables', pivots))
  showMessage(t('pivotsNotRefreshed'))
}
