// The Format panel in the real program: what is set there acts at once, is in the saved file, and goes with one undo.

import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { parseDocx, type ParsedDocx } from '../../main/docx'
import { buildIfStale } from '../../tools/prepare.mjs'
import { docxBytes } from '../fakes/docx'
import { removeFolder, startProgram, type StartedProgram } from '../fakes/program'

const userData = mkdtempSync(join(tmpdir(), 'docs-format-test-'))
const path = join(userData, 'agreement.docx')
const CLAUSE =
  '<w:style w:type="paragraph" w:styleId="Clause"><w:name w:val="Clause"/><w:qFormat/><w:pPr><w:keepNext/>' +
  '<w:numPr><w:numId w:val="1"/></w:numPr><w:outlineLvl w:val="0"/></w:pPr></w:style>'
const NUMBERING =
  '<w:numbering><w:abstractNum w:abstractNumId="0"><w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="decimal"/><w:lvlText w:val="%1."/>' +
  '</w:lvl></w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>'
const clause = (text: string): string => `<w:p><w:pPr><w:pStyle w:val="Clause"/></w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`
let program: StartedProgram
let page: Frame

beforeAll(async () => {
  buildIfStale()
  const parts = { 'word/styles.xml': `<w:styles>${CLAUSE}</w:styles>`, 'word/numbering.xml': NUMBERING }
  writeFileSync(path, await docxBytes(`${clause('Supply')}${clause('Price')}<w:p><w:r><w:t>Signed</w:t></w:r></w:p><w:sectPr/>`, parts))
  program = await startProgram({ userData, arguments: [path], env: { DOVETRAIL_LANG: 'en' } })
  page = await program.page('docs')
  await page.getByText('Supply').click()
  await page.getByRole('button', { name: 'Format', exact: true }).click()
})

afterAll(async () => {
  await program?.stop()
  await removeFolder(userData)
})

async function saved(): Promise<ParsedDocx> {
  await program.window.keyboard.press('Control+s')
  await page.getByRole('status').getByText('Saved', { exact: true }).waitFor()
  return parseDocx(new Uint8Array(readFileSync(path)))
}

async function enter(label: string, value: string): Promise<void> {
  await page.getByRole('textbox', { name: label, exact: true }).fill(value)
  await program.window.keyboard.press('Enter')
}

async function pick(label: string, option: string): Promise<void> {
  await page.getByRole('combobox', { name: label, exact: true }).click()
  await page.getByRole('option', { name: option, exact: true }).click()
  await page.getByRole('listbox').waitFor({ state: 'hidden' })
}

const sizeOf = (text: string): Promise<string> => page.getByText(text).evaluate(element => getComputedStyle(element).fontSize)

test('a changed style changes all of its paragraphs, keeps what else it says, and goes with one undo', async () => {
  await page.getByRole('tab', { name: 'Styles' }).click()
  await enter('Font size', '18')
  await expect.poll(() => sizeOf('Price')).toBe('24px')
  await pick('Number', 'A.')
  await page.locator('[data-marker="B."]').waitFor()
  const { styles, numbering } = await saved()
  expect(styles.get('Clause')).toMatchObject({
    headingLevel: 1,
    numPr: { numId: '1', ilvl: 0 },
    display: { sizeHalfPoints: 36, keepNext: true },
  })
  expect(numbering.get('1')!.levels.get(0)).toMatchObject({ numFmt: 'upperLetter', lvlText: '%1.' })

  await page.getByText('Price').click()
  await program.window.keyboard.press('Control+z')
  await page.locator('[data-marker="2."]').waitFor()
  expect(await sizeOf('Supply')).toBe('24px')
  await program.window.keyboard.press('Control+z')
  await expect.poll(() => sizeOf('Supply')).toBe('13.3333px')
})

test('a style is made of the selection, and numbers begin again', async () => {
  await page.getByText('Signed').click()
  await page.getByRole('tab', { name: 'Selection' }).click()
  await enter('Space above', '24')
  await page.getByRole('tab', { name: 'Styles' }).click()
  await page.getByRole('button', { name: 'New style from selection' }).click()
  await enter('Name', 'Signatures')
  await page.getByRole('radio', { name: 'Signatures' }).waitFor()
  await page.getByText('Price').click()
  await page.getByRole('button', { name: 'Start again here' }).click()
  await expect.poll(() => page.locator('[data-marker="1."]').count()).toBe(2)
  const { styles, blocks, numbering } = await saved()
  expect(styles.get('Signatures')).toMatchObject({ name: 'Signatures', display: { spaceBeforeTwips: 480 } })
  expect(blocks[2]).toMatchObject({ styleId: 'Signatures' })
  const { list } = blocks[1] as { list: { numId: string } }
  expect(numbering.get(list.numId)).toMatchObject({ abstractNumId: '0', startOverrides: new Map([[0, 1]]) })
})
