// Headers, footers and notes of the docs editor, edited where they stand.

import { chmodSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { buildAnchoredTextboxParagraphXml } from '../../main/docx'
import { pictureParagraphXml } from '../../main/docx/write/drawing/picture'
import { loadDocxZip } from '../../main/docx/package'
import { boxOf } from '../fakes/box-of'
import { inText } from '../fakes/document-text'
import { NAMESPACES, docxBytes } from '../fakes/docx'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

const userData = testFolder()
const path = join(userData, 'lease.docx')
const p = (text: string): string => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`
const LOGO = {
  mime: 'image/png',
  base64: 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  widthPx: 60,
  heightPx: 20,
  wrap: 'behind',
} as const
let program: StartedProgram
let page: Frame

const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'

beforeAll(async () => {
  const pages = Array.from({ length: 4 }, (_, index) => p(`Clause ${index + 1}`)).join('<w:p><w:r><w:br w:type="page"/></w:r></w:p>')
  const box = buildAnchoredTextboxParagraphXml({
    paragraphs: [{ runs: [{ text: 'For signature' }] }],
    xEmu: 0,
    yEmu: 0,
    widthEmu: 2_700_000,
    heightEmu: 900_000,
  })
  const section = '<w:sectPr><w:headerReference w:type="default" r:id="rId1"/></w:sectPr>'
  const bytes = await docxBytes(pages + box + section, {
    'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${type}/header" Target="header1.xml"/></Relationships>`,
    'word/_rels/header1.xml.rels': `<Relationships><Relationship Id="rId1" Type="${type}/image" Target="media/logo.png"/></Relationships>`,
    'word/media/logo.png': Buffer.from(LOGO.base64, 'base64'),
    'word/header1.xml': `<w:hdr xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">${p('Draft four')}${pictureParagraphXml(LOGO, 'rId1', 1)}</w:hdr>`,
  })
  writeFileSync(path, bytes)
  program = await startProgram({ userData })
  page = await program.open(path)
  await page.getByText('Page 1 of 4').waitFor()
})

afterAll(() => program?.stop())

const textOf = (selector: string): Promise<string[]> => page.locator(selector).allTextContents()

/** The middle of a word that stands on the paper. */
async function placeOf(word: string): Promise<{ x: number; y: number }> {
  const frame = await boxOf(await page.frameElement())
  const box = await page.evaluate(wanted => {
    const texts = document.createTreeWalker(document.querySelector('.docs-book')!, NodeFilter.SHOW_TEXT)
    const range = document.createRange()
    while (texts.nextNode()) {
      const at = texts.currentNode.textContent!.indexOf(wanted)
      if (at < 0) continue
      range.setStart(texts.currentNode, at)
      range.setEnd(texts.currentNode, at + wanted.length)
      const { left, top, width, height } = range.getBoundingClientRect()
      if (height > 0) return { x: left + width / 2, y: top + height / 2 }
    }
    throw new Error(`${wanted} is not there`)
  }, word)
  return { x: box.x + frame.x, y: box.y + frame.y }
}

test('a double click edits a header at that letter, on all of its pages, and one undo serves header and text', async () => {
  const { mouse } = program.window
  await inText(page, 'Clause 1').click()
  await program.press('End')
  await program.type(' holds')
  const { x, y } = await placeOf('four')
  await mouse.dblclick(x - 12, y)
  await page.getByText('Header, pages 1 to 4').first().waitFor()
  await program.insert('no. ')
  await expect.poll(async () => new Set(await textOf('.header'))).toEqual(new Set(['Draft no. four']))
  await program.press('Escape')
  await program.insert(' good')
  await inText(page, 'Clause 1 holds good').waitFor()

  await program.press('Control+z')
  await inText(page, /^Clause 1 holds$/).waitFor()
  await program.press('Control+z')
  await expect.poll(() => textOf('.text .story')).toContain('Draft four')
  await page.getByText('Header, pages 1 to 4').first().waitFor()
  await program.press('Control+y', 'Escape')
  await page.getByRole('toolbar', { name: 'Header' }).waitFor({ state: 'detached' })
})

