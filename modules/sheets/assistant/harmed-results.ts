// What a change does to formulas elsewhere. The model hears only of the cells that it names, and would call ruined amounts done.

import type { AssistantTool } from '../../assistant'
import { readRows } from '../book/read-cells'
import type { SheetsEditor } from '../editor/sheets-editor'
import { areaOf } from '../model/selection'
import { referenceText } from '../formula/references'
import type { Sheet, Workbook } from '../model/workbook'
import { isError } from '../model/features/rules/conditions'
import { reference } from './find-cells'
import type { ToolContext } from './tool-context'

interface SheetResults {
  errors: number
  sum: number
}

export type Results = ReadonlyMap<string, SheetResults>

/** Less is the time of day, which passes. */
const NOTICED = 1e-6

const known = new WeakMap<Workbook, Promise<Results>>()

export function resultsOf({ book, calculation }: SheetsEditor): Promise<Results> {
  const { workbook } = book
  const resultsOn = async (sheet: Sheet): Promise<[string, SheetResults]> => {
    const cells = referenceText(book.usedArea(sheet))
    const asked = [`SUMPRODUCT(--ISERROR(${cells}))`, `SUMIF(${cells},"<9E+307")`]
    const [errors, sum] = await Promise.all(asked.map(formula => calculation.ask({ sheetId: sheet.id, formula })))
    return [sheet.id, { errors: Number(errors), sum: Number(sum) }]
  }
  const results = known.get(workbook) ?? Promise.all(workbook.sheets.map(resultsOn)).then(entries => new Map(entries))
  known.set(workbook, results)
  return results
}

/** The tool also tells of formulas elsewhere that show an error since then. */
export function tellingErrors({ desk: { editor } }: ToolContext, tool: AssistantTool): AssistantTool {
  return {
    ...tool,
    async run(input, running) {
      const before = await resultsOf(editor)
      const told = await tool.run(input, running)
      const now = await resultsOf(editor)
      const harmed = editor.book.workbook.sheets.flatMap(sheet => {
        const [earlier, errors] = [before.get(sheet.id)?.errors ?? 0, now.get(sheet.id)!.errors]
        return errors > earlier ? { sheet, earlier, more: errors - earlier } : []
      })
      const lines = await Promise.all(
        harmed.map(async ({ sheet, earlier, more }) => {
          const first = earlier === 0 ? await firstError(editor, sheet) : undefined
          return `${JSON.stringify(sheet.name)}: ${more}${first ? `, the first in ${first}` : ''}`
        }),
      )
      return lines.length > 0
        ? `${String(told)}\nMore cells show an error now. Mend their formulas, or tell the user. ${lines.join('; ')}`
        : told
    },
  }
}

/** For a change that only moves cells along. Formulas that count columns themselves, as VLOOKUP does, then take others. */
export async function otherResults(editor: SheetsEditor, before: Results, isMeant: (sheetId: string) => boolean): Promise<string[]> {
  const now = await resultsOf(editor)
  const changed = editor.book.workbook.sheets.filter(({ id }) => {
    const [old, sum] = [before.get(id)?.sum ?? 0, now.get(id)!.sum]
    return !isMeant(id) && Math.abs(sum - old) > NOTICED * Math.max(1, Math.abs(old))
  })
  if (changed.length === 0) return []
  const names = changed.map(({ name }) => JSON.stringify(name)).join(', ')
  return [`Formulas on ${names} show other results than before. Mend those that count columns or rows, as VLOOKUP does, or tell the user`]
}

async function firstError(editor: SheetsEditor, sheet: Sheet): Promise<string | undefined> {
  const { book, file } = editor
  if (sheet.source !== undefined) await file.load(sheet.source)
  for await (const { row, cells } of readRows(editor, sheet)) {
    const found = cells.find(({ cell }) => isError(cell.value))
    if (!found) continue
    const { column, cell } = found
    const place = { row, column }
    return `${reference(book, { sheetId: sheet.id, area: areaOf(place, place) })}${cell.formula ? `, =${book.formula(sheet, cell.formula)}` : ''}`
  }
  return undefined
}
