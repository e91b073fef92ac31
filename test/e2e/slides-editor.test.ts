// The presentation editor in the real program: write, move, add a slide, undo, save; lose the program, and find the work again.

import { chmodSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openPptx } from '../../main/pptx'
import { boxOf } from '../fakes/box-of'
import { pptxBytes, shapeXml } from '../fakes/pptx'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

const userData = testFolder()
const path = join(userData, 'pitch.pptx')
const start = () => startProgram({ userData })
let program: StartedProgram

const PLACE = '<a:xfrm><a:off x="952500" y="952500"/><a:ext cx="4762500" cy="952500"/></a:xfrm><a:prstGeom prst="rect"/>'
const box = shapeXml({ id: 2, spPr: PLACE, text: '<a:p><a:r><a:rPr sz="2400"/><a:t>Our offer</a:t></a:r></a:p>' })

beforeAll(async () => {
  writeFileSync(path, await pptxBytes({ slides: [box] }))
  program = await start()
})

afterAll(() => program?.stop())

/** The words on the canvas, from one painted piece to the next. */
const shownWords = async (page: Frame): Promise<string> =>
  (await page.locator('.slide-canvas [data-text] text').allTextContents()).join(' ')
const saved = async (file = path): Promise<{ texts: string[]; left: number }> => {
  const { deck } = await openPptx(readFileSync(file))
  const texts = deck.slides.map(({ elements }) =>
    elements.map(el => ('text' in el && el.text?.paragraphs[0]?.runs[0]?.text) || '').join('|'),
  )
  return { texts, left: deck.slides[0]!.elements[0]!.transform.offset.x }
}
test('a text is written where it stands, its box is moved, and slides come and go', async () => {
  const page = await program.open(path)
  const words = page.locator('.slide-canvas [data-text] text').last()
  await words.waitFor()
  const { x, y, width, height } = await boxOf(words)
  const { mouse, keyboard } = program.window
  await mouse.click(x + width, y + height / 2)
  await page.locator('.slide-caret').waitFor({ state: 'attached' })
  await keyboard.type(' to settle')
  await expect.poll(() => shownWords(page)).toBe('Our offer to settle')
  // Screen readers follow the cursor here.
  const heard = page.getByRole('textbox', { name: 'Shape, 1 of 1' })
  await program.press('Home', 'Control+ArrowRight')
  await expect
    .poll(() => heard.evaluate(({ value, selectionStart }: HTMLTextAreaElement) => value.slice(selectionStart)))
    .toBe('offer to settle')
  // However large the slide is shown, the cursor is seen.
  const canvas = await boxOf(page.locator('.slide-canvas'))
  const isSeen = async (): Promise<boolean> => {
    const caret = await boxOf(page.locator('.slide-caret'))
    return caret.x > canvas.x && caret.x < canvas.x + canvas.width && caret.y > canvas.y && caret.y < canvas.y + canvas.height
  }
  await program.press(...Array<string>(12).fill('Control+='))
  await expect.poll(isSeen).toBe(true)
  await program.press('End')
  await expect.poll(isSeen).toBe(true)
  await program.press('Control+0')
  // Entering and leaving moves no letter. The slide fits again once the scrollbars are gone.
  await expect.poll(async () => (await boxOf(page.locator('.slide-canvas [data-text] text').first())).y).toBe(y)
  await program.press('Escape')

  // What is selected keeps to a straight way while Shift is held.
  await keyboard.down('Shift')
  await mouse.move(x, y + height / 2)
  await mouse.down()
  await mouse.move(x + 60, y + height / 2 + 20, { steps: 4 })
  await mouse.up()
  await keyboard.up('Shift')
  await expect.poll(async () => (await boxOf(words)).x).toBeGreaterThan(x + 100)
  await expect.poll(async () => (await boxOf(words)).y).toBe(y)

  await program.press('Control+m')
  await page.getByText('Slide 2 of 2').waitFor()
  await program.press('Control+m')
  await page.getByText('Slide 3 of 3').waitFor()
  await program.press('Control+z')
  await page.getByText('Slide 2 of 2').waitFor()
  await program.save()
  const { texts, left } = await saved()
  expect(texts).toEqual(['Our offer to settle', ''])
  expect(left).toBeGreaterThan(952_500 + 300_000)
})

