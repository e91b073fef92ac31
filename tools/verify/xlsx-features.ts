// What a save changes in a workbook beside its cells is there when an office program of others opens it, and nothing else changed: in a
// workbook of our own feature by feature, in those of other programs all at once, and twice in a row.

import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ZipArchive } from '../../main/files/zip'
import { readAttr, startTags } from '../../main/office-graphics/markup'
import { withDefaultNamespace } from '../../main/office-graphics/package'
import type { WorkbookSaveOrder, WorkbookSaveOutcome } from '../../main/hosts/sheets'
import { formatSheetQualifier, parseSheetElements, type WorkbookChanges } from '../../main/xlsx/package'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { packageProblems } from '../../test/fakes/package-problems'
import { buildWorkbookHost } from '../../test/fakes/workbook-helper'
import { MOST_TOLD, featureDifferences, type Office, type OfficeFeatures } from '../readers/office'
import { workbookOf } from '../readers/xlsx'

/** The office program breaks down on it, and takes minutes for the other. */
const LEFT_OUT = ['sparklines.xlsx', 'merged-50000.xlsx']
/** What the user is told where a file holds more than the page can change, or a sheet is one chart. */
const REFUSALS = /extended \(x14\)|extension format|protected with a password|permission-protected|has no sheetData element/
/** Every save may change these. */
const USUAL_PARTS = /^(?:xl\/workbook\.xml|xl\/_rels\/workbook\.xml\.rels|\[Content_Types\]\.xml)$/

export async function verify(office: Office): Promise<string[]> {
  const { saveWorkbook } = await buildWorkbookHost()
  const folder = mkdtempSync(join(tmpdir(), 'verify-xlsx-'))
  const saver = new Saver(saveWorkbook, office, folder)
  const problems: string[] = []
  const check = async (about: string, work: Promise<string[]>): Promise<void> => {
    const found = await work.catch((error: Error) => [error.message])
    problems.push(...found.slice(0, MOST_TOLD).map(problem => `${about}: ${problem}`))
  }
  try {
    const own = await workbookOf(
      {
        Data: {
          rows: [
            ['a', 'b'],
            [1, 2],
          ],
        },
        'R & D': { rows: [['=Data!A2']] },
      },
      { Rate: 'Data!$B$2' },
    )
    const features = await featuresFor(own)
    for (const [name, feature] of Object.entries(features)) await check(name, saver.problemsOf(own, [feature]))
    await check('rows and columns inserted', saver.problemsOfShift(own, Object.values(features)))
    for (const file of corpusFiles('xlsx', /^(?!encrypted|broken).*\.xls[xm]$/)) {
      const bytes = readCorpusFile('xlsx', file)
      if (!LEFT_OUT.includes(file))
        await check(
          file,
          featuresFor(bytes).then(all => saver.problemsOf(bytes, Object.values(all))),
        )
    }
  } finally {
    rmSync(folder, { recursive: true })
  }
  return problems
}

interface Saved {
  bytes: Uint8Array
  features: readonly Feature[]
  problems: readonly string[]
}

class Saver {
  readonly #saveWorkbook: (order: WorkbookSaveOrder) => Promise<WorkbookSaveOutcome>
  readonly #office: Office
  readonly #source: string
  readonly #target: string

  constructor(saveWorkbook: (order: WorkbookSaveOrder) => Promise<WorkbookSaveOutcome>, office: Office, folder: string) {
    this.#saveWorkbook = saveWorkbook
    this.#office = office
    this.#source = join(folder, 'source.xlsx')
    this.#target = join(folder, 'target.xlsx')
  }

  /** The same once more changes nothing further. */
  async problemsOf(bytes: Uint8Array, features: readonly Feature[]): Promise<string[]> {
    const once = await this.#save({ bytes, features: [], problems: [] }, features)
    const repeated = once.features.filter(({ isAdded }) => !isAdded)
    const twice = await this.#save({ ...once, features: [], problems: [] }, repeated)
    return [...once.problems, ...twice.problems.map(problem => `${problem} the second time`)]
  }

