import { expect, test } from 'vitest'
import { relationshipsXml } from '../../../../test/fakes/xlsx'
import type { CellEdit } from '../cells/cell-text'
import type { PackagePlan } from '../../../office-graphics/package'
import { memorySource } from '../../../../test/fakes/memory-source'
import { planSave } from '../../../../test/fakes/saved-workbook'
import { planCellEditsToXlsx } from './plan-save'
import { formulaRow, testWorkbook } from '../../../../test/fakes/workbook-parts'
import type { WorkbookChanges } from './workbook-changes'
import type { WorkbookFeatures } from './workbook-features'

const SHEET = 'xl/worksheets/sheet1.xml'
const edit = (sheetName: string, row: number, rest: Partial<CellEdit> = {}): CellEdit => ({
  sheetName,
  row,
  column: 0,
  writeValue: true,
  cell: { value: 1 },
  ...rest,
})
const save = (
  entries: Record<string, string>,
  changes: Partial<WorkbookChanges>,
  features: Partial<WorkbookFeatures> = {},
): Promise<PackagePlan> => planCellEditsToXlsx(memorySource(entries), { edits: [], ...changes }, features as WorkbookFeatures)

test('a changed cell changes its sheet, the wish to calculate, and the calculation chain', async () => {
  const entries = testWorkbook({ Data: {}, Other: {} }, '<calcPr calcId="1" fullCalcOnLoad="0"/>', { 'xl/calcChain.xml': '<calcChain/>' })
  entries['xl/_rels/workbook.xml.rels'] = relationshipsXml(
    ['rId1', 'worksheet', 'worksheets/sheet1.xml'],
    ['rId2', 'worksheet', 'worksheets/sheet2.xml'],
    ['rId3', 'calcChain', '/xl/calcChain.xml'],
  )
  entries['[Content_Types].xml'] = '<Types><Override PartName="/xl/calcChain.xml"/></Types>'
  const saved = await save(entries, {
    edits: [edit('Data', 1)],
    formulaValues: [{ sheetName: 'Other', cells: [{ row: 0, column: 0, value: 1 }] }],
  })
  expect(Object.fromEntries(saved.replaced)).toEqual({
    [SHEET]: '<worksheet><dimension ref="A1:A2"/><sheetData><row r="2"><c r="A2"><v>1</v></c></row></sheetData></worksheet>',
    'xl/workbook.xml': entries['xl/workbook.xml']!.replace('fullCalcOnLoad="0"', 'fullCalcOnLoad="1"'),
    'xl/_rels/workbook.xml.rels': entries['xl/_rels/workbook.xml.rels'].replace(/<Relationship Id="rId3".*?\/>/, ''),
    '[Content_Types].xml': '<Types></Types>',
  })
  expect(saved.removedEntries).toEqual(['xl/calcChain.xml'])
  expect((await save(testWorkbook({ Data: {} }, '<definedNames/>'), {})).replaced.get('xl/workbook.xml')).toContain(
    '<definedNames/><calcPr fullCalcOnLoad="1"/>',
  )
  const complete = await save(testWorkbook({ Data: {} }, '<calcPr/>'), { hasAllResults: true })
  expect(complete.replaced.get('xl/workbook.xml')).toContain('<calcPr fullCalcOnLoad="1" calcCompleted="1"/>')
})

test('a workbook part with another name moves to where all programs have it', async () => {
  const { 'xl/workbook.xml': part, 'xl/_rels/workbook.xml.rels': _, ...others } = testWorkbook({ Data: {} }, '<calcPr/>')
  const saved = await save(
    {
      ...others,
      'workbook2.xml': part!,
      '_rels/workbook2.xml.rels': relationshipsXml(['rId1', 'worksheet', 'xl/worksheets/sheet1.xml']),
      '_rels/.rels': relationshipsXml(['rId1', 'officeDocument', '/workbook2.xml']),
      '[Content_Types].xml': '<Types><Default Extension="rels"/><Override PartName="/workbook2.xml" ContentType="macros"/></Types>',
    },
    { edits: [edit('Data', 0)] },
  )
  expect(saved.removedEntries).toEqual(['_rels/workbook2.xml.rels', 'workbook2.xml'])
  expect(saved.added.get('xl/_rels/workbook.xml.rels')).toContain('Target="worksheets/sheet1.xml"')
  expect(saved.replaced.get('[Content_Types].xml')).toBe(
    '<Types><Default Extension="rels"/><Override PartName="/xl/workbook.xml" ContentType="macros"/></Types>',
  )
})