test('what is typed after Tab in a table belongs to the next cell, however fast', async () => {
  const page = await program.page('slides')
  await page.getByRole('button', { name: 'Table', exact: true }).click()
  await program.press('Enter')
  await page.getByText('Rows and columns').waitFor()
  await program.press('Enter')
  await page.locator('.slide-caret').waitFor({ state: 'attached' })
  for (const word of ['Party', 'Claim', 'Due']) {
    await program.type(word)
    await program.press('Tab')
  }
  await expect.poll(() => page.locator('.slide-canvas [data-text] text').allTextContents()).toEqual(['Party', 'Claim', 'Due'])
  // Behind the last cell a row begins, and another one behind that.
  const more = ['1', '2', '3', '4', '5', '6', '7', '8', '9', '10', '11', '12', '13']
  for (const word of more) {
    await program.type(word)
    await program.press('Tab')
  }
  await expect.poll(() => page.locator('.slide-canvas [data-text] text').allTextContents()).toEqual(['Party', 'Claim', 'Due', ...more])
  await program.press('Escape')
  await page.locator('.slide-caret').waitFor({ state: 'detached' })
  await program.press('Delete')
  await expect.poll(() => page.locator('.slide-canvas [data-text] text').count()).toBe(0)
  await program.press('Control+s')
  await expect.poll(async () => (await saved()).texts).toEqual(['Our offer to settle', ''])
  await page.getByRole('status').getByText('Saved', { exact: true }).waitFor()
})

test('a click into a cell means that cell, arrows lead on from it, and its menu has what rows and columns need', async () => {
  const page = await program.page('slides')
  await page.getByRole('button', { name: 'Table', exact: true }).click()
  await program.press('Enter')
  await page.getByText('Rows and columns').waitFor()
  const { x, y, width, height } = await boxOf(page.locator('.slide-overlay g > rect').first())
  const { mouse } = program.window
  const middle = [x + width / 2, y + height / 2] as const
  await mouse.click(...middle)
  const texts = () => page.locator('.slide-canvas [data-text]').evaluateAll(cells => cells.map(({ textContent }) => textContent))
  for (const [word, arrow] of Object.entries({ Claim: 'ArrowRight', Due: 'ArrowDown', paid: 'ArrowLeft', May: 'ArrowUp' })) {
    await program.type(word)
    if (word === 'paid') await program.press('Home')
    await program.press(arrow)
  }
  await expect.poll(async () => (await texts()).slice(-6).join('|')).toBe('|Claim|Due||May|paid')
  // On the line between two rows, which can be dragged.
  await mouse.click(x + width / 2, y + (2 * height) / 3 + 1)
  await program.press('End')
  await program.type('!')
  await expect.poll(async () => (await texts()).slice(-6).join('|')).toBe('|Claim|Due||May!|paid')
  // Whoever has selected cells goes on to others: the table stays where it is.
  await mouse.click(...middle)
  for (const row of [1, 5]) {
    await mouse.move(x + width / 2, y + (row * height) / 6)
    await mouse.down()
    await mouse.move(x + (5 * width) / 6, y + (row * height) / 6, { steps: 4 })
    await mouse.up()
    await page.getByText(`Cell: row ${(row + 1) / 2}, column 2 – Cell: row ${(row + 1) / 2}, column 3`).waitFor()
  }
  expect((await boxOf(page.locator('.slide-overlay g > rect').first())).x).toBe(x)
  await mouse.click(...middle)
  await mouse.click(...middle, { button: 'right' })
  await page.getByRole('menuitem', { name: 'Insert' }).click()
  await page.getByRole('menuitem', { name: 'Row below' }).click()
  await program.type('New')
  await expect.poll(async () => (await texts()).slice(-9).join('|')).toBe('|Claim|Due||New|||May!|paid')
  // In a cell where nobody writes, too.
  await program.press('Escape')
  await mouse.click(...middle, { button: 'right' })
  await page.getByRole('menuitem', { name: 'Insert' }).click()
  await page.getByRole('menuitem', { name: 'Row below' }).click()
  await program.type('More')
  await expect.poll(async () => (await texts()).slice(-12).join('|')).toBe('|Claim|Due||More|||New|||May!|paid')
  await mouse.click(...middle, { button: 'right' })
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  // Beside the slide, where a press would select nothing.
  await page.getByRole('menuitem', { name: 'Delete table' }).click()
  await expect.poll(() => page.locator('.slide-canvas [data-text] text').count()).toBe(0)
})

