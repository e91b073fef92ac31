// A service agreement, written from nothing by mouse and keyboard as a lawyer would, and negotiated.

import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createCanvas } from '@napi-rs/canvas'
import type { Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { parseDocx, type ParsedDocx } from '../../main/docx'
import { loadDocxZip } from '../../main/docx/package'
import { buildIfStale } from '../../tools/prepare.mjs'

import { removeFolder, startProgram, type StartedProgram } from '../fakes/program'

const userData = mkdtempSync(join(tmpdir(), 'agreement-test-'))
const logo = join(userData, 'logo.png')
let program: StartedProgram
let page: Frame

beforeAll(async () => {
  buildIfStale()
  writeFileSync(logo, createCanvas(120, 32).toBuffer('image/png'))
  program = await startProgram({ userData, env: { DOVETRAIL_LANG: 'en' } })
  await (await program.page('shell')).getByText('.docx', { exact: true }).click()
  page = await program.page('docs')
  await page.getByText('Page 1 of 1').waitFor()
})

afterAll(async () => {
  await program?.stop()
  await removeFolder(userData)
})

const press = async (...keys: string[]): Promise<void> => {
  for (const key of keys) await program.window.keyboard.press(key)
}
const type = (text: string): Promise<void> => program.window.keyboard.type(text)
const choose = async (button: string, item: string): Promise<void> => {
  await page.getByRole('button', { name: button, exact: true }).click()
  await page.getByRole('menuitem', { name: item, exact: true }).click()
  await page.getByRole('menu').waitFor({ state: 'detached' })
}
/** A heading with a number, and clauses below it. */
const clauses = async (heading: string, ...texts: string[]): Promise<void> => {
  await press('Control+Alt+1')
  await type(heading)
  await press('Enter', 'Tab')
  for (const text of texts) {
    await type(text)
    await press('Enter')
  }
}
async function saved(): Promise<{ xml: string; document: ParsedDocx }> {
  await press('Control+s')
  await page.getByText('Saved', { exact: true }).waitFor()
  const path = await page.evaluate(async () => (await globalThis.desktopApi.recentFiles())[0]!)
  const bytes = readFileSync(path)
  return { xml: (await (await loadDocxZip(bytes)).text('word/document.xml'))!, document: await parseDocx(new Uint8Array(bytes)) }
}

test('title, clauses, table, footnote, letterhead and page numbers', async () => {
  await page.getByRole('combobox', { name: 'Style' }).click()
  await page.getByRole('option', { name: 'Title' }).click()
  await type('Service Agreement')
  await press('Enter')
  await type('between Calder Lda. and Hale S.A.')
  await press('Enter')
  await page.getByRole('button', { name: /^Numbered clauses/ }).click()
  await clauses('Services', 'The Provider supplies the services.')
  await press('Shift+Tab')
  await clauses('Fees', 'The Client pays:')
  await page.getByRole('button', { name: 'Table', exact: true }).click()
  await press('Enter')
  await type('Planning')
  await press('Tab')
  await type('3,200')
  await press('ArrowDown', 'ArrowDown', 'ArrowDown')
  await type('Fees are due within thirty days.')
  await press('Control+Alt+f')
  await type('Decree-Law 62/2013.')
  await press('Escape')

  await choose('Insert', 'Header')
  await page.getByRole('button', { name: 'Picture', exact: true }).click()
  const path = program.window.getByRole('dialog').getByRole('textbox').first()
  await path.fill(logo)
  await path.press('Enter')
  await page.getByRole('button', { name: 'Go to footer' }).click()
  await choose('Page number', 'Page 1 of 2')
  await press('Escape')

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
    await page.locator('.text').getByText(text).last().click()
    await press('Home', 'Control+Shift+ArrowRight')
  }
  await word('The Provider supplies')
  await press('Control+Shift+M')
  await type('Which?')
  await press('Control+Enter')
  await page.getByRole('checkbox', { name: 'Track changes' }).check()
  await word('The Client pays:')
  await type('Our')
  await word('Fees are due')
  await press('Control+b')
  await press('Control+Home', 'Alt+ArrowDown', 'Alt+ArrowDown')
  await page.locator('.review-card').getByText('Changed The to Our').waitFor()
  await press('Control+Shift+Enter')
  await page.locator('.review-card').getByText('Changed the format of “Fees”').waitFor()
  const before = await saved()
  expect(before.xml).toContain('Our Client pays:')
  expect(before.xml).toMatch(/<w:rPrChange /)
  // Also for whoever opens it next.
  expect(before.document.trackRevisions).toBe(true)
  expect(before.xml).not.toContain('<w:ins ')
  await press('Control+Shift+Enter')
  const { xml, document } = await saved()
  expect(xml).not.toContain('rPrChange')
  expect(document.comments.map(({ text }) => text)).toEqual(['Which?'])
})