test('a formula of many values says so, and its results stand in the cells that they take', async () => {
  const sum = 'SUM(IF(A1:A9=1,B1:B9))'
  const entries = testWorkbook({ Data: { rows: '<row r="2"><c r="A2"><v>5</v></c></row>' } })
  const rows = async (from: Record<string, string>, changes: Partial<WorkbookChanges>): Promise<[string, Record<string, string>]> => {
    const { replaced, added } = await save(from, changes)
    const now = { ...from, ...Object.fromEntries([...replaced, ...added].map(([path, text]) => [path, String(text)])) }
    return [now[SHEET]!.replace(/.*<sheetData>(.*)<\/sheetData>.*/, '$1'), now]
  }
  const formula = (row: number, text: string) => edit('Data', row, { cell: { value: null, formula: text } })
  const results = (row: number, ...values: number[]) => ({
    formulaValues: [{ sheetName: 'Data', cells: [{ row, column: 0, value: values[0]!, results: values.map(value => [value]) }] }],
  })
  const [first, saved] = await rows(entries, { edits: [formula(0, sum), formula(2, 'SORT(B1:B3)')], ...results(2, 7, 8, 9) })
  expect(first).toBe(
    `<row r="1"><c r="A1" cm="1"><f t="array" ref="A1">${sum}</f></c></row><row r="2"><c r="A2"><v>5</v></c></row>` +
      '<row r="3"><c r="A3" cm="1"><f t="array" ref="A3:A5">_xlfn._xlws.SORT(B1:B3)</f><v>7</v></c></row>' +
      '<row r="4"><c r="A4"><v>8</v></c></row><row r="5"><c r="A5"><v>9</v></c></row>',
  )
  expect(saved['xl/metadata.xml']).toMatch(
    /<metadataType name="XLDAPR".*<cellMetadata count="1"><bk><rc t="1" v="0"\/><\/bk><\/cellMetadata>/,
  )
  // Fewer results leave nothing behind, and so does another content. What the user has put there stays.
  const [fewer, again] = await rows(saved, results(2, 7))
  expect(fewer).toContain(
    '<c r="A3" cm="1"><f t="array" ref="A3">_xlfn._xlws.SORT(B1:B3)</f><v>7</v></c></row><row r="4"></row><row r="5"></row>',
  )
  expect(again['xl/metadata.xml']).toBe(saved['xl/metadata.xml'])
  expect((await rows(saved, { edits: [edit('Data', 2), edit('Data', 3)] }))[0]).toContain(
    '<row r="3"><c r="A3"><v>1</v></c></row><row r="4"><c r="A4"><v>1</v></c></row><row r="5"></row>',
  )
  const removed = await rows(saved, { structuralOps: [{ sheetName: 'Data', ops: [{ kind: 'remove-rows', index: 2, count: 1 }] }] })
  expect(removed[0]).toMatch(/<row r="3"><\/row><row r="4"><\/row>$/)
})

test('new results are stored in sheets that have no other change', async () => {
  const entries = testWorkbook({ Data: {}, Total: { rows: formulaRow('A1', 'Data!A1') } })
  const saved = await save(entries, {
    edits: [edit('Data', 0)],
    formulaValues: [{ sheetName: 'Total', cells: [{ row: 0, column: 0, value: 1 }] }],
  })
  expect(saved.replaced.get('xl/worksheets/sheet2.xml')).toContain('<f>Data!A1</f><v>1</v>')
})

test('edits count after the changes of rows, which every part of the workbook follows', async () => {
  const entries = testWorkbook(
    {
      Data: { rows: formulaRow('A3', 'A2') },
      Other: { rows: formulaRow('A1', 'Data!A3+Third!A9') },
      Third: { rows: formulaRow('A1', 'Other!A1') },
    },
    '<definedNames><definedName name="x">Data!$A$3+Data!$A3</definedName></definedNames>',
    { 'xl/charts/chart1.xml': '<c:chartSpace><c:f>Data!A3</c:f></c:chartSpace>' },
  )
  const insert = (sheetName: string, index: number) => ({ sheetName, ops: [{ kind: 'insert-rows' as const, index, count: 1 }] })
  const merge = { kind: 'merge-cells' as const, range: { startRow: 4, startColumn: 0, endRow: 5, endColumn: 0 } }
  const saved = await save(entries, {
    structuralOps: [insert('Data', 0), insert('Third', 4), { sheetName: 'Other', ops: [merge] }],
    edits: [edit('Data', 0), edit('Other', 1)],
  })
  expect(saved.replaced.get(SHEET)).toContain('<row r="1"><c r="A1"><v>1</v></c></row><row r="4"><c r="A4"><f>A3</f></c></row>')
  expect(saved.replaced.get('xl/worksheets/sheet2.xml')).toContain('<f>Data!A4+Third!A10</f>')
  expect(saved.replaced.get('xl/workbook.xml')).toContain('>Data!$A$4+Data!$A3<')
  expect(saved.replaced.get('xl/charts/chart1.xml')).toContain('>Data!A4<')
  // Other!A1 did not move, and the row that was inserted into Third lies below its only one.
  expect(saved.replaced.has('xl/worksheets/sheet3.xml')).toBe(false)
})