test('a program that ends without a word leaves the file as it was, and the work is there again', async () => {
  const before = readFileSync(path)
  const page = await program.page('slides')
  await program.press('PageUp', 'Tab', 'Enter')
  await page.locator('.slide-caret').waitFor({ state: 'attached' })
  await program.type(' now')
  await expect.poll(() => shownWords(page)).toBe('Our offer to settle now')
  // Copies are made half a minute after the first change, and earlier ones may have less.
  const kept = async (): Promise<string[]> => {
    const copies = program.keptFiles('slides-autosave').map(async file => (await saved(file)).texts)
    return (await Promise.all(copies)).flat()
  }
  await expect.poll(kept).toContain('Our offer to settle now')
  process.kill(program.pid, 'SIGKILL')
  await program.stop()
  expect(readFileSync(path).equals(before)).toBe(true)

  program = await start()
  await program.window.getByRole('button', { name: 'Restore' }).click()
  const restored = await program.page('slides')
  await expect.poll(() => shownWords(restored)).toBe('Our offer to settle now')
  await restored.getByRole('status').getByText('Unsaved changes', { exact: true }).waitFor()
  await restored.getByText('Unsaved changes from your last session are back.').waitFor()
  await program.save()
  expect((await saved()).texts).toEqual(['Our offer to settle now', ''])
})

test('slides are written by keyboard alone, and no key waits for the program', async () => {
  const page = await program.page('slides')
  const { keyboard } = program.window
  await program.press('Escape', 'Escape', 'PageDown')
  await page.getByText('Slide 2 of 2').waitFor()
  for (const title of ['Ways', 'Costs']) {
    // A click leaves the keys in the list of slides, or in the panel.
    if (title === 'Costs') await page.getByRole('option', { selected: true }).click()
    else await page.getByRole('checkbox', { name: 'Leave out of the show' }).focus()
    await program.press('Control+m')
    await keyboard.type(title)
    await program.press('Control+Enter')
    await keyboard.type('One\nTwo')
    await program.press('Escape', 'Escape')
  }
  // The last letters go to the slide on which they were typed.
  await program.press('Escape', 'Escape', 'PageUp')
  await expect.poll(() => shownWords(page)).toBe('Ways One Two')
  await program.press('PageDown')
  await expect.poll(() => shownWords(page)).toBe('Costs One Two')
  await page.getByText('Slide 4 of 4').waitFor()
  // For screen readers.
  await page.getByRole('option', { name: 'Slide 4, Costs' }).waitFor()
  await page.getByRole('heading', { name: 'Costs' }).waitFor()
  await program.save()
})

test('in a show a link leads to its slide', async () => {
  const page = await program.page('slides')
  await program.press('Escape', 'Escape', 'Tab', 'Control+k')
  await page.getByRole('textbox', { name: 'Address' }).fill('3')
  await program.press('Enter')
  await program.press('Shift+F5')
  const words = async (): Promise<string> => (await page.locator('.slide-show text').allTextContents()).join(' ')
  await expect.poll(words).toBe('Costs One Two')
  await page.locator('.slide-show [data-link]').first().click()
  await expect.poll(words).toBe('Ways One Two')
  await program.press('Escape')
  await expect.poll(() => page.locator('.slide-keys').evaluate(field => field === document.activeElement)).toBe(true)
  await program.press('PageDown')
  await page.getByText('Slide 4 of 4').waitFor()
})

test('a deck is saved without being asked, when the user wants it so', async () => {
  const page = await program.page('slides')
  await page.getByRole('button', { name: 'Save automatically' }).click()
  await program.press('Control+m')
  await page.getByText('Slide 5 of 5').waitFor()
  await expect.poll(async () => (await saved()).texts.length).toBe(5)
  await program.press('Control+z')
  await page.getByText('Slide 4 of 4').waitFor()
})

test('the sheets are seen before they are printed', async () => {
  const page = await program.page('slides')
  await program.press('Control+p')
  const dialog = page.getByRole('dialog')
  await dialog.getByText('Page 1 of 4').waitFor()
  await dialog.getByRole('combobox').click()
  await page.getByRole('option', { name: '3 slides a sheet' }).click()
  await dialog.getByText('Page 1 of 2').waitFor()
  await expect.poll(async () => (await dialog.locator('section').first().textContent())!).toMatch(/Ouroffer.*Ways/)
  await program.press('Escape')
})

