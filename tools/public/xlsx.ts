// Workbooks of other projects, each changed in one place as a user would: another program finds everything else as it was. Old binary
// ones are converted first, and have to say the same afterwards.

import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import { XlsxSidecarClient } from '../../main/hosts/sheets'
import type * as WorkbookChanges from '../../test/fakes/workbook-changes'
import type { ChangedWorkbook } from '../../test/fakes/workbook-changes'
import { buildWorkbookHelper } from '../../test/fakes/workbook-helper'
import { cellDifferences, featureDifferences, type LineChange, type Office, type OfficeCells, type OfficeFeatures } from '../readers/office'
import { loadPageModule } from '../readers/page-modules'
import type { PublicCheck } from './public-check'

/** What the user is told instead: something would point at nothing, or a table would need another column. */
const RIGHT_REFUSALS = /cells-in-use|pivot-cells|range-torn|table-columns|drawing-kept/
/**
 * The other program's own ways: it builds pivot tables anew, hides a row that is inserted between hidden ones, gives new cells the rules
 * of their neighbours, and forgets the conditions of a filter that loses a column.
 */
const ITS_OWN_WAYS = /^(?:pivot|hidden|validation|filter|format|frozen) /

export const check: PublicCheck = {
  folders: ['public/xlsx', 'public/xlsm', 'public/xls', 'xlsx'],
  explained: {
    'xlsx/encrypted.xlsx': 'a password of the user',
    'xlsx/encrypted-rc4.xls': 'a password of the user',
    'xlsx/encrypted-xor.xls': 'a password of the user',
    'public/xls/PhpSpreadsheet__pwtest.xls': 'a password of the user',
    'public/xls/PhpSpreadsheet__oleloop.xls': 'its container goes in a circle',
    'public/xls/poi__60284.xls': 'a password of the user',
    'public/xlsx/poi__60320-protected.xlsx': 'a password of the user',
    'public/xlsx/poi__clusterfuzz-testcase-minimized-POIXSSFFuzzer-4828727001088000.xlsx': 'random bytes',
    'public/xlsx/poi__clusterfuzz-testcase-minimized-POIXSSFFuzzer-6123461607817216.xlsx': 'random bytes',
    'public/xlsx/poi__clusterfuzz-testcase-minimized-XLSX2CSVFuzzer-5542865479270400.xlsx': 'random bytes',
    'public/xlsx/tika__testEXCEL_protected_passtika_2.xlsx': 'a password of the user',
    'public/xlsx/tika__testEXCEL_diagramData.xlsx': 'the other program deletes a drawing together with its column',
    'public/xlsx/PhpSpreadsheet__drawingOneCellAnchor.xlsx': 'the other program deletes a drawing together with its column',
    'public/xlsx/ClosedXML__~$LoadPivotTables.xlsx': 'the note of another program that somebody has a workbook open',
    'public/xlsx/ClosedXML__tdf97598_scenarios.xlsx': 'the other program puts the values of a scenario into its cells',
    'public/xlsx/ClosedXML__DataTableFormula-Excel-Input.xlsx': 'the other program has no results of what-if tables that it moved',
    'public/xlsx/ClosedXML__one-variable.xlsx': 'the other program has no results of what-if tables that it moved',
    'xlsx/merged-50000.xlsx': 'the other program takes minutes for 50,000 merged cells',
    'public/xlsx/poi__54764-2.xlsx': 'a bomb of entities, which stay the text that they are',
    'public/xlsx/poi__testSharedFormulasRangeSetBlankBug.xlsx': 'the other program moves shared formulas that overlap to wrong cells',
    'public/xls/poi__12843-1.xls': 'sheets of charts show the numbers of their charts',
    'public/xls/poi__34775.xls': 'sheets of charts show the numbers of their charts',
    'public/xls/poi__46515.xls': 'the other program deletes a picture together with its column',
    'xlsx/formula-reference-results.xls': 'the other program reads some functions of the old format in another way than of the new one',
    'xlsx/chart-combined.xlsx': 'the other program breaks down on it',
    'xlsx/sparklines.xlsx': 'the other program breaks down on it',
  },
  async problems({ name, bytes }, office) {
    const extension = extname(name).toLowerCase()
    // Damaged and hostile ones have tests of their own.
    if (!/^\.xls[xm]?$/.test(extension) || name.startsWith('xlsx/broken/')) return []
    const isOld = extension === '.xls'
    const workbook = isOld ? await converted(bytes) : bytes
    const problems = isOld ? await conversionProblems(bytes, workbook, office) : []
    const { desk, changedWorkbooks } = await program()
    const old = new OldWorkbook(workbook, office)
    for await (const changed of changedWorkbooks(desk, `document${isOld ? '.xlsx' : extension}`, workbook)) {
      problems.push(...(await problemsOf(changed, old, office)))
    }
    return problems
  },
  async close() {
    const { close } = (await started) ?? {}
    await close?.()
  },
}