test('formulas keep the rows that they name from being removed, unless the same save overwrites them; rules, names and charts do not', async () => {
  const rule = (formula: string): string =>
    `<conditionalFormatting sqref="A1"><cfRule><formula>${formula}</formula></cfRule></conditionalFormatting>`
  const names = (cells: string, area: string): string =>
    `<definedNames><definedName name="x">${cells}</definedName><definedName name="_xlnm.Print_Area" localSheetId="0">${area}</definedName></definedNames>`
  const entries = testWorkbook(
    { Data: { rows: formulaRow('A1', 'A5') + formulaRow('A2', 'A5'), after: rule('$A$5+$A$6') } },
    names('Data!$A$5+Data!$A$6', 'Data!$A$5:$B$5,Data!$A$6:$B$6'),
    { 'xl/charts/chart1.xml': '<c:f>Data!$A$5</c:f>' },
  )
  const structuralOps = [{ sheetName: 'Data', ops: [{ kind: 'remove-rows' as const, index: 4, count: 1 }] }]
  const saved = await save(entries, { structuralOps, edits: [edit('Data', 0), edit('Data', 1)] })
  expect(saved.replaced.get(SHEET)).toContain(
    `<c r="A1"><v>1</v></c></row><row r="2"><c r="A2"><v>1</v></c></row></sheetData>${rule('#REF!+$A$5')}</worksheet>`,
  )
  expect(saved.replaced.get('xl/workbook.xml')).toContain(names('Data!#REF!+Data!$A$5', 'Data!$A$5:$B$5'))
  expect(saved.replaced.get('xl/charts/chart1.xml')).toBe('<c:f>Data!#REF!</c:f>')
  await expect(save(entries, { structuralOps, edits: [edit('Data', 0)] })).rejects.toThrow('references the deleted range')
})

test('a filter goes with all of its rows', async () => {
  const filter = '<autoFilter ref="A2:B3"/>'
  const name = `<definedName name="_xlnm._FilterDatabase" localSheetId="0" hidden="1">'My Data'!$A$2:$B$3</definedName>`
  const entries = testWorkbook(
    { 'My Data': { after: filter } },
    `<definedNames><definedName name="x">1</definedName>${name}</definedNames>`,
  )
  const remove = (count: number) => [{ sheetName: 'My Data', ops: [{ kind: 'remove-rows' as const, index: 1, count }] }]
  const all = await save(entries, { structuralOps: remove(2) })
  expect(all.replaced.get(SHEET)).toBe('<worksheet><sheetData></sheetData></worksheet>')
  expect(all.replaced.get('xl/workbook.xml')).toContain('<definedNames><definedName name="x">1</definedName></definedNames>')
  const one = await save(entries, { structuralOps: remove(1) })
  expect(one.replaced.get(SHEET)).toContain('"A2:B2"')
  expect(one.replaced.get('xl/workbook.xml')).toContain('!$A$2:$B$2<')
})

test('a new sheet takes edits at once, and a missing stylesheet is made', async () => {
  const sheetPlan = { renames: [], additions: [{ name: 'New' }], removals: [], orderChanged: false, order: ['Data', 'New'] }
  const saved = await save(testWorkbook({ Data: {} }), { sheetPlan, edits: [edit('New', 0, { style: { bold: true } })] })
  expect(saved.added.get('xl/worksheets/sheet2.xml')).toContain('<sheetData><row r="1"><c r="A1" s="1"><v>1</v></c></row></sheetData>')
  expect(saved.added.get('xl/styles.xml')).toContain('<cellXfs count="2">')
  const rels = String(saved.replaced.get('xl/_rels/workbook.xml.rels'))
  expect([...rels.matchAll(/Id="(rId\d)"[^>]*Target="([^"]*)"/g)].map(([, id, target]) => `${id} ${target}`)).toEqual([
    'rId1 worksheets/sheet1.xml',
    'rId3 styles.xml',
    'rId2 worksheets/sheet2.xml',
  ])
})

