// A chart that is copied in one editor is that chart in the others, with its data.

import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readChartData } from '../../main/charts/edit'
import { userShapesOf } from '../../main/charts/parts'
import { buildChartSpaceXml } from '../../main/charts/write'
import { ZipArchive } from '../../main/files/zip'
import { A_NS, CHART_NS, R_NS } from '../../main/office-graphics/package'
import { docxBytes } from '../fakes/docx'
import { buildXlsx } from '../fakes/xlsx'
import { inText } from '../fakes/document-text'
import { pptxBytes, shapeXml } from '../fakes/pptx'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

const userData = testFolder()
const [letter, pitch, book, report] = ['letter.docx', 'pitch.pptx', 'book.xlsx', 'report.docx'].map(name => join(userData, name)) as [
  string,
  string,
  string,
  string,
]
const DATA = {
  categories: ['North', 'South'],
  series: [
    { name: 'Fees', values: [12, 7.5] },
    { name: 'Tax', values: [3, null] },
  ],
}
const CHART = buildChartSpaceXml({ kind: 'line', title: 'Costs', ...DATA }, 'rId1')
  .replace('<c:marker ', '<!--own--><c:marker ')
  .replace('</c:chartSpace>', '<c:userShapes r:id="rId2"/></c:chartSpace>')
const SPOTS = '<cdr:from><cdr:x>0.1</cdr:x><cdr:y>0.1</cdr:y></cdr:from><cdr:to><cdr:x>0.9</cdr:x><cdr:y>0.3</cdr:y></cdr:to>'
const DRAWN_ONTO = `<c:userShapes xmlns:c="${CHART_NS}" xmlns:a="${A_NS}" xmlns:cdr="http://schemas.openxmlformats.org/drawingml/2006/chartDrawing"><cdr:relSizeAnchor>${SPOTS}<cdr:sp textlink=""><cdr:nvSpPr><cdr:cNvPr id="2" name="Note"/><cdr:cNvSpPr txBox="1"/></cdr:nvSpPr><cdr:spPr><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></cdr:spPr><cdr:txBody><a:bodyPr/><a:lstStyle/><a:p><a:r><a:t>Unaudited</a:t></a:r></a:p></cdr:txBody></cdr:sp></cdr:relSizeAnchor></c:userShapes>`

let program: StartedProgram
beforeAll(async () => {
  const relationship = `<Relationships><Relationship Id="rId1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/chart" Target="charts/chart1.xml"/></Relationships>`
  // There is no text that a cursor could stand in.
  const block =
    '<w:p><w:r><w:drawing><wp:inline><wp:extent cx="3810000" cy="1905000"/><a:graphic><a:graphicData><c:chart r:id="rId1"/></a:graphicData></a:graphic></wp:inline></w:drawing></w:r></w:p>'
  const parts = {
    'word/_rels/document.xml.rels': relationship,
    'word/charts/chart1.xml': CHART,
    'word/charts/_rels/chart1.xml.rels': `<Relationships><Relationship Id="rId2" Type="${R_NS}/chartUserShapes" Target="../drawings/drawing1.xml"/></Relationships>`,
    'word/drawings/drawing1.xml': DRAWN_ONTO,
  }
  writeFileSync(letter, await docxBytes(block, parts))
  writeFileSync(pitch, await pptxBytes({ slides: [''] }))
  writeFileSync(book, await buildXlsx({ sheets: { Fees: '' } }))
  writeFileSync(report, await docxBytes('<w:p><w:r><w:t>Text</w:t></w:r></w:p>'))
  program = await startProgram({ userData })
})
afterAll(() => program?.stop())

const savedChart = async (path: string, part: string) => {
  await program.save()
  const archive = ZipArchive.open(readFileSync(path))
  const xml = (await archive.text(part)) ?? ''
  const drawnOnto = await userShapesOf(part, one => archive.bytes(one))
  return { isWhole: xml.includes('<!--own-->') && drawnOnto?.includes('Unaudited'), data: readChartData(xml) }
}

