/*
 * Puts several saves through one workbook and checks the package after each. The changes come from
 * small makers that count rows from zero. A save writes its result into the same archive, so the
 * next one meets the parts that the last one left. That is where numbering, clearing away and row
 * shifts have to agree. One test looks at which parts remain, the other at where their contents
 * stand once rows were inserted.
 */
import { expect, test } from 'vitest'
import { packageProblems } from '../../../test/fakes/package-problems'
import { openXlsx, saveInto } from '../../../test/fakes/saved-workbook'
import { relationshipsXml } from '../../../test/fakes/xlsx'
import type { WorkbookChanges } from '../package'

type Changes = Partial<WorkbookChanges>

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
/**
 * A5 and A6 are rows 4 and 5 counted from zero, so ten rows inserted above them have to turn this
 * into $A$15:$A$16.
 */
const series = [{ name: 'A', categories: [], values: [1], valuesRef: 'Data!$A$5:$A$6' }]
const chart = (row = 0, sheetName = 'Data') => ({
  sheetName,
  anchor: anchor(row),
  chart: { chartType: 'line' as const, title: 'T', series },
})
const picture = (row = 0) => ({
  sheetName: 'Data',
  anchor: anchor(row),
  image: { mediaType: 'image/png' as const, base64: 'iVBORw0KGgo=' },
})
const removed = (drawingIndex = 0) => ({ drawingPath: 'xl/drawings/drawing1.xml', drawingIndex, remove: true as const })
/**
 * Tells the complete notes of a sheet after the save, so a call without rows clears those that it
 * had.
 */
const notes = (sheetName: string, ...rows: number[]) => ({
  sheetName,
  notes: rows.map(row => ({ row, column: 0, author: 'A', text: `${row}` })),
})
const table = (startRow: number) => ({
  sheetName: 'Data',
  area: { startRow, startColumn: 0, endRow: startRow + 1, endColumn: 0 },
  name: 'T',
  columnNames: [''],
  bandedRows: false,
})
const insertRows = { structuralOps: [{ sheetName: 'Data', ops: [{ kind: 'insert-rows' as const, index: 1, count: 10 }] }] }

test('saves that real work makes, one after the other, leave whole workbooks with nothing too much', async () => {
  const link = { sheetName: 'Data', edits: [{ row: 4, column: 0, target: 'https://example.org/' }] }
  // The last item names the numbered parts that are left at the end. A number is not taken again
  // in the save that frees it: replacing the only chart ends with chart2 in drawing2. Where one of
  // two charts stays, drawing1 stays too, and the new chart becomes chart3.
  const rows: [what: string, saves: Changes[], parts: string][] = [
    [
      'a chart in place of another',
      [{ visualAdditions: [chart()] }, { visualEdits: [removed()], visualAdditions: [chart(9)] }],
      'chart2 drawing2 theme1',
    ],
    [
      'a picture for a chart',
      [{ visualAdditions: [chart()] }, { visualEdits: [removed()], visualAdditions: [picture()] }],
      'drawing2 image1 theme1',
    ],
    [
      'one of two charts goes',
      [{ visualAdditions: [chart(), chart(9)] }, { visualEdits: [removed(1)], visualAdditions: [chart(9)] }],
      'chart1 chart3 drawing1 theme1',
    ],
    [
      'notes go from one sheet to another',
      [{ noteStates: [notes('Data', 1)] }, { noteStates: [notes('Data'), notes('Other', 2)] }],
      'comments2 vmlDrawing2',
    ],
    [
      'everything at once, then rows inserted above it',
      [
        { visualAdditions: [chart(), picture()], noteStates: [notes('Data', 2)], tableAdditions: [table(4)], hyperlinkEdits: [link] },
        { ...insertRows, visualAdditions: [chart(20)], noteStates: [notes('Data', 2, 12)], visualEdits: [removed(1)] },
      ],
      'chart1 chart2 comments1 drawing1 table1 theme1 vmlDrawing1',
    ],
    [
      'a sheet for another',
      [
        { visualAdditions: [chart(0, 'Other')], noteStates: [notes('Other', 1)] },
        {
          visualAdditions: [chart(0, 'New')],
          sheetPlan: {
            renames: [],
            additions: [{ name: 'New' }],
            removals: ['Other'],
            orderChanged: false,
            order: ['Data', 'New'],
          },
        },
      ],
      'chart2 drawing2 theme1',
    ],
  ]
  for (const [what, saves, parts] of rows) {
    // The header drawing is there from the start under rId7, and saves have to work around it. Its
    // file name has no number, so the expected parts never list it.
    const archive = await openXlsx({
      sheets: { Data: '<sheetData/><legacyDrawingHF r:id="rId7"/>', Other: '' },
      parts: {
        'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(['rId7', 'vmlDrawing', '../drawings/header.vml']),
        'xl/drawings/header.vml': '<xml><v:shape/></xml>',
      },
    })
    archive.set(
      '[Content_Types].xml',
      (await archive.text('[Content_Types].xml'))!.replace('</Types>', '<Default Extension="vml" ContentType="v"/></Types>'),
    )
    for (const changes of saves) {
      // Taken anew before each save, because a path that existed may not count as added, even if
      // its old part goes in that same save.
      const before = new Set(archive.entries().map(({ path }) => path))
      const plan = await saveInto(archive, changes)
      expect(
        plan.addedEntries.filter(path => before.has(path)),
        what,
      ).toEqual([])
      expect(await packageProblems(archive), what).toEqual([])
    }
    // Keeps a word with its number, such as chart2. The lookbehind leaves out sheet1.xml, and the
    // lookahead leaves out drawing1.xml.rels.
    const names = archive.entries().flatMap(({ path }) => /(\w*[a-z](?<!sheet)\d+)\.(?!.*rels)/.exec(path)?.[1] ?? [])
    expect(names.toSorted().join(' '), what).toBe(parts)
  }
})

test('what a sheet holds moves with its rows in the same save that changes it', async () => {
  const archive = await openXlsx({ sheets: { Data: '<row r="5"><c r="A5"><v>1</v></c></row>', Other: '' } })
  await saveInto(archive, { visualAdditions: [chart(4)], noteStates: [notes('Data', 4)] })
  // Positions in a save count rows as they are after its insertion: the picture is put at row 14,
  // where the chart arrives from row 4.
  await saveInto(archive, { ...insertRows, visualAdditions: [picture(14)], noteStates: [notes('Data', 14, 15)] })
  const drawing = (await archive.text('xl/drawings/drawing1.xml'))!
  // Start and end row of both anchors. The chart's 4 and 9 became 14 and 19, and the picture's own
  // 14 and 19 were not shifted again.
  expect(Array.from(drawing.matchAll(/<xdr:row>(\d+)/g), ([, row]) => row)).toEqual(['14', '19', '14', '19'])
  expect(await archive.text('xl/charts/chart1.xml')).toContain('<c:f>Data!$A$15:$A$16</c:f>')
  expect(Array.from((await archive.text('xl/comments1.xml'))!.matchAll(/ ref="(\w+)"/g), ([, ref]) => ref)).toEqual(['A15', 'A16'])
})
