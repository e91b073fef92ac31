// What is copied in a presentation arrives on the slide that is shown, wherever the last click was.

import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openPptx, type SlideElement } from '../../main/pptx'
import { boxOf } from '../fakes/box-of'
import { inText } from '../fakes/document-text'
import { docxBytes } from '../fakes/docx'
import { pptxBytes, shapeXml } from '../fakes/pptx'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

const userData = testFolder()
const path = join(userData, 'pitch.pptx')
const PLACE = '<a:xfrm><a:off x="952500" y="952500"/><a:ext cx="4762500" cy="952500"/></a:xfrm><a:prstGeom prst="rect"/>'
const box = (words: string): string => shapeXml({ id: 2, spPr: PLACE, text: `<a:p><a:r><a:t>${words}</a:t></a:r></a:p>` })

let program: StartedProgram
let page: Frame
beforeAll(async () => {
  writeFileSync(path, await pptxBytes({ slides: ['One', 'Two', 'Three', 'Four', 'Five'].map(box) }))
  program = await startProgram({ userData })
  page = await program.open(path)
  await page.locator('.slide-canvas [data-text] text').first().waitFor()
})
afterAll(() => program?.stop())

const wordsOf = (element: SlideElement): string =>
  ('text' in element && element.text?.paragraphs.map(({ runs }) => runs.map(({ text }) => text).join('')).join('/')) || ''
const savedSlides = async () => {
  await program.save()
  return (await openPptx(readFileSync(path))).deck.slides.map(({ elements }) => elements)
}
const list = (name: RegExp) => page.getByRole('option', { name })

test('a shape goes to the slide that was clicked in the list, and each copy one step further', async () => {
  await program.press('Tab', 'Control+c')
  await list(/^Slide 2/).click()
  await page.getByText('Slide 2 of 5').waitFor()
  await program.press('Control+v')
  await expect.poll(() => page.locator('.slide-canvas [data-node]').count()).toBe(2)
  await program.press('Control+v')
  await expect.poll(() => page.locator('.slide-canvas [data-node]').count()).toBe(3)
  const [, second] = await savedSlides()
  expect(second!.map(wordsOf)).toEqual(['Two', 'One', 'One'])
  expect(second!.map(({ transform }) => transform.offset.x)).toEqual([952_500, 952_500, 1_132_500])
})

test('after a click in the panel the keys belong to the selected shape', async () => {
  await page.getByRole('button', { name: 'Align bottom' }).click()
  await program.press('Delete')
  await expect.poll(() => page.locator('.slide-canvas [data-node]').count()).toBe(2)
})

test('keys that follow at once are for what a copy on the spot has made, and leave what is cut as it was meant', async () => {
  const words = () => page.locator('.slide-canvas [data-text] text').allTextContents()
  await program.press('Escape', 'Tab', 'Control+d', 'Delete')
  await expect.poll(words).toEqual(['Two', 'One'])
  await program.press('Escape', 'Tab', 'Control+x', 'Tab')
  await expect.poll(words).toEqual(['One'])
  await program.press('Control+z')
  await expect.poll(words).toEqual(['Two', 'One'])
})

test('slides that are cut come back to their place', async () => {
  await list(/^Slide 3/).click()
  await list(/^Slide 4/).click({ modifiers: ['Shift'] })
  await program.press('Control+x')
  await page.getByText('Slide 3 of 3').waitFor()
  await program.press('Control+v')
  await page.getByText(/Slide \d of 5/).waitFor()
  expect((await savedSlides()).map(([first]) => wordsOf(first!))).toEqual(['One', 'Two', 'Three', 'Four', 'Five'])
})

test('copied cells fill the cells of a table', async () => {
  await list(/^Slide 5/).click()
  const copy = async (text: string): Promise<void> => {
    await page.getByRole('textbox', { name: 'Notes' }).fill(text)
    await program.press('Control+a', 'Control+c')
  }
  await copy('Negotiate\t4\nSue\t9')
  await page.getByRole('button', { name: 'Table', exact: true }).click()
  await program.press('Enter')
  await page.getByText('Rows and columns').waitFor()
  await program.press('Enter')
  await page.locator('.slide-caret').waitFor({ state: 'attached' })
  await program.press('Control+v')
  await expect.poll(() => page.locator('.slide-canvas [data-text] text').allTextContents()).toEqual(['Five', 'Negotiate', '4', 'Sue', '9'])
})

