import { expect, test } from 'vitest'
import { ZipArchive } from '../../main/files/zip'
import { findElements } from '../../main/office-graphics/markup'
import { PackageEditor, archiveSource, relsPathFor } from '../../main/office-graphics/package'
import { WORKBOOK_PATH, parseSheetElements, resolveWorksheetPath, type WorkbookChanges } from '../../main/xlsx/package'
import { packageProblems } from '../fakes/package-problems'
import { saveInto } from '../fakes/saved-workbook'
import { corpusFiles, readCorpusFile } from './files'

type Change = [name: string, changes: (sheetName: string) => Partial<WorkbookChanges>, touched: RegExp]

/** Far from what any of the files holds. */
const [ROW, COLUMN] = [3000, 400]
const AREA = { startRow: ROW, startColumn: COLUMN, endRow: ROW + 3, endColumn: COLUMN + 1 }
const ANCHOR = {
  fromRow: 1,
  fromColumn: 1,
  fromRowOffset: 0,
  fromColumnOffset: 0,
  toRow: 9,
  toColumn: 5,
  toRowOffset: 0,
  toColumnOffset: 0,
}
const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
const DRAWN = /^xl\/(?:drawings|charts|media)\//

const CHANGES: Change[] = [
  [
    'a chart',
    sheetName => {
      const series = [{ name: 'A', categories: ['x'], values: [1] }]
      return { visualAdditions: [{ sheetName, anchor: ANCHOR, chart: { chartType: 'pie', title: 'T', series } }] }
    },
    DRAWN,
  ],
  [
    'a picture',
    sheetName => ({ visualAdditions: [{ sheetName, anchor: ANCHOR, image: { mediaType: 'image/png', base64: PIXEL } }] }),
    DRAWN,
  ],
  [
    'notes',
    sheetName => ({ noteStates: [{ sheetName, notes: [{ row: ROW, column: COLUMN, author: 'A', text: 'T' }] }] }),
    /^xl\/(?:comments\d+\.xml|drawings\/vmlDrawing|threadedComments\/)/,
  ],
  ['no notes', sheetName => ({ noteStates: [{ sheetName, notes: [] }] }), /^xl\/drawings\/vmlDrawing/],
  [
    'a table',
    sheetName => ({ tableAdditions: [{ sheetName, area: AREA, name: 'NewTable', columnNames: ['a', ''], bandedRows: true }] }),
    /^xl\/tables\//,
  ],
  [
    'a link',
    sheetName => ({ hyperlinkEdits: [{ sheetName, edits: [{ row: ROW, column: COLUMN, target: 'https://example.org/?a&b' }] }] }),
    /^$/,
  ],
  [
    'page settings',
    sheetName => ({ pageSetupStates: [{ sheetName, orientation: 'landscape', printArea: 'A1:B2', rowBreaks: [5], frozenRows: 1 }] }),
    /^$/,
  ],
  ['protection', sheetName => ({ sheetProtections: [{ sheetName, protected: true }] }), /^$/],
]
/** Every change may need an entry in these. */
const LISTS = ['[Content_Types].xml', 'xl/workbook.xml', 'xl/_rels/workbook.xml.rels']
const THEME = 'xl/theme/theme1.xml'

test.each(corpusFiles('xlsx', /^(?!encrypted|broken).*\.xls[xm]$/))('%s takes one feature after the other and stays whole', async name => {
  const archive = ZipArchive.open(readCorpusFile('xlsx', name))
  const problems = await packageProblems(archive)
  const { sheetName, path } = await firstWorksheet(archive)
  // A chart needs a theme; one that is there stays as it was.
  const added = archive.has(THEME) ? [] : [THEME]
  for (const [what, changes, touched] of CHANGES) {
    const { touchedEntries } = await saveInto(archive, changes(sheetName))
    const others = touchedEntries.filter(entry => ![...LISTS, ...added, path, relsPathFor(path)].includes(entry) && !touched.test(entry))
    expect(others, what).toEqual([])
  }
  expect((await packageProblems(archive)).filter(problem => !problems.includes(problem))).toEqual([])
})

test.each(corpusFiles('xlsx', /(?:chart|pictures|text-boxes|gallery).*\.xlsx$/))('%s loses its drawings one by one', async name => {
  const archive = ZipArchive.open(readCorpusFile('xlsx', name))
  const problems = await packageProblems(archive)
  for (const { path: drawingPath } of archive.entries()) {
    if (!/^xl\/drawings\/[^/]+\.xml$/.test(drawingPath)) continue
    const xml = (await archive.text(drawingPath))!
    const count = ['xdr:twoCellAnchor', 'xdr:oneCellAnchor'].flatMap(anchor => findElements(xml, anchor)).length
    for (let drawingIndex = count - 1; drawingIndex >= 0; drawingIndex--) {
      await saveInto(archive, { visualEdits: [{ drawingPath, drawingIndex, anchor: ANCHOR }] })
      await saveInto(archive, { visualEdits: [{ drawingPath, drawingIndex, remove: true }] })
    }
  }
  expect((await packageProblems(archive)).filter(problem => !problems.includes(problem))).toEqual([])
})

async function firstWorksheet(archive: ZipArchive): Promise<{ sheetName: string; path: string }> {
  const editor = new PackageEditor(archiveSource(archive), 'workbook')
  for (const { name: sheetName } of parseSheetElements(await editor.readText(WORKBOOK_PATH))) {
    const path = await resolveWorksheetPath(editor, sheetName)
    if (path.startsWith('xl/worksheets/')) return { sheetName, path }
  }
  throw new Error('no worksheet')
}