test('from a document to a slide, on to a workbook, and back into a document', async () => {
  const first = await program.open(letter)
  await first.locator('.chart-frame svg').waitFor()
  await first.locator('.chart-frame').click()
  await program.press('Control+c')

  const deck = await program.open(pitch)
  await deck.getByText('Slide 1 of 1').waitFor()
  await program.press('Control+v')
  await expect.poll(() => deck.locator('.slide-canvas [data-node]').count()).toBe(1)
  expect(await savedChart(pitch, 'ppt/charts/chart1.xml')).toEqual({ isWhole: true, data: DATA })
  await program.press('Control+c')

  const sheets = await program.open(book)
  await sheets.getByText('100%').waitFor()
  await program.press('Control+v')
  await sheets.getByRole('textbox', { name: 'Title', exact: true }).waitFor()
  expect(await savedChart(book, 'xl/charts/chart1.xml')).toEqual({ isWhole: true, data: DATA })
  await program.press('Control+c')

  const last = await program.open(report)
  await last.getByText('Text', { exact: true }).click()
  await program.press('Control+v')
  await last.locator('.chart-frame').waitFor()
  expect(await savedChart(report, 'word/charts/chart1.xml')).toEqual({ isWhole: true, data: DATA })

  // The document gets a theme with its first chart.
  const familyIn = (page: Frame) => page.locator('.chart-frame svg > g').first().getAttribute('font-family')
  const family = await familyIn(last)
  await program.press('Control+w')
  await expect.poll(() => last.isDetached()).toBe(true)
  const again = await program.open(report)
  await again.locator('.chart-frame svg').waitFor()
  expect(await familyIn(again)).toBe(family)
})

test('whoever closes a saved letter behind a number in the data of its chart is asked, and keeps it', async () => {
  const page = await program.open(report)
  await page.locator('.chart-frame').first().dblclick()
  // A press into the text closes the data, and takes nothing back.
  const field = page.getByRole('textbox', { name: 'Fees, North' })
  await field.fill('98')
  await page.getByText('Text', { exact: true }).click()
  await field.waitFor({ state: 'detached' })
  await page.locator('.chart-frame').first().dblclick()
  await expect.poll(() => field.inputValue()).toBe('98')
  await field.fill('99')
  await program.press('Control+w')
  await program.window.getByRole('button', { name: 'Save', exact: true }).click()
  await expect.poll(() => page.isDetached()).toBe(true)
  const xml = await ZipArchive.open(readFileSync(report)).text('word/charts/chart1.xml')
  expect(readChartData(xml!)?.series[0]?.values[0]).toBe(99)
})

test('whoever makes a chart and copies at once has copied the chart', async () => {
  const costs = join(userData, 'costs.xlsx')
  writeFileSync(
    costs,
    await buildXlsx({ sheets: { Costs: '<row r="1"><c r="A1"><v>5</v></c></row><row r="2"><c r="A2"><v>7</v></c></row>' } }),
  )
  const sheets = await program.open(costs)
  await sheets.getByText('100%').waitFor()
  await program.press('Control+a', 'Alt+F1', 'Control+c')
  await sheets.getByRole('textbox', { name: 'Title', exact: true }).waitFor()

  const letter = await program.open(report)
  await letter.getByText('Text', { exact: true }).click()
  await program.press('Control+v')
  await expect.poll(() => letter.locator('.chart-frame').count()).toBe(2)
})

test('the lists of a text box keep their levels in a letter, however soon they are pasted there', async () => {
  const item = (text: string, level: number): string =>
    `<a:p><a:pPr lvl="${level}"><a:buChar char="•"/></a:pPr><a:r><a:t>${text}</a:t></a:r></a:p>`
  const place = '<a:xfrm><a:off x="952500" y="952500"/><a:ext cx="4762500" cy="952500"/></a:xfrm><a:prstGeom prst="rect"/>'
  const agenda = join(userData, 'agenda.pptx')
  writeFileSync(agenda, await pptxBytes({ slides: [shapeXml({ id: 2, spPr: place, text: item('Claim', 0) + item('Costs', 1) })] }))
  const deck = await program.open(agenda)
  await deck.locator('.slide-canvas [data-text] text').first().waitFor()
  await program.press('Tab')
  await deck.locator('.slide-overlay [data-handle]').first().waitFor()
  await program.press('Control+c')
  const page = await program.open(report)
  await inText(page, 'Text').click()
  await program.press('End', 'Enter', 'Control+v')
  await inText(page, 'Claim').waitFor()
  await program.save()
  const xml = (await ZipArchive.open(readFileSync(report)).text('word/document.xml'))!
  expect([...xml.matchAll(/<w:ilvl w:val="(\d)"/g)].map(([, level]) => level)).toEqual(['0', '1'])
})