test('several cells are selected by a drag, and changed together', async () => {
  const words = (text: string) => page.locator('.slide-canvas [data-text] text', { hasText: text }).first()
  const [from, to] = [await boxOf(words('4')), await boxOf(words('9'))]
  const { mouse } = program.window
  await mouse.move(from.x + 2, from.y + from.height / 2)
  await mouse.down()
  await mouse.move(to.x + 4, to.y + to.height / 2, { steps: 5 })
  await mouse.up()
  await expect.poll(() => page.locator('.slide-cell').count()).toBe(2)
  await program.press('Control+i')
  const inItalics = async (): Promise<string[]> =>
    page
      .locator('.slide-canvas [data-text] text')
      .evaluateAll(texts => texts.flatMap(text => (getComputedStyle(text).fontStyle === 'italic' ? (text.textContent ?? '') : [])))
  await expect.poll(inItalics).toEqual(['4', '9'])
  await program.press('Delete')
  await expect.poll(() => page.locator('.slide-canvas [data-text] text').allTextContents()).toEqual(['Five', 'Negotiate', 'Sue'])
})

test('words are replaced by keyboard alone', async () => {
  await program.press('Escape', 'Escape', 'Control+h')
  await page.getByRole('textbox', { name: 'Find' }).waitFor()
  await program.type('Negotiate')
  await program.press('Tab')
  await program.type('Settle')
  await page.getByRole('button', { name: 'Replace all' }).click()
  await expect.poll(() => page.locator('.slide-canvas [data-text] text').allTextContents()).toEqual(['Five', 'Settle', 'Sue'])
})

test('a letter gets the words that stand on copied slides', async () => {
  const [talk, letter] = [join(userData, 'talk.pptx'), join(userData, 'letter.docx')]
  const pageNumber = shapeXml({ id: 3, placeholder: 'type="sldNum"', text: '<a:p><a:r><a:t>7</a:t></a:r></a:p>' })
  writeFileSync(talk, await pptxBytes({ slides: ['Facts', 'Claims', 'Costs'].map(words => box(words) + pageNumber) }))
  writeFileSync(letter, await docxBytes('<w:p><w:r><w:t>Dear client</w:t></w:r></w:p>'))
  const deck = await program.open(talk)
  await deck.getByRole('option', { name: /^Slide 3/ }).click()
  await deck.getByRole('option', { name: /^Slide 2/ }).click({ modifiers: ['Shift'] })
  // The host is asked for the slides first.
  await deck.evaluate(() => {
    const fill: (this: DataTransfer, type: string, words: string) => void = Reflect.get(DataTransfer.prototype, 'setData')
    DataTransfer.prototype.setData = function (type, words) {
      fill.call(this, type, words)
      if (type === 'text/plain') document.title = words
    }
  })
  await program.press('Control+c')
  await expect.poll(() => deck.evaluate(() => document.title)).toBe('Claims Costs')
  const page = await program.open(letter)
  await inText(page, 'Dear client').click()
  await program.press('End', 'Control+v')
  await inText(page, 'Costs').waitFor()
  expect(await inText(page, '7').count()).toBe(0)
})

test('what a pasted slide can look like is asked below the list, and not in front of the slide', async () => {
  const long = join(userData, 'long.pptx')
  writeFileSync(long, await pptxBytes({ slides: Array.from({ length: 12 }, (_, index) => box(`Step ${index + 1}`)) }))
  const deck = await program.open(long)
  await deck.getByRole('option', { name: /^Slide 1,/ }).click()
  await program.press('End', 'Control+c')
  await expect
    .poll(async () => {
      await program.press('Control+v')
      return deck.locator('.slide-paste-as').count()
    })
    .toBe(1)
  await program.press('Control+v', 'Control+v', 'Control+v')
  const isCovered = async (): Promise<boolean> => {
    const [pasted, question] = [await boxOf(deck.locator('.slide-list [data-current]')), await boxOf(deck.locator('.slide-paste-as'))]
    // Lists scroll by whole pixels.
    return pasted.y + pasted.height > question.y + 1
  }
  await expect.poll(isCovered).toBe(false)
})

test('copied words are pasted onto a layout, for all slides that use it', async () => {
  const marked = join(userData, 'marked.pptx')
  writeFileSync(marked, await pptxBytes({ slides: [box('Draft')] }))
  const deck = await program.open(marked)
  const words = () => deck.locator('.slide-canvas [data-text] text').allTextContents()
  await expect.poll(words).toEqual(['Draft'])
  await program.press('Tab', 'Control+c', 'Escape')
  await deck.getByRole('button', { name: 'Edit layouts' }).click()
  await expect.poll(words).toEqual([])
  await deck.locator('.slide-canvas').click()
  await program.press('Control+v')
  await expect.poll(words).toEqual(['Draft'])
  expect(await deck.getByText('That is not possible here.').count()).toBe(0)
})