test('a text that runs down is written in where it stands, and what a double click takes is one word', async () => {
  const page = await program.page('slides')
  const { mouse, keyboard } = program.window
  await page.getByRole('option', { name: /^Slide 1/ }).click()
  const words = page.locator('.slide-canvas [data-text] text')
  await expect.poll(() => shownWords(page)).toContain('settle')
  const across = await boxOf(words.last())
  await mouse.click(across.x + 4, across.y + across.height / 2)
  await program.press('Escape')
  // Its first letters stand above the others by now.
  const down = () => boxOf(words.first())
  for (const [direction, word] of [
    ['Turned, downwards', 'Their'],
    ['In columns, from the right', 'Your'],
  ] as const) {
    await page.getByRole('combobox', { name: 'Direction of the text' }).click()
    await page.getByRole('option', { name: direction }).click()
    await expect.poll(async () => (await down()).height > (await down()).width).toBe(true)
    const { x, y, width } = await down()
    await mouse.dblclick(x + width / 2, y + 8)
    await keyboard.type(word)
    await expect.poll(() => shownWords(page)).toMatch(new RegExp(`^${word} +offer`))
    await program.press('Escape')
  }
})

test('a folded section opens with its slides, and F6 leads from the list to the slide and its notes', async () => {
  const page = await program.page('slides')
  const slides = page.locator('.slide-list').getByRole('option')
  await program.press('Escape', 'Escape')
  await slides.nth(2).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'New section here' }).click()
  await page.getByRole('button', { name: 'Collapse section' }).nth(1).waitFor()
  await slides.nth(1).click()
  await page.getByRole('button', { name: 'Collapse section' }).nth(1).click()
  await expect.poll(() => slides.count()).toBe(2)
  await program.press('Escape', 'PageDown')
  await expect.poll(() => slides.count()).toBe(4)

  const region = () => page.evaluate(() => document.activeElement!.closest<HTMLElement>('[data-region]')!.dataset.region)
  const walked: (string | undefined)[] = []
  for (const key of ['Shift+F6', 'F6', 'F6']) {
    await program.press(key)
    walked.push(await region())
  }
  expect(walked).toEqual(['slides', 'content', 'notes'])
  // What is written behind a new slide stands on it, and not in its notes.
  await program.press('Control+m')
  await program.type('Terms')
  await expect.poll(() => shownWords(page)).toBe('Terms')
  await program.press('Escape', 'Escape', 'Control+z', 'Control+z')
  await page.getByText(/Slide \d of 4/).waitFor()
})

test('a deck without slides gets its first one', async () => {
  const empty = join(userData, 'empty.pptx')
  writeFileSync(empty, await pptxBytes({ slides: [] }))
  chmodSync(empty, 0o666)
  const page = await program.open(empty)
  await page.getByRole('button', { name: 'New slide', exact: true }).click()
  await page.getByText('Slide 1 of 1').waitFor()
  await page.locator('.slide-canvas svg').first().waitFor()
})

