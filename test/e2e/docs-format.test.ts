// The Format panel in the real program: what is set there acts at once, is in the saved file, and goes with one undo.

import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { parseDocx, readSections, type ParsedDocx } from '../../main/docx'
import { isEncryptedOfficeFile } from '../../main/files/office-encryption'
import { inText } from '../fakes/document-text'
import { docxBytes } from '../fakes/docx'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

const userData = testFolder()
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
  const parts = { 'word/styles.xml': `<w:styles>${CLAUSE}</w:styles>`, 'word/numbering.xml': NUMBERING }
  writeFileSync(path, await docxBytes(`${clause('Supply')}${clause('Price')}<w:p><w:r><w:t>Signed</w:t></w:r></w:p><w:sectPr/>`, parts))
  await open()
  await inText(page, 'Supply').click()
  await page.getByRole('button', { name: 'Format', exact: true }).click()
})

afterAll(() => program?.stop())

async function open(): Promise<void> {
  program = await startProgram({ userData, arguments: [path] })
  page = await program.page('docs')
}

async function saved(): Promise<ParsedDocx> {
  await program.save()
  return parseDocx(new Uint8Array(readFileSync(path)))
}

async function enter(label: string, value: string): Promise<void> {
  await page.getByRole('textbox', { name: label, exact: true }).fill(value)
  await program.press('Enter')
}

async function pick(label: string, option: string): Promise<void> {
  await page.getByRole('combobox', { name: label, exact: true }).click()
  await page.getByRole('option', { name: option, exact: true }).click()
  await page.getByRole('listbox').waitFor({ state: 'hidden' })
}

async function setPassword(button: string, password: string): Promise<void> {
  await page.getByRole('button', { name: button }).click()
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByLabel('Repeat password').fill(password)
  await page.getByRole('button', { name: 'Apply' }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
}

const sizeOf = (text: string): Promise<string> => inText(page, text).evaluate(element => getComputedStyle(element).fontSize)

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

  await inText(page, 'Price').click()
  await program.press('Control+z')
  await page.locator('[data-marker="2."]').waitFor()
  expect(await sizeOf('Supply')).toBe('24px')
  await program.press('Control+z')
  await expect.poll(() => sizeOf('Supply')).toBe('13.3333px')
})

test('a style is made of the selection, and numbers begin again', async () => {
  await inText(page, 'Signed').click()
  await page.getByRole('tab', { name: 'Selection' }).click()
  await enter('Space above', '24')
  await page.getByRole('tab', { name: 'Styles' }).click()
  await page.getByRole('button', { name: 'New style from selection' }).click()
  await enter('Name', 'Signatures')
  await page.getByRole('radio', { name: 'Signatures' }).waitFor()
  await inText(page, 'Price').click()
  await page.getByRole('button', { name: 'Restart numbering here' }).click()
  await expect.poll(() => page.locator('[data-marker="1."]').count()).toBe(2)
  const { styles, blocks, numbering } = await saved()
  expect(styles.get('Signatures')).toMatchObject({ name: 'Signatures', display: { spaceBeforeTwips: 480 } })
  expect(blocks[2]).toMatchObject({ styleId: 'Signatures' })
  const { list } = blocks[1] as { list: { numId: string } }
  expect(numbering.get(list.numId)).toMatchObject({ abstractNumId: '0', startOverrides: new Map([[0, 1]]) })
})

test('pages, their background and the theme are shown at once and saved', async () => {
  await page.getByRole('tab', { name: 'Document' }).click()
  for (const name of ['Page', 'Header and footer', 'Background', 'Fonts and colours'])
    await page.getByRole('button', { name, exact: true }).click()
  await pick('Paper size', 'A5')
  await pick('Columns', '2')
  await enter('Between columns', '1')
  await enter('Header from top', '2')
  await page.getByLabel('Border around the page').check()
  await enter('Watermark', 'DRAFT')
  await page.locator('.watermark').getByText('DRAFT').waitFor()
  await page.locator('.page-border').first().waitFor()
  await pick('Text font', 'Georgia')
  const { watermarkText, themeFonts, ...document } = await saved()
  expect({ watermarkText, themeFonts }).toMatchObject({ watermarkText: 'DRAFT', themeFonts: { minor: 'Georgia' } })
  expect(readSections({ watermarkText, themeFonts, ...document }).at(-1)!.settings).toMatchObject({
    pageWidth: 8391,
    pageHeight: 11906,
    columns: 2,
    colSpace: 567,
    headerDist: 1134,
    pageBorder: true,
  })
})

test('a document asks for its password before it may be changed, and allows what its protection says', async () => {
  await page.getByRole('button', { name: 'Protection', exact: true }).click()
  await setPassword('Set password to change…', 'secret')
  await page.getByRole('button', { name: 'Change password to change…' }).waitFor()
  await pick('Others may', 'Only read')
  await page.getByText('This document is protected: it can be read, not changed.').waitFor()
  await setPassword('Set password to unprotect…', 'open up')
  const { writeProtection, protection } = await saved()
  expect(writeProtection).toMatchObject({ algorithmSid: 14, spinCount: 100_000 })
  expect(protection).toMatchObject({ edit: 'readOnly', enforced: true, hash: expect.any(String) as string })

  await program.stop()
  await open()
  const type = async (): Promise<string> => {
    await inText(page, 'Signed').click()
    await program.type('!')
    return (await page.locator('.text').textContent()) ?? ''
  }
  expect(await type()).not.toContain('!')
  const enterPassword = async (right: string): Promise<void> => {
    for (const password of ['wrong', right]) {
      await page.getByLabel('Password', { exact: true }).fill(password)
      await page.getByRole('button', { name: 'Apply' }).click()
      if (password === 'wrong') await page.getByText('This is not the right password.').waitFor()
    }
  }
  await page.getByRole('button', { name: 'Enter password…' }).click()
  await enterPassword('secret')
  await page.getByRole('button', { name: 'Protection', exact: true }).click()
  expect(await type()).not.toContain('!')
  await pick('Others may', 'Change everything')
  await enterPassword('open up')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(await type()).toContain('!')
})

test('a password closes the file, and other documents go into its PDF', async () => {
  await setPassword('Set password to open…', 'secret')
  await page.getByRole('button', { name: 'Change password to open…' }).waitFor()
  expect(isEncryptedOfficeFile(readFileSync(path))).toBe(true)

  const other = join(userData, 'schedule.docx')
  writeFileSync(other, await docxBytes('<w:p><w:r><w:t>Schedule 1</w:t></w:r></w:p><w:sectPr/>'))
  await page.getByRole('button', { name: 'Before sending', exact: true }).click()
  await page.getByRole('button', { name: 'Several documents in one PDF…' }).click()
  await page.getByRole('button', { name: 'Add documents…' }).click()
  await program.enterPath(other)
  await page.getByText('schedule.docx').waitFor()
  await page.getByRole('button', { name: 'Make PDF' }).click()
  await program.enterPath(join(userData, 'all.pdf'))
  const pdf = await program.page('pdf')
  await pdf.getByText('Page 1 of 2').waitFor()
})
