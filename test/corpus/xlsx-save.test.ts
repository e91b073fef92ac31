import { expect, test } from 'vitest'
import { ZipArchive } from '../../main/files/zip'
import { ElementFinder, rawAttr } from '../../main/office-graphics/markup'
import { archiveSource, withDefaultNamespace, type PackagePlan } from '../../main/office-graphics/package'
import { parseSheetElements, resolveWorksheetPath, type WorkbookChanges } from '../../main/xlsx/package'
import { planSave } from '../fakes/saved-workbook'
import { corpusFiles, readCorpusFile } from './files'

const CALCULATION_CHAIN = ['[Content_Types].xml', 'xl/_rels/workbook.xml.rels']

test.each(corpusFiles('xlsx', /^(?!encrypted|broken).*\.xls[xm]$/))('%s changes only where a save has to', async name => {
  const zip = ZipArchive.open(readCorpusFile('xlsx', name))
  const text = async (path: string): Promise<string> => withDefaultNamespace((await zip.text(path))!)
  const save = (changes: Partial<WorkbookChanges>): Promise<PackagePlan> => planSave(archiveSource(zip), changes)
  const worksheets: string[] = []
  for (const { name: sheetName } of parseSheetElements(await text('xl/workbook.xml'))) {
    const path = await resolveWorksheetPath({ readText: text }, sheetName)
    if (!path.startsWith('xl/worksheets/')) continue
    worksheets.push(sheetName)
    const old = await text(path)
    const cell = new ElementFinder(old).next('c')
    if (!cell) continue

    const [, column, row] = /^([A-Z]+)(\d+)$/.exec(rawAttr(old.slice(cell.from, cell.contentFrom), 'r')!)!
    const place = { sheetName, row: Number(row) - 1, column: column!.charCodeAt(0) - 65 }
    const saved = await save({ edits: [{ ...place, writeValue: true, cell: { value: 'changed' } }] })
    const hasChain = saved.removedEntries.length > 0
    const workbook = (await text('xl/workbook.xml')).includes('fullCalcOnLoad="1"') ? [] : ['xl/workbook.xml']
    expect(saved.touchedEntries).toEqual([...(hasChain ? CALCULATION_CHAIN : []), ...workbook, path].toSorted())
    const written = String(saved.replaced.get(path))
    const changed = new ElementFinder(written).next('c')!
    expect(written.slice(changed.from, changed.to)).toContain('>changed</t></is></c>')
    // A shared formula that loses its first cell is written out in the others.
    if (old.slice(cell.from, cell.to).includes('t="shared"')) continue
    expect(written.slice(0, changed.from) + old.slice(cell.from, cell.to) + written.slice(changed.to)).toBe(old)
  }
  const thereAndBack = ['rows', 'cols'].flatMap(axis => [
    { kind: `insert-${axis}`, index: 0, count: 3 },
    { kind: `remove-${axis}`, index: 0, count: 3 },
  ])
  const structuralOps = worksheets.map(sheetName => ({ sheetName, ops: thereAndBack })) as WorkbookChanges['structuralOps']
  expect((await save({ structuralOps })).touchedEntries.filter(path => path !== 'xl/workbook.xml')).toEqual([])
})
