// What people put into a document and how they review it, in the running program and in the file that it saves.

import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { loadDocxZip } from '../../main/docx/package'
import { buildIfStale } from '../../tools/prepare.mjs'
import { docxBytes } from '../fakes/docx'
import { removeFolder, startProgram, type StartedProgram } from '../fakes/program'

const userData = mkdtempSync(join(tmpdir(), 'docs-insert-test-'))
const path = join(userData, 'supply.docx')
let program: StartedProgram
let page: Frame

beforeAll(async () => {
  buildIfStale()
  const run = (text: string, name = 't'): string => `<w:r><w:${name} xml:space="preserve">${text}</w:${name}></w:r>`
  const heading = (text: string): string => `<w:p><w:pPr><w:pStyle w:val="Heading1"/></w:pPr>${run(text)}</w:p>`
  const changed =
    `<w:del w:id="1" w:author="Ines Calder">${run('100', 'delText')}</w:del><w:ins w:id="2" w:author="Ines Calder">${run('150')}</w:ins>` +
    `${run(' per cent of the price ')}<w:ins w:id="3" w:author="Tom Hale">${run('payable')}</w:ins>`
  const body = `<w:p>${run('Agreement')}</w:p>${heading('Supply')}<w:p>${run('Not more than ')}${changed}</w:p><w:p><w:r><w:br w:type="page"/></w:r></w:p>${heading('Liability')}`
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/styles'
  const styles = `<w:styles xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:style w:type="paragraph" w:styleId="Heading1"><w:name w:val="heading 1"/></w:style></w:styles>`
  const relationships = `<Relationships><Relationship Id="rId1" Type="${type}" Target="styles.xml"/></Relationships>`
  writeFileSync(path, await docxBytes(body, { 'word/styles.xml': styles, 'word/_rels/document.xml.rels': relationships }))
  program = await startProgram({ userData, env: { DOVETRAIL_LANG: 'en' } })
  await (await program.page('shell')).evaluate(document => globalThis.ruVadaze.openPath(document), path)
  page = await program.page('docs')
  await page.getByText('Page 1 of 2').waitFor()
})

afterAll(async () => {
  await program?.stop()
  await removeFolder(userData)
})

const press = async (...keys: string[]): Promise<void> => {
  for (const key of keys) await program.window.keyboard.press(key)
}
const type = (text: string): Promise<void> => program.window.keyboard.type(text)
const insert = async (name: string): Promise<void> => {
  await page.getByRole('button', { name: 'Insert', exact: true }).click()
  await page.getByRole('menuitem', { name, exact: true }).click()
}
const savedXml = async (): Promise<string> => {
  await press('Control+s')
  await page.getByText('Saved', { exact: true }).waitFor()
  return (await (await loadDocxZip(readFileSync(path))).text('word/document.xml'))!
}

test('contents name the pages of headings, and the bar at them brings them up to date', async () => {
  await page.getByText('Agreement').click()
  await insert('Contents')
  const lines = page.locator('.text .toc-line')
  await page.waitForFunction(() => document.querySelectorAll('.text .toc-line').length === 2)
  expect(await lines.allTextContents()).toEqual(['Supply1', 'Liability2'])

  await page.locator('.text p').getByText('Supply', { exact: true }).last().click()
  await press('End')
  await type(' of goods')
  await lines.last().click()
  await page.getByRole('button', { name: 'Update' }).click()
  await lines.getByText('Supply of goods').waitFor()

  // It is one thing for keys, too.
  await lines.last().click()
  await press('Delete')
  expect(await lines.count()).toBe(0)
  await press('Control+z')
  expect(await lines.count()).toBe(2)

  const xml = await savedXml()
  expect(xml).toMatch(/ TOC \\o "1-1" \\h \\z .*PAGEREF _Toc\d+ \\h.*PAGEREF _Toc\d+ \\h/s)
  expect(xml.match(/fldCharType="begin"/g)).toHaveLength(3)
  expect(xml.match(/fldCharType="end"/g)).toHaveLength(3)
})

test('a decision goes on to the next change, and a comment is sent by keyboard alone', async () => {
  await page.getByText('Agreement').click()
  await press('Alt+ArrowDown')
  await page.getByText('1 of 2', { exact: true }).waitFor()
  expect(await page.locator('.review-card').textContent()).toContain('Changed 100 to 150')
  await press('Control+Shift+Enter')
  await page.locator('.review-card').getByText('Added “payable”').waitFor()
  await press('Control+Shift+M')
  await type('By whom?')
  await press('Control+Enter')
  await page.locator('.review-card').getByText('By whom?').waitFor()

  const xml = await savedXml()
  expect(xml).not.toContain('100')
  expect(xml).toMatch(/150.*<w:ins [^>]*Tom Hale/s)
  expect(xml).toContain('<w:commentReference')
})

test('a stroke of the pointer is saved with its paragraph, which can still be written in', async () => {
  await insert('Ink')
  const frame = (await (await page.frameElement()).boundingBox())!
  const box = (await page.getByText('Agreement').boundingBox())!
  const [x, y] = [Math.max(box.x, frame.x) + 10, box.y + 5]
  const { mouse } = program.window
  await mouse.move(x, y)
  await mouse.down()
  await mouse.move(x + 60, y + 12, { steps: 4 })
  await mouse.up()
  await page.locator('.text .ink').waitFor()
  await press('Escape')
  await page.getByText('Agreement').click()
  await press('End')
  await type(' of May')
  const xml = await savedXml()
  expect(xml).toMatch(/Agreement of May<.*?name="qelmar-ink/s)
  expect(xml).toMatch(/<a:blip [^>]*r:embed="rId\d+"/)
})