test('what cannot be saved together is refused before anything is read', async () => {
  const unread = { ...memorySource({}), readText: () => Promise.reject(new Error('read')) }
  const ops = [{ sheetName: 'Data', ops: [{ kind: 'insert-rows' as const, index: 0, count: 1 }] }]
  const sheetPlan = { renames: [], additions: [], removals: [], orderChanged: true, order: [] }
  const pivot = { sheetName: 'P', sourceSheetName: 'Data' } as NonNullable<WorkbookChanges['pivotAdditions']>[number]
  const table = { sheetName: 'Data' } as NonNullable<WorkbookChanges['tableAdditions']>[number]
  const definedNamesState = { names: [], preserveNames: [] }
  for (const [changes, message] of [
    [{ pivotAdditions: [pivot], sheetPlan }, 'A new pivot cannot be saved together with sheet management changes — save the pivot first.'],
    [{ pivotAdditions: [pivot], structuralOps: ops }, 'A new pivot cannot be saved together with row/column changes on its sheets'],
    [{ tableAdditions: [table], structuralOps: ops }, 'A new table cannot be saved together with row/column changes on its sheet'],
    [{ definedNamesState, structuralOps: ops }, 'Defined-name edits cannot be saved together with row/column or sheet changes'],
  ] as [Partial<WorkbookChanges>, string][]) {
    await expect(planSave(unread, changes), message).rejects.toThrow(message)
  }
})

test('editors of features work on the sheet as changed so far, and under its final name in the workbook', async () => {
  const tag = (name: string) => (xml: string) => xml.replace('</worksheet>', `<${name}/></worksheet>`)
  const sheetPlan = { renames: [{ sheetName: 'Data', newName: 'New' }], additions: [], removals: [], orderChanged: false, order: ['New'] }
  const saved = await save(
    testWorkbook({ Data: {} }),
    {
      sheetPlan,
      edits: [edit('Data', 0)],
      pageSetupStates: [{ sheetName: 'Data', printArea: 'A1' }],
      hyperlinkEdits: [{ sheetName: 'Data', edits: [] }],
    },
    {
      applyPageSetupState: tag('setup'),
      applyPrintAreas: (xml, [area]) => xml.replace('</workbook>', `<area of="${area!.sheetName}"/></workbook>`),
      applyHyperlinkEdits: xml => ({ worksheetXml: tag('links')(xml), relsXml: '<Relationships/>' }),
    },
  )
  expect(saved.replaced.get(SHEET)).toMatch(/<v>1<\/v>.*<links\/><setup\/><\/worksheet>$/)
  expect(saved.replaced.get('xl/workbook.xml')).toContain('<area of="New"/>')
  expect(saved.addedEntries).toEqual(['xl/worksheets/_rels/sheet1.xml.rels'])
})

test('a new sheet that takes over the name of a renamed one is told apart from it', async () => {
  const sheetPlan = {
    renames: [{ sheetName: 'Data', newName: 'Old' }],
    additions: [{ name: 'Data', sheetName: 'added 1' }],
    removals: [],
    orderChanged: true,
    order: ['Old', 'Data'],
  }
  const printed = ['Data', 'added 1'].map(sheetName => ({ sheetName, printArea: 'A1' }))
  const saved = await save(
    testWorkbook({ Data: {} }),
    { sheetPlan, edits: [edit('Data', 0), edit('added 1', 4)], pageSetupStates: printed },
    { applyPageSetupState: xml => xml, applyPrintAreas: (xml, areas) => xml + areas.map(({ sheetName }) => sheetName).join() },
  )
  expect(saved.replaced.get(SHEET)).toContain('<c r="A1">')
  expect(saved.added.get('xl/worksheets/sheet2.xml')).toContain('<c r="A5">')
  expect(saved.replaced.get('xl/workbook.xml')).toMatch(/name="Old".*name="Data".*Old,Data$/)
})

test('a part that is too large to load stops a change of rows only when it may name the sheet', async () => {
  const entries = testWorkbook({ Data: {}, Other: { rows: formulaRow('A1', 'Data!A1') } })
  const source = { ...memorySource(entries), canPatch: (name: string) => name !== 'xl/worksheets/sheet2.xml' }
  const insert = (sheetName: string) => [{ sheetName, ops: [{ kind: 'insert-rows' as const, index: 0, count: 1 }] }]
  await expect(planSave(source, { structuralOps: insert('Data') })).rejects.toThrow(
    'xl/worksheets/sheet2.xml references "Data" but is too large to rewrite — this structural change cannot be saved.',
  )
})