test('what is typed into the data of a chart stays there, however fast', async () => {
  const page = await program.page('slides', 2)
  const { keyboard } = program.window
  await page.getByRole('button', { name: 'Chart', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Pie' }).click()
  await page.getByRole('textbox', { name: 'Series 1', exact: true }).click()
  const typed = ['Costs', 'Settle', '1', 'Arbitrate', '2', 'Sue', '3', 'Wait', '4']
  for (const value of typed) {
    await program.press('Control+a')
    await keyboard.type(value)
    await program.press('Tab')
  }
  const fields = page.locator('.chart-table input')
  await expect.poll(() => fields.evaluateAll(inputs => inputs.map(input => (input as HTMLInputElement).value))).toEqual(typed)
  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.poll(() => fields.last().inputValue()).toBe('4.5')
  expect(await fields.first().inputValue()).toBe('Costs')
  await fields.last().fill('12,500')
  await program.press('Tab')
  await expect.poll(() => fields.last().inputValue()).toBe('12500')
  // Who saves has not left the field yet.
  await fields.last().fill('12,600')
  await program.save()
  await expect.poll(() => fields.last().inputValue()).toBe('12600')
  // Where there is no number the chart has a gap, and none of 0 when the rows before it go.
  await fields.last().fill('')
  await program.press('Tab')
  await expect.poll(() => fields.last().inputValue()).toBe('')
  await fields.nth(1).click()
  await page.locator('.chart-table ~ * button', { hasText: 'Delete' }).click()
  await page.getByRole('menuitem', { name: 'Delete “Settle”' }).click()
  await expect
    .poll(() => fields.evaluateAll(inputs => inputs.map(input => (input as HTMLInputElement).value)))
    .toEqual(['Costs', 'Arbitrate', '2', 'Sue', '3', 'Wait', ''])
})

test('the points of a chart keep their places when one is moved, and when one is added', async () => {
  const page = await program.page('slides', 2)
  await page.getByRole('button', { name: 'Chart', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Points' }).click()
  const places = page.getByRole('textbox', { name: /^Category \d$/ })
  const shown = () => places.evaluateAll(inputs => inputs.map(input => (input as HTMLInputElement).value))
  await expect.poll(shown).toEqual(['1', '2', '3', '4'])
  await places.first().fill('May')
  await program.press('Tab')
  await places.nth(1).fill('2,5')
  await program.press('Tab')
  await page.locator('.chart-table ~ * button', { hasText: 'Add' }).click()
  await page.getByRole('menuitem', { name: 'Row' }).click()
  await expect.poll(shown).toEqual(['1', '2.5', '3', '4', '5'])
})

test('what is typed on an empty slide gets a text box, with its first letters', async () => {
  const empty = join(userData, 'blank.pptx')
  writeFileSync(empty, await pptxBytes({ slides: [''] }))
  chmodSync(empty, 0o666)
  const page = await program.open(empty)
  await page.getByText('Slide 1 of 1').waitFor()
  await program.type('Costs')
  await program.press('Enter')
  await program.type('and fees')
  await expect.poll(() => shownWords(page)).toBe('Costs and fees')
  await program.save()
  expect((await saved(empty)).texts).toEqual(['Costs'])
})

test('a picture that is being cut takes the size that is typed for it', async () => {
  const file = join(userData, 'picture.pptx')
  const picture =
    '<p:pic><p:nvPicPr><p:cNvPr id="2" name=""/><p:cNvPicPr/><p:nvPr/></p:nvPicPr><p:blipFill><a:blip r:embed="rId9"/><a:stretch/></p:blipFill>' +
    `<p:spPr>${PLACE}</p:spPr></p:pic>`
  const rels = [{ kind: 'image', id: 'rId9', target: '../media/logo.png' }]
  const png = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR4nGP4z8AAAAMBAQDJ/pLvAAAAAElFTkSuQmCC', 'base64')
  writeFileSync(file, await pptxBytes({ slides: [{ shapes: picture, rels }], parts: { 'ppt/media/logo.png': png } }))
  chmodSync(file, 0o666)
  const page = await program.open(file)
  await page.locator('.slide-canvas image').first().dblclick()
  await page.locator('.slide-crop').waitFor()
  const width = page.getByRole('textbox', { name: 'Width', exact: true })
  await width.click()
  await width.fill('5')
  await program.press('Enter')
  await program.save()
  const { deck } = await openPptx(readFileSync(file))
  expect(deck.slides[0]!.elements[0]!.transform.offset.cx).toBe(1_800_000)
})

test('who opens the comments while he writes on a slide writes one, and keeps it when he closes the deck without sending it', async () => {
  const file = join(userData, 'commented.pptx')
  writeFileSync(file, await pptxBytes({ slides: [box] }))
  chmodSync(file, 0o666)
  const page = await program.open(file)
  await page.locator('.slide-canvas [data-text] text').last().click()
  await page.getByRole('button', { name: 'Comments', exact: true }).click()
  await program.type('Too long')
  await expect.poll(() => page.getByRole('textbox', { name: 'Comment', exact: true }).inputValue()).toBe('Too long')
  expect(await shownWords(page)).toBe('Our offer')

  await program.press('Control+w')
  await program.window.getByRole('button', { name: 'Save', exact: true }).click()
  await expect.poll(() => page.isDetached()).toBe(true)
  const again = await program.open(file)
  await again.getByRole('button', { name: 'Comments', exact: true }).click()
  await again.getByText('Too long', { exact: true }).waitFor()
})

test('a field that a command has opened takes the keyboard once, and never by itself', async () => {
  const file = join(userData, 'fields.pptx')
  writeFileSync(file, await pptxBytes({ slides: [box, box] }))
  const page = await program.open(file)
  const slides = page.locator('.slide-list').getByRole('option')
  const words = page.locator('.slide-canvas [data-text] text').last()
  await words.waitFor()
  await program.press('Tab', 'Control+k')
  await program.type('court.test')
  await program.press('Enter')
  await slides.nth(1).click()
  await words.click()
  await program.press('End')
  await program.type(' today')
  await expect.poll(() => shownWords(page)).toBe('Our offer today')

  await slides.nth(1).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'New section here' }).click()
  const section = page.getByRole('textbox', { name: 'Rename section' }).last()
  await expect.poll(() => section.evaluate(field => field === document.activeElement)).toBe(true)
  await program.type('Annex')
  await program.press('Enter', 'Control+z', 'Control+z')
  await section.waitFor({ state: 'detached' })
  await program.press('Control+y', 'Control+y')
  await expect.poll(() => section.inputValue()).toBe('Annex')
})

test('whoever closes a saved deck behind a number in a field of the panel is asked, and keeps it, however slow the page is', async () => {
  const file = join(userData, 'measured.pptx')
  writeFileSync(file, await pptxBytes({ slides: [box] }))
  chmodSync(file, 0o666)
  const page = await program.open(file)
  await page.locator('.slide-canvas [data-text] text').last().click()
  await program.press('Escape')
  const width = page.getByRole('textbox', { name: 'Width', exact: true })
  await width.fill('12')
  const session = await page.page().context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: 20 })
  await program.press('Control+w')
  await program.window.getByRole('button', { name: 'Save', exact: true }).click()
  await expect.poll(() => page.isDetached()).toBe(true)
  const again = await program.open(file)
  await again.locator('.slide-canvas [data-text] text').last().click()
  await program.press('Escape')
  await expect.poll(() => again.getByRole('textbox', { name: 'Width', exact: true }).inputValue()).toBe('12')
})