  /** Everything moves as if the office program itself had inserted the lines. */
  async problemsOfShift(bytes: Uint8Array, features: readonly Feature[]): Promise<string[]> {
    // It moves no sparklines, and inserts nothing into a protected sheet.
    const movable = features.filter(({ changes }) => !changes.sparklineAdditions && !changes.sheetProtections)
    const saved = await this.#save({ bytes, features: [], problems: [] }, movable)
    const lines = [
      { sheetName: 'Data', kind: 'insert-rows' as const, index: 1, count: 2 },
      { sheetName: 'Data', kind: 'insert-cols' as const, index: 0, count: 1 },
    ]
    const structuralOps = lines.map(({ sheetName, ...op }) => ({ sheetName, ops: [op] }))
    const shifted = await this.#write(saved.bytes, { edits: [], structuralOps })
    const told = Object.entries(await this.#office.featuresOf(saved.bytes, lines))
    // There, links stay with the place where they led; here, they go on leading to the same cell.
    const expected = Object.fromEntries(told.map(([place, one]) => [place, one === '#A1' ? '#B1' : one]))
    return featureDifferences(expected, await this.#office.featuresOf(shifted.bytes))
  }

  async #save(before: Saved, features: readonly Feature[]): Promise<Saved> {
    const saved = await this.#write(before.bytes, together(features)).catch((error: Error) => error)
    if (saved instanceof Error) {
      if (!REFUSALS.test(saved.message)) throw saved
      // Whatever else the user changed can be saved without it.
      let left = before
      if (features.length > 1) for (const feature of features) left = await this.#save(left, [feature])
      return left
    }
    const unexpected = saved.touched.filter(path => !USUAL_PARTS.test(path) && !features.some(({ parts }) => parts.test(path)))
    const known = await packageProblems(ZipArchive.open(before.bytes))
    const damage = (await packageProblems(ZipArchive.open(saved.bytes))).filter(problem => !known.includes(problem))
    const told = featureDifferences(
      expectedOf(await this.#office.featuresOf(before.bytes), features),
      await this.#office.featuresOf(saved.bytes),
    )
    const problems = [...before.problems, ...unexpected.map(path => `${path} changed`), ...damage, ...told]
    return { bytes: saved.bytes, features: [...before.features, ...features], problems }
  }

  async #write(bytes: Uint8Array, changes: WorkbookChanges): Promise<{ bytes: Uint8Array; touched: string[] }> {
    writeFileSync(this.#source, bytes)
    const { touchedEntries } = await this.#saveWorkbook({ sourcePath: this.#source, targetPath: this.#target, changes: [changes] })
    return { bytes: new Uint8Array(readFileSync(this.#target)), touched: touchedEntries }
  }
}

/** One save with the changes of all. */
function together(features: readonly Feature[]): WorkbookChanges {
  const all: Record<string, unknown> = { edits: [] }
  for (const [key, change] of features.flatMap(({ changes }) => Object.entries(changes))) {
    all[key] = Array.isArray(change) ? [...((all[key] as unknown[] | undefined) ?? []), ...change] : change
  }
  return all as unknown as WorkbookChanges
}

function expectedOf(before: OfficeFeatures, features: readonly Feature[]): OfficeFeatures {
  const kept = Object.entries(before).filter(([place]) => !features.some(({ replaced }) => replaced && place.startsWith(replaced)))
  return Object.assign(Object.fromEntries(kept), ...features.map(({ told }) => told)) as OfficeFeatures
}

/** A new feature is a new entry in `featuresFor`. */
interface Feature {
  changes: Partial<WorkbookChanges>
  /** Which parts it changes, beside those of every save. */
  parts: RegExp
  /** What the office program tells then. */
  told: OfficeFeatures
  /** How all that the change replaces begins. */
  replaced?: string
  /** A second save would add it again. */
  isAdded?: boolean
}

const SHEET_PART = /^xl\/\w+sheets\/[^/]+$/
const area = (startRow: number, startColumn: number, endRow: number, endColumn: number) => ({ startRow, startColumn, endRow, endColumn })
const CELLS = area(3000, 0, 3003, 1)

const anchor = (row: number) => ({
  fromRow: row,
  fromColumn: 1,
  fromRowOffset: 0,
  fromColumnOffset: 0,
  toRow: row + 5,
  toColumn: 3,
  toRowOffset: 0,
  toColumnOffset: 0,
})
const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

/** All in rows that no workbook of the collection uses. */
async function featuresFor(bytes: Uint8Array): Promise<Record<string, Feature>> {
  const archive = ZipArchive.open(bytes)
  const workbook = withDefaultNamespace((await archive.text('xl/workbook.xml'))!)
  const sheetName = parseSheetElements(workbook)[0]!.name
  const preserveNames = startTags(workbook, 'definedName').map(tag => readAttr(tag, 'name')!)
  const text = (row: number) => ({ sheetName, row, column: 0, writeValue: true, cell: { value: 'link' } })
  const series = [{ name: 'A', categories: [], values: [1, 2], valuesRef: `${formatSheetQualifier(sheetName)}!$A$1:$A$2` }]
  const highlight = { type: 'highlightCell', subType: 'number', operator: 'greaterThan', value: 3, style: { bl: 1 } }
  const cells = (kind: string, told: string): OfficeFeatures =>
    Object.fromEntries([1, 2, 3, 4].map(row => [`${kind} ${sheetName}!R${3000 + row}C2`, told]))
  return {
    links: {
      changes: {
        edits: [text(3000), text(3001)],
        hyperlinkEdits: [
          {
            sheetName,
            edits: [
              { row: 3000, column: 0, target: 'https://example.org/?a&b' },
              { row: 3001, column: 0, target: '#A1' },
            ],
          },
        ],
      },
      parts: /^xl\/\w+sheets\//,
      told: { [`link ${sheetName}!R3001C1`]: 'https://example.org/?a&b', [`link ${sheetName}!R3002C1`]: '#A1' },
    },
    filter: {
      changes: {
        filterStates: [
          {
            sheetName,
            filter: { range: CELLS, columns: [{ colId: 1, values: ['a', 'b & c'] }] },
            hiddenRows: [3002],
            visibilityRange: CELLS,
          },
        ],
      },
      parts: SHEET_PART,
      told: { [`filter ${sheetName}!A3001:B3004`]: '1 = a,b & c', [`hidden ${sheetName}!R3003`]: '1 rows' },
      replaced: `filter ${sheetName}!`,
    },
    'conditional formats': {
      changes: { cfStates: [{ sheetName, rules: [{ ranges: [CELLS], stopIfTrue: false, rule: highlight }] }] },
      parts: /^xl\/(?:\w+sheets\/[^/]+|styles\.xml)$/,
      told: { [`format ${sheetName}!A3001:B3004`]: '>3' },
      replaced: `format ${sheetName}!`,
    },
    validation: {
      changes: {
        dvStates: [{ sheetName, rules: [{ ranges: [{ ...CELLS, startColumn: 1 }], rule: { type: 'list', formula1: 'Yes,"No"' } }] }],
      },
      parts: SHEET_PART,
      told: cells('validation', 'of:cell-content-is-in-list("Yes";"""No""")'),
      replaced: `validation ${sheetName}!`,
    },
    printing: {
      changes: {
        pageSetupStates: [
          {
            sheetName,
            orientation: 'landscape',
            margins: 'narrow',
            fitToPage: true,
            fitToWidth: 2,
            fitToHeight: 0,
            printArea: 'A1:C9',
            printTitles: '1:2',
            printGridlines: true,
            printHeadings: true,
            header: { left: 'Memo', right: 'Page &P' },
            footer: null,
            rowBreaks: [4],
          },
        ],
      },
      parts: SHEET_PART,
      told: {
        [`print area ${sheetName}`]: 'A1:C9',
        [`name ${sheetName}!_xlnm.Print_Area`]: '$A$1:$C$9',
        [`name ${sheetName}!_xlnm.Print_Titles`]: '$1:$2',
        [`page ${sheetName} orientation`]: 'landscape',
        [`page ${sheetName} pages wide`]: '2',
        [`page ${sheetName} left margin`]: '0.25in',
        [`page ${sheetName} printed`]: 'charts drawings grid headers objects zero-values',
        [`page ${sheetName} header`]: 'Memo Page 1',
      },
      replaced: `page ${sheetName} `,
    },
    'frozen panes': {
      changes: { pageSetupStates: [{ sheetName, frozenRows: 2, frozenColumns: 0 }] },
      parts: SHEET_PART,
      told: { [`frozen ${sheetName}`]: '2 rows, 0 columns' },
    },
    protection: {
      changes: {
        sheetProtections: [{ sheetName, protected: true }],
        protectedRangeStates: [{ sheetName, ranges: [{ name: 'Open', sqref: 'A1:B2' }] }],
        workbookProtectionState: { lockStructure: true },
      },
      parts: SHEET_PART,
      told: { [`protected ${sheetName}`]: 'true' },
    },
    sparklines: {
      changes: { sparklineAdditions: [{ sheetName, type: 'column', cells: [{ cell: 'C3001', sourceRef: 'A1:C1' }] }] },
      parts: SHEET_PART,
      told: { [`sparkline ${sheetName}!C3001`]: 'A1:C1' },
      isAdded: true,
    },
    drawings: {
      changes: {
        visualAdditions: [
          { sheetName, anchor: anchor(3010), chart: { chartType: 'line', title: 'T', series } },
          { sheetName, anchor: anchor(3020), image: { mediaType: 'image/png', base64: PIXEL } },
          { sheetName, anchor: anchor(3030), shape: { shapeType: 'rect', isTextBox: true, text: 'one\ntwo' } },
        ],
      },
      // A workbook with a chart gets a theme if it has none.
      parts: /^xl\/(?:\w+sheets|drawings|charts|media|theme)\//,
      told: {
        [`chart ${sheetName}: T`]: 'line; no legend; line A1:A2',
        [`object ${sheetName} frame`]: 'there',
        [`object ${sheetName} custom-shape one two`]: 'there',
      },
      isAdded: true,
    },
    notes: {
      changes: {
        noteStates: [
          {
            sheetName,
            notes: [
              { row: 3000, column: 3, author: 'Ann', text: 'Check' },
              { row: 3001, column: 3, author: '', text: 'a & b' },
            ],
          },
        ],
      },
      parts: /^xl\/(?:\w+sheets\/|comments|threadedComments\/|drawings\/vmlDrawing)/,
      told: { [`note ${sheetName}!R3001C4`]: 'Check', [`note ${sheetName}!R3002C4`]: 'a & b' },
      replaced: `note ${sheetName}!`,
    },
    table: {
      changes: {
        tableAdditions: [{ sheetName, area: area(3040, 0, 3042, 1), name: 'Added', columnNames: ['', ''], bandedRows: true }],
      },
      parts: /^xl\/(?:\w+sheets|tables)\//,
      told: { [`table Added in ${sheetName}!A3041:B3043`]: 'everything' },
      isAdded: true,
    },
    names: {
      changes: { definedNamesState: { names: [{ name: 'Checked.Rate', formula: '=1+1' }], preserveNames } },
      parts: /^$/,
      told: { 'name Checked.Rate': '1+1' },
    },
    ...(archive.has('xl/theme/theme1.xml') && {
      theme: {
        changes: { themeState: { fonts: { name: 'New', major: 'Georgia', minor: 'Arial' } } },
        parts: /^xl\/theme\/theme1\.xml$/,
        told: {},
      },
    }),
  }
}