test('a letterhead behind the text of its header stands before the paper', async () => {
  const logo = page.locator('.page .header img').first()
  await logo.scrollIntoViewIfNeeded()
  const fromAbove = await logo.evaluate(image => {
    const { left, top } = image.getBoundingClientRect()
    const elements = document.elementsFromPoint(left + 5, top + 5)
    return elements.filter(element => element === image || element === image.closest('.page')).map(({ className }) => className)
  })
  expect(fromAbove).toEqual(['', 'page'])
})

test('a note is written at the foot of its page, and its number takes it along', async () => {
  await inText(page, 'Clause 1 holds').click()
  await program.press('End', 'Control+Alt+f')
  await program.type('As amended')
  await program.press('Escape')
  await program.type('.')
  await inText(page, 'Clause 1 holds1.').waitFor()
  await page.locator('.page .notes').scrollIntoViewIfNeeded()
  const { x, y } = await placeOf('amended')
  await program.window.mouse.click(x, y)
  await program.press('End')
  await program.type(' in May')
  await expect.poll(() => textOf('.page .notes .story-copy')).toEqual([' As amended in May'])
  await program.press('Escape', 'Control+s')
  const saved = async (): Promise<string> =>
    (await (await loadDocxZip(new Uint8Array(readFileSync(path)))).text('word/footnotes.xml')) ?? ''
  await expect.poll(saved).toContain('As amended in May')

  await program.press('Backspace')
  await expect.poll(() => textOf('.page .notes .story-copy')).toEqual([])
  await program.press('Control+z')
  await expect.poll(() => textOf('.page .notes .story-copy')).toEqual([' As amended in May'])
})

test('a press into a text box writes there, and older readers get the same words', async () => {
  const box = page.locator('.text > .kept .text-box')
  await program.press('Control+End')
  await box.scrollIntoViewIfNeeded()
  const { x, y } = await placeOf('signature')
  await program.window.mouse.click(x, y)
  await program.press('End')
  await program.insert(' by both')
  await program.press('Enter')
  await program.insert('Leeds')
  await expect.poll(() => box.locator('p').allTextContents()).toEqual(['For signature by both', 'Leeds'])
  await program.press('Control+z')
  await expect.poll(() => box.textContent()).not.toContain('Leeds')
  await program.press('Control+y', 'Escape', 'Control+s')
  const saved = async (): Promise<string> => (await (await loadDocxZip(new Uint8Array(readFileSync(path)))).text('word/document.xml')) ?? ''
  await expect.poll(async () => (await saved()).match(/>For signature by both<.*?>Leeds</gs)?.length).toBe(2)

  await inText(page, 'Clause 4').click()
  await program.press('Control+h')
  await program.type('leeds')
  await page.getByText('1 of 1').waitFor()
  await page.getByRole('textbox', { name: 'Replace with' }).fill('York')
  await page.getByRole('button', { name: 'Replace all' }).click()
  await expect.poll(() => box.locator('p').allTextContents()).toEqual(['For signature by both', 'York'])
})

test('a double click on a number in a shape of the footer writes into that shape', async () => {
  const shape = buildAnchoredTextboxParagraphXml({
    paragraphs: [{ runs: [{ text: 'Leaf' }] }],
    xEmu: 2_700_000,
    yEmu: 0,
    widthEmu: 900_000,
    heightEmu: 360_000,
  })
  const other = join(userData, 'numbered.docx')
  const section = '<w:sectPr><w:footerReference w:type="default" r:id="rId1"/></w:sectPr>'
  const bytes = await docxBytes(p('Clause') + section, {
    'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${type}/footer" Target="footer1.xml"/></Relationships>`,
    'word/footer1.xml': `<w:ftr ${NAMESPACES}>${p('Lease')}${shape}</w:ftr>`,
  })
  writeFileSync(other, bytes)
  page = await program.open(other)
  await inText(page, 'Clause').click()
  const box = page.locator('.text-box').last()
  await box.scrollIntoViewIfNeeded()
  const { x, y } = await placeOf('Leaf')
  await program.window.mouse.dblclick(x, y)
  await program.press('End')
  await program.insert(' no. 1')
  await expect.poll(() => box.textContent()).toBe('Leaf no. 1')
})