test('whoever closes a deck right behind a word in its notes is asked, and keeps it', async () => {
  const file = join(userData, 'noted.pptx')
  writeFileSync(file, await pptxBytes({ slides: [box] }))
  chmodSync(file, 0o666)
  const page = await program.open(file)
  await page.locator('.slide-canvas [data-text] text').last().waitFor()
  await page.locator('.slide-notes').click()
  await program.type('Ask for terms')
  await program.press('Control+w')
  await program.window.getByRole('button', { name: 'Save', exact: true }).click()
  await expect.poll(() => page.isDetached()).toBe(true)
  const again = await program.open(file)
  await expect.poll(() => again.locator('.slide-notes').inputValue()).toBe('Ask for terms')
})

test('what is replaced is what stands there by then, in the notes as well', async () => {
  const words = join(userData, 'words.pptx')
  const texts = ['Silva signs', 'Costa pays Silva']
  const boxes = texts.map(text => shapeXml({ id: 2, spPr: PLACE, text: `<a:p><a:r><a:t>${text}</a:t></a:r></a:p>` }))
  writeFileSync(words, await pptxBytes({ slides: boxes }))
  chmodSync(words, 0o666)
  const page = await program.open(words)
  const notes = page.getByRole('textbox', { name: 'Notes' })
  await notes.fill('Ask Silva twice')
  await program.press('Control+h')
  await program.type('Silva')
  await page.getByText('1 of 3').waitFor()
  // What is written meanwhile moves the words.
  const shown = page.locator('.slide-canvas [data-text] text')
  await shown.first().click()
  await program.press('Home')
  await program.type('Today ')
  await expect.poll(() => shownWords(page)).toBe('Today Silva signs')
  // The cursor is elsewhere now: the first press shows the word.
  const replace = page.getByRole('button', { name: 'Replace', exact: true })
  await page.getByRole('textbox', { name: 'Replace with' }).fill('Silva & Sons')
  await replace.click()
  await page.getByText('1 of 3').waitFor()
  await replace.click()
  await expect.poll(() => shownWords(page)).toBe('Today Silva & Sons signs')
  // The next one stands in the notes of this slide.
  await page.getByText('2 of 3').waitFor()
  await expect.poll(() => page.locator('mark').textContent()).toBe('Silva')
  await page.getByRole('textbox', { name: 'Find' }).fill('Silva ')
  await page.getByRole('textbox', { name: 'Replace with' }).fill('Reis ')
  await page.getByRole('button', { name: 'Replace all' }).click()
  await page.getByText('Replaced: 2').waitFor()
  await program.press('Escape')
  await expect.poll(() => notes.inputValue()).toBe('Ask Reis twice')
  await program.save()
  expect((await saved(words)).texts).toEqual(['Today Reis & Sons signs', 'Costa pays Silva'])
  await program.closeTab()
})