type Program = typeof WorkbookChanges & { desk: Awaited<ReturnType<typeof WorkbookChanges.openSheetsDesk>>; close: () => Promise<void> }

let started: Promise<Program> | undefined

function program(): Promise<Program> {
  return (started ??= (async () => {
    const { module, close } = await loadPageModule<typeof WorkbookChanges>('/test/fakes/workbook-changes.ts')
    const desk = await module.openSheetsDesk()
    return { ...module, desk, close: async () => (await desk.dispose(), close()) }
  })())
}

async function converted(bytes: Uint8Array): Promise<Uint8Array> {
  const folder = mkdtempSync(join(tmpdir(), 'public-'))
  const [path, targetPath] = [join(folder, 'old.xls'), join(folder, 'new.xlsx')]
  const helper = new XlsxSidecarClient(await buildWorkbookHelper())
  try {
    writeFileSync(path, bytes)
    await helper.request('convert_workbook', { path, targetPath })
    return readFileSync(targetPath)
  } finally {
    helper.stop()
    rmSync(folder, { recursive: true })
  }
}

async function conversionProblems(old: Uint8Array, workbook: Uint8Array, office: Office): Promise<string[]> {
  const [before, after] = [await office.cellsOf(old, 'xls'), await office.cellsOf(workbook, 'xlsx')]
  const found = cellDifferences(before, after, place => place)
  const areSure = found.length > 0 && cellDifferences(before, await office.cellsOf(old, 'xls'), place => place).length === 0
  return areSure ? found.map(difference => `a converted cell differs: ${difference}`) : []
}

async function problemsOf(changed: ChangedWorkbook, old: OldWorkbook, office: Office): Promise<string[]> {
  const { kind, sheetName, lines, bytes, refusal = '' } = changed
  if (!bytes) return RIGHT_REFUSALS.test(refusal) ? [] : [`${kind} is refused: ${refusal}`]
  const before = await old.cells(lines)
  // It refuses some changes, too.
  if (!before) return []
  // It builds pivot tables anew where rows or columns have moved.
  const hasPivots = lines && Object.keys(await old.features()).some(place => place.startsWith('pivot '))
  const after = hasPivots ? before : await office.cellsOf(bytes, 'xlsx')
  const differences = (one: OfficeCells, other: OfficeCells): string[] =>
    kind === 'sorted' ? sortedDifferences(one, other, sheetName) : cellDifferences(one, other, place => place)
  const found = differences(before, after)
  // Some results are others each time.
  const areSure = found.length > 0 && differences(before, (await old.cells(lines, true))!).length === 0
  const features =
    kind === 'sorted' ? [] : featureDifferences(withoutItsWays(await old.features(lines)), withoutItsWays(await office.featuresOf(bytes)))
  return [
    ...(areSure ? found.map(difference => `a cell differs after ${kind}: ${difference}`) : []),
    ...features.slice(0, 5).map(difference => `something else differs after ${kind}: ${difference}`),
  ]
}

/** What the other program has in it, also after it has made a change itself. Most changes ask for the same. */
class OldWorkbook {
  readonly #bytes: Uint8Array
  readonly #office: Office
  #cells: Promise<OfficeCells> | undefined
  #features: Promise<OfficeFeatures> | undefined

  constructor(bytes: Uint8Array, office: Office) {
    this.#bytes = bytes
    this.#office = office
  }

  /** Undefined where it refuses the change. */
  cells(lines?: LineChange, isAgain = false): Promise<OfficeCells | undefined> {
    if (lines) return this.#office.cellsOf(this.#bytes, 'xlsx', [lines]).catch(() => undefined)
    return isAgain ? this.#office.cellsOf(this.#bytes, 'xlsx') : (this.#cells ??= this.#office.cellsOf(this.#bytes, 'xlsx'))
  }

  features(lines?: LineChange): Promise<OfficeFeatures> {
    return lines ? this.#office.featuresOf(this.#bytes, [lines]) : (this.#features ??= this.#office.featuresOf(this.#bytes))
  }
}

function withoutItsWays(features: OfficeFeatures): OfficeFeatures {
  return Object.fromEntries(Object.entries(features).filter(([place]) => !ITS_OWN_WAYS.test(place)))
}

/** The other sheets are as they were, and every row is still there. */
function sortedDifferences(before: OfficeCells, after: OfficeCells, sheet: string): string[] {
  const others = Object.fromEntries(Object.entries(before).filter(([name]) => name !== sheet))
  const rowsOf = (cells: OfficeCells): string[] =>
    (cells[sheet] ?? [])
      .map(row => JSON.stringify(row.filter(value => value !== '')))
      .filter(row => row !== '[]')
      .toSorted()
  const [old, now] = [rowsOf(before), rowsOf(after)]
  const lost = old.filter((row, at) => row !== now[at]).slice(0, 2)
  return [...cellDifferences(others, after, place => place), ...lost.map(row => `${row} is not as it was`)]
}
