// A service agreement, written from nothing by mouse and keyboard as a lawyer would, and negotiated.

import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createCanvas } from '@napi-rs/canvas'
import type { Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { parseDocx, type ParsedDocx } from '../../main/docx'
import { loadDocxZip } from '../../main/docx/package'
import { inText } from '../fakes/document-text'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

const userData = testFolder()
const logo = join(userData, 'logo.png')
let program: StartedProgram
let page: Frame

beforeAll(async () => {
  writeFileSync(logo, createCanvas(120, 32).toBuffer('image/png'))
  program = await startProgram({ userData })
  await (await program.page('shell')).getByText('.docx', { exact: true }).click()
  page = await program.page('docs')
  await page.getByText('Page').first().waitFor()
})

afterAll(() => program?.stop())

const choose = async (button: string, item: string): Promise<void> => {
  await page.getByRole('button', { name: button, exact: true }).click()
  await page.getByRole('menuitem', { name: item, exact: true }).click()
}
/** A heading with a number, and clauses below it. */
const clauses = async (heading: string, ...texts: string[]): Promise<void> => {
  await program.press('Control+Alt+1')
  await program.type(heading)
  await program.press('Enter', 'Tab')
  for (const text of texts) {
    await program.type(text)
    await program.press('Enter')
  }
}
async function saved(): Promise<{ xml: string; document: ParsedDocx }> {
  await program.save()
  const path = await page.evaluate(async () => (await globalThis.desktopApi.recentFiles())[0]!)
  const bytes = readFileSync(path)
  return { xml: (await (await loadDocxZip(bytes)).text('word/document.xml'))!, document: await parseDocx(new Uint8Array(bytes)) }
}

test('title, clauses, table, footnote, letterhead and page numbers', async () => {
  await page.getByRole('combobox', { name: 'Style' }).click()
  await page.getByRole('option', { name: 'Title' }).click()
  await program.type('Service Agreement')
  await program.press('Enter')
  await program.type('between Calder Lda. and Hale S.A.')
  await program.press('Enter')
  await page.getByRole('button', { name: /^Numbered clauses/ }).click()
  await clauses('Services', 'The Provider supplies the services.')
  await program.press('Shift+Tab')
  await clauses('Fees', 'The Client pays:')
  await page.getByRole('button', { name: 'Table', exact: true }).click()
  await program.press('Enter')
  await program.type('Planning')
  await program.press('Tab')
  await program.type('3,200')
  await program.press('ArrowDown', 'ArrowDown', 'ArrowDown')
  await program.type('Fees are due within thirty days.')
  await program.press('Control+Alt+f')
  await program.type('Decree-Law 62/2013.')
  await program.press('Escape')

  await choose('Insert', 'Header')
  await page.getByRole('button', { name: 'Picture', exact: true }).click()
  await program.enterPath(logo)
  await page.locator('.text .story img').waitFor()
  await page.getByRole('button', { name: 'Go to footer' }).click()
  await choose('Page number', 'Page 1 of 2')
  await program.press('Escape')

  const { xml, document } = await saved()
  const text = (name: string): unknown => expect.objectContaining({ styleId: name })
  expect(document.blocks.slice(0, 3)).toEqual([text('Title'), expect.anything(), text('Heading1')])
  expect(Array.from(xml.matchAll(/<w:ilvl w:val="(\d)"\/>/g), ([, level]) => level).join('')).toBe('01011')
  expect(xml).toMatch(/<w:tbl>.*Planning.*3,200.*<\/w:tbl>.*<w:footnoteReference/s)
  const stories = [...document.hfParts.values()].map(part => JSON.stringify(part))
  expect(stories.some(story => story.includes('image'))).toBe(true)
})

test('a comment, and changes accepted one by one', async () => {
  const word = async (text: string): Promise<void> => {
    await inText(page, text).last().click()
    await program.press('Home', 'Control+Shift+ArrowRight')
  }
  await word('The Provider supplies')
  await program.press('Control+Shift+M')
  await program.type('Which?')
  await program.press('Control+Enter')
  await page.getByRole('checkbox', { name: 'Track changes' }).check()
  await word('The Client pays:')
  await program.type('Our')
  await word('Fees are due')
  await program.press('Control+b')
  await program.press('Control+Home', 'Alt+ArrowDown', 'Alt+ArrowDown')
  await page.locator('.review-card').getByText('Changed The to Our').waitFor()
  await program.press('Control+Shift+Enter')
  await page.locator('.review-card').getByText('Changed the format of “Fees”').waitFor()
  const before = await saved()
  expect(before.xml).toContain('Our Client pays:')
  expect(before.xml).toMatch(/<w:rPrChange /)
  // Also for whoever opens it next.
  expect(before.document.trackRevisions).toBe(true)
  expect(before.xml).not.toContain('<w:ins ')
  await program.press('Control+Shift+Enter')
  const { xml, document } = await saved()
  expect(xml).not.toContain('rPrChange')
  expect(document.comments.map(({ text }) => text)).toEqual(['Which?'])
})
