// Workbooks that nobody chose hold a result beside each formula: that of the program which saved them. `npm run verify xlsx-results` tells
// how many come out here, and what the others have in common. RESULTS="name" takes only workbooks whose names hold that text.

import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { errorText } from '../../common'
import { convertWorkbook } from '../../helpers/workbook/conversion'
import { Calculation, type Difference } from '../../helpers/workbook/calculation'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'

/** What their own results are worth. Those that nobody knows here are counted, and no problem: they stay as they are. */
const EXPLAINED: Record<string, string> = {
  'xlsx/dynamic-array-formula.xlsx': 'written by a library that does not calculate',
  'xlsx/formula-reference-results.xls': 'tries functions, with amounts in pounds and another opinion on texts among numbers',
  'xlsx/formula-reference-results.xlsx': 'the same',
  'xlsx/xlookup.xlsx': 'a search by halves in a list that is not sorted',
  'public/xlsx/ClosedXML__database.xlsx': 'names a database, which only one program has',
  'public/xlsx/PhpSpreadsheet__issue.2301.xlsx': 'changed without being calculated',
  'public/xlsx/PhpSpreadsheet__issue.3720.xlsx': 'its results were emptied',
  'public/xlsx/poi__57535.xlsx': 'results of eight digits',
  'public/xls/poi__46368.xls': 'a text that is longer than any cell holds',
  'public/xls/poi__63819.xls': 'days without a year, calculated in 2020',
  'public/xls/poi__LookupFunctionsTestCaseData.xls': 'tries which of two errors comes first',
  'public/xls/poi__excelant.xls': 'an error that was written by hand',
}

const FOLDERS = ['xlsx', 'public/xlsx', 'public/xlsm', 'public/xls']
const FUNCTION = /(?<![\p{L}\p{N}_.])([\p{L}_][\p{L}\p{N}_.]*)\(/giu
const MOST_EXAMPLES = 3

/** Formulas with the same functions whose results differ. */
interface Cause {
  cells: number
  workbooks: Set<string>
  examples: string[]
}

export async function verify(): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), 'verify-results-'))
  const causes = new Map<string, Cause>()
  const unreadable: string[] = []
  const counts = { workbooks: 0, whole: 0, formulas: 0, wrong: 0, unknown: 0 }
  try {
    for (const [kind, file] of FOLDERS.flatMap(name => corpusFiles(name, /\.xls[xm]?$/).map(one => [name, one] as const))) {
      const name = `${kind}/${file}`
      if (!name.includes(process.env.RESULTS ?? '')) continue
      const path = join(folder, 'workbook.xlsx')
      writeFileSync(path, readCorpusFile(kind, file))
      try {
        if (file.endsWith('.xls')) await convertWorkbook({ path, targetPath: path })
      } catch {
        continue
      }
      try {
        const calculation = await Calculation.open({ path, locale: 'en' })
        const differences: Difference[] = []
        for await (const difference of calculation.differences()) differences.push(difference)
        counts.workbooks++
        counts.formulas += calculation.formulaCount
        if (differences.length === 0) counts.whole++
        for (const difference of differences) {
          if (difference.lack !== undefined) counts.unknown++
          else counts.wrong++
          if (difference.lack === undefined && !EXPLAINED[name]) note(causes, name, difference)
        }
      } catch (error) {
        if (!/password|damaged|not a workbook|missing/i.test(errorText(error))) unreadable.push(`${name}: ${errorText(error)}`)
      }
    }
  } finally {
    rmSync(folder, { recursive: true })
  }
  const { workbooks, whole, formulas, wrong, unknown } = counts
  console.log(`  ${formulas} formulas in ${workbooks} workbooks, ${whole} of them right throughout: ${wrong} wrong, ${unknown} unknown`)
  const lines = [...causes].toSorted(([, a], [, b]) => b.cells - a.cells)
  return [
    ...unreadable,
    ...lines.map(([names, cause]) => `${names}: ${cause.cells} in ${cause.workbooks.size} workbooks, ${cause.examples.join('; ')}`),
  ]
}

function note(causes: Map<string, Cause>, workbook: string, { formula, found, stored }: Difference): void {
  const names = Array.from(formula.matchAll(FUNCTION), ([, name]) => name!.toUpperCase())
  const key = [...new Set(names)].toSorted().join(' ') || 'signs alone'
  const cause = causes.get(key) ?? { cells: 0, workbooks: new Set(), examples: [] }
  causes.set(key, cause)
  cause.cells++
  if (cause.examples.length < MOST_EXAMPLES && !cause.workbooks.has(workbook))
    cause.examples.push(`${workbook} =${formula.slice(0, 120)} gives ${found} instead of ${stored}`)
  cause.workbooks.add(workbook)
}
