// Workbooks that nobody chose, in which somebody works for a while: undone they are as they were, they can be saved, and another program finds
// what the page has shown. ACTS="a name" takes only workbooks whose names hold it, SEED=2 does other things
// with others of them.

import { parseA1Area } from '../../main/xlsx/package'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import type * as WorkbookActs from '../../test/fakes/workbook-acts'
import type { ShownCells } from '../../test/fakes/workbook-acts'
import { check } from '../public/xlsx'
import { MOST_TOLD, isSameValue, type Office, type OfficeCells } from '../readers/office'
import { loadPageModule } from '../readers/page-modules'

const FOLDER = 'public/xlsx'
/** Where none is named. */
const EVERY = 25
const SEED = Number(process.env.SEED ?? 1)

export async function verify(office: Office): Promise<string[]> {
  const wanted = process.env.ACTS
  const files = corpusFiles(FOLDER, /\.xlsx$/)
    .filter(name => check.explained[`${FOLDER}/${name}`] === undefined)
    .filter((name, at) => (wanted === undefined ? at % EVERY === (SEED - 1) % EVERY : name.includes(wanted)))
  const { module, close } = await loadPageModule<typeof WorkbookActs>('/test/fakes/workbook-acts.ts')
  const desk = await module.openSheetsDesk()
  const problems: string[] = []
  try {
    for (const file of files) {
      const bytes = readCorpusFile(FOLDER, file)
      const before = await office.cellsOf(bytes, 'xlsx').catch(() => undefined)
      // Damaged ones have tests of their own.
      if (!before) continue
      const found = await problemsOf(module, desk, office, bytes, before).catch((error: Error) => [error.message])
      problems.push(...found.map(problem => `${file}: ${problem}`))
    }
  } finally {
    await desk.dispose()
    await close()
  }
  return problems
}

async function problemsOf(
  { workIn }: typeof WorkbookActs,
  desk: Awaited<ReturnType<typeof WorkbookActs.openSheetsDesk>>,
  office: Office,
  bytes: Uint8Array,
  before: OfficeCells,
): Promise<string[]> {
  const worked = await workIn(desk, 'worked.xlsx', bytes, SEED)
  if (!worked) return []
  const { log, lost, opened, notUndone, notKept = [], shown, failure } = worked
  const problems = [
    ...notUndone.map(problem => `undone, ${problem}`),
    ...lost.map(value => `lost: ${value}`),
    ...notKept.map(problem => `opened again, ${problem}`),
  ].slice(0, MOST_TOLD)
  if (failure !== undefined) problems.push(`cannot be saved: ${failure}`)
  else {
    // Where both calculate something in another way from the start, only what was entered is compared; where they read it so, nothing is.
    const own = differences(opened, before)
    const found = differences(shown, await office.cellsOf(worked.bytes!, 'xlsx'))
    const isSure = (one: Difference): boolean => !own.some(({ sheet, isFormula }) => (isFormula ? one.isFormula : sheet === one.sheet))
    problems.push(
      ...found
        .filter(isSure)
        .map(({ told }) => told)
        .slice(0, MOST_TOLD),
    )
  }
  return problems.length === 0 ? [] : [...problems, `after ${log.join(', ')}`]
}

interface Difference {
  sheet: string
  isFormula: boolean
  told: string
}

function differences(shown: ShownCells, found: OfficeCells): Difference[] {
  return Object.entries(shown).flatMap(([sheet, cells]) =>
    Object.entries(cells).flatMap(([address, { value, isFormula }]): Difference[] => {
      const { startRow, startColumn } = parseA1Area(address)!
      const other = found[sheet]?.[startRow]?.[startColumn]
      const now = other === undefined ? '' : other
      return isSameValue(value, now) ? [] : [{ sheet, isFormula, told: `${sheet}!${address} is ${now} instead of ${value}` }]
    }),
  )
}