test('what is typed into a panel is kept when the next press leads to another slide', async () => {
  const two = join(userData, 'two.pptx')
  writeFileSync(two, await pptxBytes({ slides: [box, box] }))
  chmodSync(two, 0o666)
  const page = await program.open(two)
  await page.locator('.slide-canvas [data-text] text').first().click()
  await program.press('Escape')
  await page.getByRole('textbox', { name: 'X', exact: true }).fill('10')
  await page.getByRole('option', { name: 'Slide 2' }).click()
  await page.getByText('Slide 2 of 2').waitFor()
  await program.save()
  expect((await saved(two)).left).toBe(3_600_000)
  await program.closeTab()
})

test('each undo takes back what was done just before it, and each command knows of the last, however fast', async () => {
  const own = join(userData, 'undone.pptx')
  writeFileSync(own, await pptxBytes({ slides: [box] }))
  chmodSync(own, 0o666)
  const page = await program.open(own)
  await page.locator('.slide-canvas [data-text] text').first().click()
  const work: readonly (string | readonly string[])[] = [
    ['End'],
    ' one',
    ['Control+z'],
    ' two ',
    ['Control+b'],
    'bold',
    ['Control+b'],
    ' plain',
    // A format is no letter.
    ['Control+Shift+ArrowLeft', 'Control+i', 'Control+z', 'End'],
    '!',
    ['Control+z', 'Control+y'],
    '?',
    ['Escape', 'Escape', 'Control+m', 'Control+z', 'Control+d', 'Control+z', 'Control+m', 'Control+m', 'Control+z'],
  ]
  for (const keys of work) await (typeof keys === 'string' ? program.type(keys) : program.press(...keys))
  await program.save()
  const { deck } = await openPptx(readFileSync(own))
  const [first] = deck.slides[0]!.elements
  const runs = (first && 'text' in first && first.text?.paragraphs[0]?.runs) || []
  expect([deck.slides.length, runs.map(({ text, bold, italic }) => [text, bold === true, italic === true])]).toEqual([
    2,
    [
      ['Our offer two ', false, false],
      ['bold', true, false],
      [' plain!?', false, false],
    ],
  ])
  await program.closeTab()
})

test('a command is for what was selected when it was given, however soon the next click comes', async () => {
  const own = join(userData, 'clicked.pptx')
  const square = (id: number, x: number, fill: string): string =>
    shapeXml({
      id,
      spPr: `<a:xfrm><a:off x="${x * 952_500}" y="952500"/><a:ext cx="952500" cy="952500"/></a:xfrm><a:prstGeom prst="rect"/><a:solidFill><a:srgbClr val="${fill}"/></a:solidFill>`,
    })
  const colours = ['AA0000', '00AA00', '0000AA']
  const slides = [
    colours.map((fill, at) => square(at + 2, 1 + 3 * at, fill)).join(''),
    ...['111111', '222222', '333333', '444444'].map(fill => square(2, 1, fill)),
  ]
  writeFileSync(own, await pptxBytes({ slides }))
  chmodSync(own, 0o666)
  const page = await program.open(own)
  const { mouse } = program.window
  const sheet = await boxOf(page.locator('.slide-sheet'))
  const clickOn = (at: number) => mouse.click(sheet.x + ((1.5 + 3 * at) * sheet.width) / 12.8, sheet.y + (1.5 * sheet.width) / 12.8)
  await clickOn(0)
  await program.press('Control+d')
  await clickOn(1)
  await program.press('Control+d', 'Control+d', 'Delete')
  await clickOn(2)
  await program.press('Delete')
  const slide = (number: number) => page.getByRole('option', { name: `Slide ${number}` })
  await slide(2).click()
  await program.press('Alt+ArrowDown', 'Alt+ArrowDown', 'ArrowDown', 'Delete', 'ArrowUp', 'Control+d')
  await slide(1).click()
  await program.save()
  const { archive, deck } = await openPptx(readFileSync(own))
  const fills = deck.slides.map(({ path: part }) =>
    Array.from(archive.readText(part)!.matchAll(/srgbClr val="(\w+)"/g), ([, fill]) => fill),
  )
  expect(fills).toEqual([['AA0000', '00AA00', 'AA0000', '00AA00'], ['222222'], ['333333'], ['333333'], ['111111']])
  await program.closeTab()
})