test('the notes of a page with columns stay in sight while another one is written', async () => {
  const noted = (text: string): string => p(text).replace('</w:r></w:p>', '</w:r><w:r><w:footnoteReference w:id="2"/></w:r></w:p>')
  const columns = '<w:sectPr><w:cols w:num="2" w:space="708"/></w:sectPr>'
  const judgment = join(userData, 'judgment.docx')
  writeFileSync(
    judgment,
    await docxBytes(`${p('The court decides')}<w:p><w:r><w:br w:type="column"/></w:r></w:p>${noted('as follows')}${columns}`, {
      'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${type}/footnotes" Target="footnotes.xml"/></Relationships>`,
      'word/footnotes.xml': `<w:footnotes><w:footnote w:id="2">${p('Law of May')}</w:footnote></w:footnotes>`,
    }),
  )
  page = await program.open(judgment)
  // What comes later lies above: the paper below, and the second column with its notes on it.
  const order = (): Promise<boolean[]> =>
    page.locator('.page').evaluateAll(sheets => sheets.map(sheet => sheet.hasAttribute('data-column')))
  await page.locator('.page .notes').first().waitFor()
  await expect.poll(order).toEqual([false, true])
  await inText(page, 'The court decides').click()
  await program.press('End', 'Control+Alt+f')
  await program.type('Second chamber')
  await program.press('Escape')
  await expect.poll(() => textOf('.page .notes .story-copy')).toEqual([' Second chamber', 'Law of May'])
  expect(await order()).toEqual([false, true])
})

test('who writes in a header goes on in that which his page shows from now on', async () => {
  const letter = join(userData, 'letter.docx')
  writeFileSync(letter, await docxBytes(`${p('Dear Sir')}<w:sectPr/>`))
  page = await program.open(letter)
  await inText(page, 'Dear Sir').click()
  await program.press('Home')
  await page.getByRole('button', { name: 'Insert', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Header' }).click()
  await program.type('All pages')
  await page.getByRole('button', { name: 'Format', exact: true }).click()
  await page.getByRole('tab', { name: 'Document' }).click()
  await page.getByRole('button', { name: /^Header and footer/ }).click()
  const isFirstOwn = page.getByRole('checkbox', { name: 'First page has its own' })
  await isFirstOwn.click()
  await program.type('Letterhead')
  await expect.poll(() => textOf('.page .header')).toEqual(['Letterhead'])
  await isFirstOwn.click()
  await program.type('!')
  await expect.poll(() => textOf('.page .header')).toEqual(['All pages!'])

  // What an undo takes from the pages cannot be written in.
  await program.press('Control+z', 'Control+z')
  await expect.poll(() => textOf('.page .header')).toEqual(['Letterhead'])
  await program.press('Escape')
  await program.type('Dear ')
  await inText(page, 'Dear Dear Sir').waitFor()
})

test('in a scan on a letterhead the first words do not go into the header', async () => {
  const scan = join(userData, 'scan.docx')
  const { wrap: _, ...picture } = LOGO
  const section = '<w:sectPr><w:headerReference w:type="default" r:id="rId1"/></w:sectPr>'
  const bytes = await docxBytes(pictureParagraphXml(picture, 'rId2', 1) + section, {
    'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${type}/header" Target="header1.xml"/><Relationship Id="rId2" Type="${type}/image" Target="media/scan.png"/></Relationships>`,
    'word/media/scan.png': Buffer.from(LOGO.base64, 'base64'),
    'word/header1.xml': `<w:hdr xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">${p('Reis Lda')}</w:hdr>`,
  })
  writeFileSync(scan, bytes)
  chmodSync(scan, 0o666)
  const opened = await program.open(scan)
  await opened.locator('.header').getByText('Reis Lda').waitFor()
  await program.press('Enter')
  await program.type('Seen')
  await opened.locator('.text').getByText('Seen').waitFor()
  expect(await opened.locator('.header').first().textContent()).toBe('Reis Lda')
})
