// The PDF editor in the real program: find, select and copy, mark, save; lose the program, and find the marks again.

import { chmodSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createCanvas } from '@napi-rs/canvas'
import { PDFDocument, PDFName, type PDFArray, type PDFDict, type PDFHexString, type PDFNumber } from '@pdfme/pdf-lib'
import type { Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { boxOf } from '../fakes/box-of'
import { pdfBytes, text, type PdfPage } from '../fakes/pdf'
import { linesOfPdf, testPdfium } from '../fakes/pdfium'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

/**
 * Each start gets this same folder, so a program that is started again finds what the one before
 * it kept, such as marks that were not saved.
 */
const userData = testFolder()
const path = join(userData, 'lease.pdf')
const start = () => startProgram({ userData })
/**
 * The tests share this program and run in order. Many go on with the tab, the marks and the file
 * that earlier ones left, so moving or leaving out a test can break those below it. Two of them
 * stop the program and start another, which is why this is no constant.
 */
let program: StartedProgram

const line = (words: string): PdfPage => ({ content: text(60, 700, words, 20) })
/** Of the outline, with the number of its page. */
const entry = (title: string, page: number): string =>
  `<</Title(${title})/Parent 6 0 R/Dest[${page} 0 R/XYZ null null null]/${title === 'Rent' ? 'Next 8' : 'Prev 7'} 0 R>>`

beforeAll(async () => {
  // The numbers are those of PDF objects: the outline is 6, its entries are 7 and 8, and the pages
  // they lead to are 9 and 11. They have to agree with the way pdfBytes numbers its objects. Rent
  // points on to 8 and Due back to 7, so the list can be walked both ways.
  const outline = { catalog: '/Outlines 6 0 R', objects: ['<</First 7 0 R/Last 8 0 R/Count 2>>', entry('Rent', 9), entry('Due', 11)] }
  writeFileSync(path, pdfBytes([line('The tenant pays the rent'), line('Rent is due in May')], outline))
  program = await start()
})

afterAll(() => program?.stop())

async function opened(): Promise<Frame> {
  const page = await program.open(path)
  // The picture of a page and its text are waited for separately. A double click that comes before
  // the text could find no word to select.
  await page.locator('.pdf-sheet canvas[data-drawn]').first().waitFor()
  await page.locator('.pdf-sheet-text').first().waitFor({ state: 'attached' })
  return page
}
/** The kinds of the annotations on each page of the file. */
async function annotations(): Promise<string[][]> {
  const doc = await PDFDocument.load(readFileSync(path))
  return doc.getPages().map(({ node }) => {
    // A page without annotations may have no list at all. It still gives an empty array, so that
    // the place in the result stays the number of the page. The kinds keep the slash of a PDF
    // name, as in '/Highlight'.
    const list = node.Annots()
    return Array.from({ length: list?.size() ?? 0 }, (_, at) => String((list!.lookup(at) as typeof node).get(PDFName.of('Subtype'))))
  })
}
/** The user looks something up in another tab, and comes back to go on. */
async function lookElsewhere(page: Frame): Promise<void> {
  await program.press('Control+Shift+Tab')
  // The way back is pressed only after the focus has left, or the two presses could overtake each
  // other. Those who call this type on without a click, so the focus has to come back to the field
  // by itself.
  await expect.poll(() => page.evaluate(() => document.hasFocus())).toBe(false)
  await new Promise(resolve => setTimeout(resolve, 300))
  await program.press('Control+Tab')
}
/** Two clicks on a word of the first line take the word. */
async function selectWord(page: Frame): Promise<void> {
  const { x, y, width } = await boxOf(page.locator('.pdf-sheet').first())
  // The test pages are 600 points wide, so this is the number of pixels to a point at the present
  // zoom. On a sheet 900 pixels wide it is 1.5, and the click lands 165 pixels to the right of its
  // corner and 142.5 below it, in the word "tenant".
  const scale = width / 600
  await program.window.mouse.dblclick(x + 110 * scale, y + 95 * scale)
  await page.locator('.pdf-selected').first().waitFor()
}

test('words are found on all pages, and what is selected is copied', async () => {
  const page = await opened()
  await program.press('Control+f')
  await program.type('RENT')
  // The capitals make no difference: "rent" on the first page and "Rent" on the second are the two
  // places.
  await page.getByText('1 of 2', { exact: true }).waitFor()
  await program.press('Escape')
  await selectWord(page)
  // The text is fetched for the clipboard as soon as it is selected, which takes a moment.
  const copied = async (): Promise<string> => {
    // The find field shows what the clipboard holds: copy, open the field, paste, read it, and
    // close it again. Each try goes the whole round, because a copy that was made too early has to
    // be made once more.
    await program.press('Control+c', 'Control+f', 'Control+v')
    const text = await page.getByPlaceholder('Find').inputValue()
    await program.press('Escape')
    return text
  }
  await expect.poll(copied).toBe('tenant')
})

test('the open outline follows the reader, and stays', async () => {
  // This is the tab that the test before opened, still on its first page.
  const page = await program.page('pdf')
  await page.getByRole('button', { name: 'Outline', exact: true }).click()
  const current = page.locator('.pdf-outline [aria-current]')
  // Nothing in the outline has been clicked yet, so the entry has to be marked by the place of the
  // reader alone.
  await expect.poll(() => current.textContent()).toBe('Rent')
  await page.getByRole('button', { name: 'Due', exact: true }).click()
  await expect.poll(() => current.textContent()).toBe('Due')
  await page.getByRole('button', { name: 'Rent', exact: true }).click()
  await expect.poll(() => current.textContent()).toBe('Rent')
  await page.getByRole('button', { name: 'Outline', exact: true }).click()
})

test('whoever goes to a page is on it, also where more is seen of another, and so is whoever takes back what he did to it', async () => {
  const file = join(userData, 'three-pages.pdf')
  writeFileSync(file, pdfBytes([line('One'), line('Two'), line('Three')]))
  const page = await program.open(file)
  await page.getByText('Page 1 of 3').waitFor()
  // Three steps smaller bring more of the neighbouring pages into view, so that the page gone to
  // is not simply the one that fills the window. Control+g then takes the number.
  await program.press('Control+-', 'Control+-', 'Control+-', 'Control+g')
  await program.type('3')
  await program.press('Enter')
  await page.getByText('Page 3 of 3').waitFor()
  await page.getByRole('button', { name: 'Pages', exact: true }).click()
  await page.getByRole('option', { name: 'Page 3' }).click()
  await program.press('Delete')
  await page.getByRole('option', { name: 'Page 1' }).click()
  await page.getByText('Page 1 of 2').waitFor()
  // The reader is on page 1 by now. The step back has to restore the deleted page and also take
  // him to it.
  await program.press('Control+z')
  await page.getByText('Page 3 of 3').waitFor()
  // All pages are turned at once.
  await page.getByRole('option', { name: 'Page 1' }).click()
  // The click has put the focus into the panel, so Control+a takes the pages and not the words on
  // them. Each is then turned by a quarter.
  await program.press('Control+a', 'r')
  await expect.poll(() => page.locator('.pdf-sheet[data-turns="1"]').count()).toBe(3)
  await program.press('Control+z')
  await page.getByRole('button', { name: 'Pages', exact: true }).click()
  await program.closeTab()
})

test('a drag that rests at the edge of the window goes on to the next page', async () => {
  const page = await program.page('pdf')
  const { mouse } = program.window
  const { x, y, width, height } = await boxOf(page.locator('.pdf-column'))
  await mouse.move(x + width / 2, y + 200)
  await mouse.down()
  // The pointer stops 10 pixels above the lower edge with the button held, and no move follows.
  // The column has to scroll on by itself until the selection reaches the second page, which is
  // "1" because data-page counts from 0.
  await mouse.move(x + width / 2, y + height - 10, { steps: 3 })
  await page.locator('[data-page="1"] .pdf-selected').first().waitFor()
  await mouse.up()
  // The next tests click at places measured from the first sheet. Those clicks would miss if it
  // were still scrolled out of sight.
  await page.locator('.pdf-column').evaluate(column => column.scrollTo({ top: 0 }))
})

test('a highlight with a note is saved as others read it', async () => {
  const page = await program.page('pdf')
  await selectWord(page)
  await program.press('Shift+F2')
  await page.getByPlaceholder('Write a note').waitFor()
  await program.type('Which one?')
  // The panel goes with the field, and keeps the note.
  const panel = page.getByRole('button', { name: 'Comments', exact: true })
  await panel.click()
  await panel.click()
  await page.getByRole('button', { name: 'Reply' }).click()
  await program.type('The new one')
  // It is saved as it stands, while it is still being written.
  await program.save()
  // After program.save() the file is read at once, while a save by Control+s is polled for, since
  // the press alone does not wait for the file. The three annotations are the highlight, its note
  // and the reply.
  expect(await annotations()).toEqual([['/Highlight', '/Text', '/Text'], []])
  await page.getByRole('button', { name: 'Note: Which one?' }).waitFor()
  // This takes back the reply. The two steps in the first round of the loop take back the note and
  // the highlight, which leaves nothing, and the two in the second round bring these back without
  // the reply. Later tests need the highlight and its note in the file.
  await program.press('Control+z')
  // The history goes on past a save.
  for (const [keys, wanted] of [
    [['Control+z', 'Control+z'], []],
    [
      ['Control+y', 'Control+y'],
      ['/Highlight', '/Text'],
    ],
  ] as const) {
    await program.press(...keys, 'Control+s')
    await expect.poll(annotations).toEqual([wanted, []])
  }
})

test('whoever closes a saved document behind what he is writing is asked, and keeps it', async () => {
  const file = join(userData, 'answered.pdf')
  writeFileSync(file, pdfBytes([line('The tenant pays the rent')]))
  // The mode given to a new file is cut down by the umask of the process, so it is set outright
  // here.
  chmodSync(file, 0o666)
  const page = await program.open(file)
  await page.locator('.pdf-sheet-text').first().waitFor({ state: 'attached' })
  await selectWord(page)
  await program.press('Shift+F2')
  await page.getByPlaceholder('Write a note').waitFor()
  await program.type('Which one?')
  // This ends the note, and the save leaves nothing open. The reply typed next is then the one
  // thing that the closing tab can ask about.
  await program.press('Control+Enter')
  await program.save()
  await page.getByRole('button', { name: 'Reply' }).click()
  await program.type('The new one')
  await program.press('Control+w')
  await program.window.getByRole('button', { name: 'Save', exact: true }).click()
  // The file is read right after this, so the frame must not go before the save is through.
  await expect.poll(() => page.isDetached()).toBe(true)
  const [saved] = (await PDFDocument.load(readFileSync(file))).getPages()
  const marks = saved!.node.Annots()!
  // An annotation need not have any contents, hence the undefined below. The order of the
  // annotations does not matter here.
  const notes = Array.from({ length: marks.size() }, (_, at) => (marks.lookup(at) as PDFDict).get(PDFName.of('Contents')))
  expect(notes.map(note => (note as PDFHexString | undefined)?.decodeText())).toContain('The new one')

  const again = await program.open(file)
  await again.locator('.pdf-sheet-text').first().waitFor({ state: 'attached' })
  await program.press('F2')
  const { x, y, width } = await boxOf(again.locator('.pdf-sheet').first())
  // The same is asked of a text of the page: its field is still open, with the new words in it,
  // when the tab is closed.
  await program.window.mouse.click(x + (110 * width) / 600, y + (95 * width) / 600)
  await again.getByRole('textbox', { name: 'Text of the page' }).fill('The owner pays the rent')
  await program.press('Control+w')
  await program.window.getByRole('button', { name: 'Save', exact: true }).click()
  await expect.poll(() => again.isDetached()).toBe(true)
  // The lines are compared without spaces, which is how linesOfPdf gives them for these pages.
  expect(linesOfPdf(await testPdfium(), readFileSync(file))).toEqual(['Theownerpaystherent'])
})

/** Their first lines begin 95 and 295 points from the top of the page. */
async function editTwoTexts(name: string): Promise<{ file: string; page: Frame; x: number; y: number; scale: number }> {
  const file = join(userData, name)
  writeFileSync(file, pdfBytes([{ content: text(60, 700, 'The tenant pays', 20) + text(60, 500, 'The owner repairs', 20) }]))
  chmodSync(file, 0o666)
  const page = await program.open(file)
  await page.locator('.pdf-sheet-text').first().waitFor({ state: 'attached' })
  await program.press('F2')
  const { x, y, width } = await boxOf(page.locator('.pdf-sheet').first())
  const scale = width / 600
  // The place and the scale are measured once. They hold for the clicks of a test as long as it
  // neither scrolls nor zooms.
  return { file, page, x, y, scale }
}

test('what is typed right after a click into a text of the page gets into that text, and leaves the one before alone', async () => {
  const { file, page, x, y, scale } = await editTwoTexts('two-texts.pdf')
  const field = page.getByRole('textbox', { name: 'Text of the page' })
  for (const [top, words] of [
    [95, 'the tenant pays'],
    [295, 'the owner repairs'],
  ] as const) {
    // The texts begin 60 points from the left, so 62 is in the left part of the first letter, and
    // the caret goes before it. Delete takes the "T" and the typed "t" replaces it. In the second
    // round the field of the first text is still open when the click comes.
    await program.window.mouse.click(x + 62 * scale, y + top * scale)
    await program.press('Delete')
    await program.type('t')
    await expect.poll(() => field.inputValue()).toBe(words)
  }
  await program.save()
  // Both texts are checked in the file, as the field shows only the one that was clicked last.
  expect(linesOfPdf(await testPdfium(), readFileSync(file))).toEqual(['thetenantpays', 'theownerrepairs'])
  // A word that is selected before the page shows the change above it stays selected.
  await program.window.mouse.click(x + 62 * scale, y + 95 * scale)
  await program.type('Now ')
  // The editing of texts has to be left first. While it is on, a double click opens a field
  // instead of selecting a word of the page.
  await program.press('Escape', 'Escape', 'Escape')
  await program.window.mouse.dblclick(x + 110 * scale, y + 295 * scale)
  await page.locator('.pdf-sheet-text', { hasText: 'Now the tenant pays' }).waitFor({ state: 'attached' })
  // The underline is put on whatever is selected at this moment, so the words of the mark show
  // whether the selection outlived the new drawing of the page.
  await program.press('Control+u')
  await expect.poll(() => page.locator('mark').allTextContents()).toEqual(['owner'])
  // What is unsaved would come back in the next tests.
  await program.save()
})

test('whoever clicks into the next text before the first is open finds his letters in both', async () => {
  const { file, page, x, y, scale } = await editTwoTexts('slow-texts.pdf')
  // The session is for the frame of the editor and not for the window around it, so that the
  // editor itself is slowed down.
  const computer = await page.page().context().newCDPSession(page)
  await computer.send('Emulation.setCPUThrottlingRate', { rate: 20 })
  // Nothing is waited for between the clicks, so keys arrive while a field is still being opened.
  // Each text is visited twice and gets "Now " at its start each time, which makes "Now Now The
  // owner repairs" of the second. A letter that went to the wrong text would show in one of the
  // two.
  for (const top of [95, 295, 95, 295]) {
    await program.window.mouse.click(x + 62 * scale, y + top * scale)
    await program.press('Home')
    await program.type('Now ')
  }
  // A rate of 1 is full speed. The slowing has to end here, as the same program goes on to the
  // next test.
  await computer.send('Emulation.setCPUThrottlingRate', { rate: 1 })
  await expect.poll(() => page.getByRole('textbox', { name: 'Text of the page' }).inputValue()).toBe('Now Now The owner repairs')
  await program.save()
  expect(linesOfPdf(await testPdfium(), readFileSync(file))).toEqual(['NowNowThetenantpays', 'NowNowTheownerrepairs'])
})

test('a click right behind F2 takes its text, however long the page takes to be read', async () => {
  const file = join(userData, 'long-page.pdf')
  // The 400 small lines make the page long to read. They go down from 680 in steps of 1.5 points,
  // so the last is at 81.5 and still on the page, and the first is below the text that is clicked.
  const many = Array.from({ length: 400 }, (_, at) => text(60, 680 - at * 1.5, 'The owner repairs the roof and the walls of it', 4)).join(
    '',
  )
  writeFileSync(file, pdfBytes([{ content: text(60, 700, 'The tenant pays', 20) + many }]))
  chmodSync(file, 0o666)
  const page = await program.open(file)
  // Only the picture is waited for here, and not the text, because the click has to come before
  // the text has been read.
  await page.locator('.pdf-sheet canvas[data-drawn]').first().waitFor()
  const { x, y, width } = await boxOf(page.locator('.pdf-sheet').first())
  const scale = width / 600
  await program.press('F2')
  await program.window.mouse.click(x + 62 * scale, y + 95 * scale)
  await program.type('Now t')
  // The caret is behind "Now t" and before the old "T". Taking that letter away leaves "Now the
  // tenant pays", which comes out only if the click and all keys were kept in their order.
  await program.press('Delete')
  await expect.poll(() => page.getByRole('textbox', { name: 'Text of the page' }).inputValue()).toBe('Now the tenant pays')
  await program.save()
})

test('a click takes hold of a saved mark: it is painted, answered and deleted', async () => {
  // A new program has no history of the mark and knows it from the file alone.
  await program.stop()
  program = await start()
  const page = await opened()
  const bar = page.getByRole('toolbar', { name: 'Mark' })
  const colour = async (): Promise<unknown> => {
    const [first] = (await PDFDocument.load(readFileSync(path))).getPages()
    const mark = first!.node.Annots()!.lookup(0) as PDFDict
    // The parts of the colour are rounded to one digit, so that small differences in how they are
    // written do not count.
    return (mark.get(PDFName.of('C')) as PDFArray).asArray().map(part => (part as PDFNumber).asNumber().toFixed(1))
  }
  const clickMark = async (): Promise<void> => {
    const { x, y, width } = await boxOf(page.locator('.pdf-sheet').first())
    // This is the word that selectWord takes, so the click meets the highlight that was saved on
    // it.
    await program.window.mouse.click(x + (110 * width) / 600, y + (95 * width) / 600)
  }
  await clickMark()
  await bar.getByRole('button', { name: 'Green' }).click()
  // The mark has a note already, so the button opens a field for a reply. The reply is not ended
  // before the save, which has to take it along as it stands.
  await bar.getByRole('button', { name: 'Note' }).click()
  await page.getByPlaceholder('Write a reply').waitFor()
  await program.type('That one')
  await program.save()
  expect([await annotations(), await colour()]).toEqual([
    [['/Highlight', '/Text', '/Text'], []],
    ['0.7', '0.9', '0.7'],
  ])
  await clickMark()
  // The note and the reply belong to the mark and go with it, which leaves the page without
  // annotations.
  await program.press('Delete', 'Control+s')
  await expect.poll(annotations).toEqual([[], []])
  // The steps go back over the deletion, the reply and the colour, in this order. The highlight is
  // left with its first note, as the test after the next two expects it.
  await program.press('Control+z', 'Control+z', 'Control+z', 'Control+s')
  await expect.poll(annotations).toEqual([['/Highlight', '/Text'], []])
})

test('a click and one with Shift select all between them', async () => {
  const page = await program.page('pdf')
  const { x, y, width } = await boxOf(page.locator('.pdf-sheet').first())
  const clickAt = (across: number): Promise<void> => program.window.mouse.click(x + (across * width) / 600, y + (95 * width) / 600)
  // What is still selected from before is let go, so that the first click sets a new beginning.
  await program.press('Escape')
  await clickAt(61)
  await program.window.keyboard.down('Shift')
  // The line begins at 60 points and ends well before 400. The first click is at its start and
  // this one in the empty space behind it, which has to count as its end.
  await clickAt(400)
  await program.window.keyboard.up('Shift')
  await program.press('Control+u')
  await expect.poll(() => page.locator('mark').allTextContents()).toEqual(['The tenant pays the rent'])
  // The underline was there to show what had been selected. It is taken back so that the next
  // tests do not find it.
  await program.press('Control+z')
})

test('found words stay selected, more of them are taken by keys, and marked', async () => {
  const page = await program.page('pdf')
  await program.press('Control+f')
  await program.type('pays')
  await page.getByText('1 of 1', { exact: true }).waitFor()
  // Escape closes the search and leaves "pays" selected. Each of the two presses adds a word,
  // first "the" and then "rent".
  await program.press('Escape', 'Control+Shift+ArrowRight', 'Control+Shift+ArrowRight', 'Control+u')
  await expect.poll(() => page.locator('mark').allTextContents()).toEqual(['pays the rent'])
  await program.press('Control+z')
})

test('a program that ends without a word leaves the file whole, and the marks are there again', async () => {
  const before = readFileSync(path)
  await selectWord(await program.page('pdf'))
  await program.press('Control+u')
  const kept = (): string[] => program.keptFiles('pdf-autosave').filter(name => name.endsWith('.json'))
  // The program may be killed only after the underline has been written to the kept file. Before
  // that there would be nothing to restore.
  await expect.poll(() => kept().map(file => readFileSync(file, 'utf8'))).toEqual([expect.stringContaining('underline')])
  // SIGKILL cannot be caught, so the program has no chance to save or to tidy up.
  process.kill(program.pid, 'SIGKILL')
  await program.stop()
  // The kept marks are held apart from the document, which has to be the same to the last byte
  // until the user saves.
  expect(readFileSync(path).equals(before)).toBe(true)

  program = await start()
  // This is awaited only after Restore has been clicked, since the pages may not be there before
  // the question is answered.
  const opening = opened()
  await program.window.getByRole('button', { name: 'Restore' }).click()
  const page = await opening
  await page.locator('.pdf-mark[data-kind="underline"]').waitFor({ state: 'attached' })
  await program.save()
  expect(await annotations()).toEqual([['/Highlight', '/Text', '/Underline'], []])
})

test('a text of the page is written anew where it stands, and saved', async () => {
  const page = await program.page('pdf')
  await program.press('F2')
  const { x, y, width } = await boxOf(page.locator('.pdf-sheet').first())
  await program.window.mouse.dblclick(x + (110 * width) / 600, y + (95 * width) / 600)
  const field = page.getByRole('textbox', { name: 'Text of the page' })
  // Two clicks select a word, although the field comes only after them.
  const selected = () => field.evaluate((area: HTMLTextAreaElement) => area.value.slice(area.selectionStart, area.selectionEnd))
  // Whole letters and no space: the two clicks have taken exactly one word in the field.
  await expect.poll(selected).toMatch(/^\w+$/)
  // A step back leaves what was written before it, and the field open.
  await program.press('Control+End')
  await program.type(' soon')
  // The keys select "soon" and delete it, and the step back has to return that word alone. If it
  // took back the typing as well, the value would no longer end in " soon".
  await program.press('Control+Shift+ArrowLeft', 'Delete', 'Control+z')
  await expect.poll(() => field.inputValue()).toMatch(/\S soon$/)
  await field.fill('The owner pays the rent')
  // The tools take what is written, and not what was there.
  const italic = page.getByRole('button', { name: 'Italic', exact: true })
  // The click closes the field, and the italic letters are put on the text just written. The
  // second click takes them off again, so the saved words are the only change.
  await italic.click()
  await field.waitFor({ state: 'detached' })
  await italic.click()
  // So does a save, after which one goes on, and whoever takes another tool.
  await program.press('Enter')
  // Enter has opened the field again on the same text, without a click on the page.
  await field.fill('The owner pays the whole rent')
  await program.save()
  const saved = async (): Promise<string[]> => linesOfPdf(await testPdfium(), readFileSync(path))
  expect(await saved()).toEqual(['Theownerpaysthewholerent', 'RentisdueinMay'])
  // The field is still open after the save. What is written now is not in the file yet, and is
  // taken over when the tool is put away.
  await field.fill('The owner pays the rent')
  await page.getByRole('button', { name: 'Edit page', exact: true }).click()
  // The page is drawn again with the change.
  await page.locator('.pdf-sheet canvas[data-drawn] + canvas[data-drawn]').waitFor()
  await program.press('Escape', 'Escape')
  await program.save()
  expect(await saved()).toEqual(['Theownerpaystherent', 'RentisdueinMay'])
})

test('a text that grows moves the one below down, which can be taken back by itself', async () => {
  const file = join(userData, 'growing.pdf')
  // The second text stands 24 points below the first, which is too near for another line between
  // them.
  writeFileSync(file, pdfBytes([{ content: text(60, 700, 'The tenant pays the rent') + text(60, 676, 'Rent is due in May') }]))
  chmodSync(file, 0o666)
  const page = await program.open(file)
  await page.locator('.pdf-sheet-text').first().waitFor({ state: 'attached' })
  await program.press('F2')
  const { x, y, width } = await boxOf(page.locator('.pdf-sheet').first())
  await program.window.mouse.click(x + (90 * width) / 600, y + (97 * width) / 600)
  const field = page.getByRole('textbox', { name: 'Text of the page' })
  const words = 'The tenant pays the whole rent of this year in advance and owes nothing until the end of'
  await field.fill(`${words} December, ${words} January.`)
  await program.save()
  const saved = async (): Promise<string[]> => linesOfPdf(await testPdfium(), readFileSync(file))
  const lines = await saved()
  // The long text takes two lines and the moved one is the third. It is still the last, so it was
  // neither written over nor left behind among the new lines.
  expect([lines.length, lines.at(-1)]).toEqual([3, 'RentisdueinMay'])
  const moved = readFileSync(file)
  // The first step takes back the move alone. The words of the file may stay the same, so it is
  // the bytes that show that this save has been written.
  await program.press('Control+z', 'Control+s')
  await expect.poll(() => readFileSync(file).equals(moved)).toBe(false)
  // With the lower text back in its old place, the two may run into each other. The lines are
  // therefore joined, and only the end of the long text is looked for.
  expect((await saved()).join('')).toContain('January.')
  await program.press('Control+z', 'Control+s')
  await expect.poll(saved).toEqual(['Thetenantpaystherent', 'RentisdueinMay'])
  // The tests below go on with lease.pdf, so this tab must not stay in front of it.
  await program.closeTab()
})

test('what has no place in the toolbar is done from its panel', async () => {
  const page = await program.page('pdf')
  // The narrower the row, the fewer words stand in it; the panel has room for its own.
  const size = await program.window.evaluate(() => ({ width: innerWidth, height: innerHeight }))
  // At this width Properties no longer has a place of its own in the toolbar and has to be reached
  // through More.
  await program.window.setViewportSize({ ...size, width: 800 })
  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByText('Properties', { exact: true }).click()
  await page.getByRole('dialog', { name: 'Properties' }).waitFor()
  await program.press('Escape')
  // The old size is put back, as the tests below measure and click in the wide window.
  await program.window.setViewportSize(size)
})

test('pages are moved and turned in their panel, taken back, and saved', async () => {
  const page = await program.page('pdf')
  await page.getByRole('button', { name: 'Pages', exact: true }).click()
  await page.getByRole('option', { name: 'Page 2' }).click()
  await program.press('r', 'Alt+ArrowUp')
  // A sheet keeps the number of its page in the file, counted from 0. The second page has the
  // number 1 and now stands first.
  await expect.poll(() => page.locator('.pdf-sheet').first().getAttribute('data-page')).toBe('1')
  // The move is taken back and done again, so the save writes what the history has restored.
  await program.press('Control+z', 'Control+y')
  await program.save()
  const pages = (await PDFDocument.load(readFileSync(path))).getPages()
  // The page that was moved up is the turned one, and the annotations below have gone along with
  // the other page to second place. The tests from here on find the turned page first.
  expect(pages.map(found => found.getRotation().angle)).toEqual([90, 0])
  expect(await annotations()).toEqual([[], ['/Highlight', '/Text', '/Underline']])
  await expect.poll(() => page.locator('.pdf-sheet').count()).toBe(2)
})

test('pictures for pages and signatures are asked for where all other files are', async () => {
  const page = await program.page('pdf')
  const canvas = createCanvas(40, 20)
  canvas.getContext('2d').fillRect(10, 5, 20, 10)
  const picture = join(userData, 'seal.png')
  writeFileSync(picture, canvas.toBuffer('image/png'))
  await page.getByRole('button', { name: 'Insert', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Picture…' }).click()
  await program.enterPath(picture)
  // The picture is in hand and waits for a click on the page. Escape puts it away, so the document
  // stays without it.
  await page.locator('.pdf-ground[data-tool="place"]').first().waitFor()
  await program.press('Escape')
  await page.getByRole('button', { name: 'Sign', exact: true }).click()
  await page.getByRole('tab', { name: 'Picture' }).click()
  await page.getByRole('button', { name: 'Choose file…' }).click()
  await program.enterPath(picture)
  await page.locator('.pdf-pad img').waitFor()
  await program.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
})

test('a page is written on, drawn on and signed, and inserted pages can be taken out again', async () => {
  const page = await program.page('pdf')
  const { mouse, keyboard } = program.window
  const { x, y, width } = await boxOf(page.locator('.pdf-sheet').first())
  // Both numbers are parts of the width, the one downwards too. The first sheet is a turned page
  // and less high than wide, so a value for down must stay well below 1 to be on it.
  const at = (across: number, down: number): [number, number] => [x + across * width, y + down * width]
  await page.getByRole('button', { name: 'Add text', exact: true }).click()
  await mouse.click(...at(0.3, 0.4))
  await page.getByRole('textbox', { name: 'Text', exact: true }).waitFor()
  await keyboard.type('Paid in full')
  await program.press('Escape')
  await page.getByRole('button', { name: 'Pen', exact: true }).click()
  await mouse.move(...at(0.3, 0.6))
  await mouse.down()
  await mouse.move(...at(0.5, 0.7), { steps: 5 })
  await mouse.up()
  await page.getByRole('button', { name: 'Sign', exact: true }).click()
  await page.getByRole('tab', { name: 'Type' }).click()
  await page.getByRole('textbox', { name: 'Your name' }).fill('Ana')
  await program.press('Enter')
  await page.locator('.pdf-ground[data-tool="place"]').first().waitFor()
  await mouse.click(...at(0.5, 0.5))
  await page.locator('.pdf-drawing[data-kind="signature"]').waitFor()
  await program.press('Control+s')
  // The stroke of the pen is the Ink and the signature the Stamp. The text is not among the
  // annotations, because it is written into the page itself, where the next check finds it.
  await expect.poll(async () => (await annotations())[0]).toEqual(['/Ink', '/Stamp'])
  // Upright on the turned page, so each letter has a line of the file's own.
  expect(linesOfPdf(await testPdfium(), readFileSync(path)).join('')).toContain('Paidinfull')

  await page.getByRole('button', { name: 'Insert', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Insert blank page after' }).click()
  await page.getByText('Page 2 of 3').waitFor()
  const signature = page.locator('.pdf-drawing[data-kind="signature"]')
  // The insertion is in the program and not yet in the file: the signature is still drawn, and the
  // file has its two pages.
  expect([await signature.count(), (await PDFDocument.load(readFileSync(path))).getPageCount()]).toEqual([1, 2])
  // This takes out the blank page. The next step back reaches the signature, which had been saved
  // before the page came, and the two steps forward bring back first the signature and then the
  // page.
  await program.press('Control+z')
  await page.getByText('of 2').waitFor()
  // What was done before can still be undone.
  await program.press('Control+z')
  await signature.waitFor({ state: 'detached' })
  await program.press('Control+y')
  await signature.waitFor()
  await program.press('Control+y')
  await page.getByText('of 3').waitFor()
  await program.press('Control+s')
  await expect.poll(async () => (await PDFDocument.load(readFileSync(path))).getPageCount()).toBe(3)
  // The file has three pages by now, so this step goes back past a save, and the next save has to
  // write two again.
  await program.press('Control+z')
  await page.getByText('of 2').waitFor()
  await program.press('Control+s')
  await expect.poll(async () => (await PDFDocument.load(readFileSync(path))).getPageCount()).toBe(2)

  // What stands in the document by now is written on with the tool that wrote it.
  await page.getByRole('button', { name: 'Add text', exact: true }).click()
  const sheet = page.locator('.pdf-sheet').first()
  await sheet.scrollIntoViewIfNeeded()
  // The place is counted from the corner of the sheet, so it holds after scrolling. It is 3 pixels
  // inside the corner at which the text was begun, and opens that text instead of starting
  // another.
  await sheet.click({ position: { x: 0.3 * width + 3, y: 0.4 * width + 3 } })
  await expect.poll(() => page.getByRole('textbox', { name: 'Text', exact: true }).inputValue()).toBe('Paid in full')
})

test('a text is placed from the keyboard, in the middle of what is seen, and Ctrl+A selects that text alone', async () => {
  const page = await program.page('pdf')
  await page.getByRole('button', { name: 'Add text', exact: true }).click()
  // Enter puts the text down without the mouse, and its field is open for typing at once.
  await program.press('Enter')
  await page.getByRole('textbox', { name: 'Text', exact: true }).waitFor()
  await program.type('Draft')
  await program.press('Control+a')
  // The new word has to replace "Draft" and nothing else. If the earlier word were still there,
  // the exact name looked for below would not be found.
  await program.type('Received')
  await program.press('Escape', 'ArrowDown')
  const text = page.getByRole('img', { name: 'Received', exact: true })
  await text.waitFor()
  await program.press('Escape')
  // The click takes hold of the text as a whole and not of its letters, so it is cut and pasted as
  // one thing.
  await text.click()
  await program.press('Control+x')
  await text.waitFor({ state: 'detached' })
  await program.press('Control+v')
  await text.waitFor()
})

test('a text that no save could write says so at once', async () => {
  const page = await program.page('pdf')
  await program.press('Escape')
  await page.getByRole('button', { name: 'Add text', exact: true }).click()
  await program.press('Enter')
  await page.getByRole('textbox', { name: 'Text', exact: true }).waitFor()
  await program.type('שלום')
  await program.press('Escape')
  await page.getByRole('alert').getByText('Text in this script cannot be written into pages.').waitFor()
  // Escape has ended the writing but left the text selected, so Delete takes all of it. The
  // warning has to go with the text it is about.
  await program.press('Delete')
  await page.getByRole('alert').waitFor({ state: 'detached' })
})

test('a long text stays on the page, and is made narrower by its handle', async () => {
  const page = await program.page('pdf')
  const { mouse } = program.window
  await program.press('Escape', 'Escape')
  await page.getByRole('button', { name: 'Add text', exact: true }).click()
  const first = page.locator('.pdf-sheet').first()
  const { width, height } = await boxOf(first)
  // The text begins at six tenths of the width. The words are far too long for the space to the
  // right of it, so they have to be broken into lines.
  await first.click({ position: { x: width * 0.6, y: height * 0.7 } })
  const words = 'The tenant has paid the whole rent of this year in advance and owes nothing until the end of December'
  await page.getByRole('textbox', { name: 'Text', exact: true }).waitFor()
  await program.type(words)
  await program.press('Escape')
  const drawn = page.getByRole('img', { name: words })
  const lines = drawn.locator('tspan')
  await expect.poll(() => lines.count()).toBeGreaterThan(1)
  // This is the number of lines at the first width, with which the narrower text is compared.
  const count = await lines.count()
  // The sheet is measured again, since the view may have moved while the text was being written.
  const sheet = await boxOf(first)
  const box = await boxOf(drawn)
  expect(box.x + box.width).toBeLessThan(sheet.x + sheet.width)

  const handle = await boxOf(page.locator('.pdf-handle'))
  const [x, y] = [handle.x + handle.width / 2, handle.y + handle.height / 2]
  await mouse.move(x, y)
  await mouse.down()
  // The handle goes left by half the width of the text. The same words then need more lines.
  await mouse.move(x - box.width / 2, y, { steps: 5 })
  await mouse.up()
  await expect.poll(() => lines.count()).toBeGreaterThan(count)
})

test('the usual key makes a new document, in which one writes at once', async () => {
  await program.press('Control+n')
  // No page is waited for before typing. The field has to hold the sentence from its first letter,
  // although the new document is still being opened.
  await program.type('Received on Monday.')
  const page = await program.page('pdf', 2)
  const field = page.getByRole('textbox', { name: 'Text', exact: true })
  await expect.poll(() => field.inputValue()).toBe('Received on Monday.')
  await lookElsewhere(page)
  // Nothing has been clicked since the return, so these words show that the caret is back at the
  // end of the field.
  await program.type(' By post.')
  await expect.poll(() => field.inputValue()).toBe('Received on Monday. By post.')
  await program.press('Escape')
  await page.getByRole('img', { name: 'Received on Monday. By post.' }).waitFor()
})

test('whoever looks something up in another tab goes on with his note, and with his answer', async () => {
  const page = await program.page('pdf', 2)
  await program.press('Shift+F2')
  // No words are selected in the new document, so the note is put down by a click on the page.
  await page.locator('.pdf-sheet').first().click()
  await page.getByPlaceholder('Write a note').waitFor()
  await program.type('Which')
  await lookElsewhere(page)
  // The space at the beginning shows that the typing goes on right behind "Which" and neither
  // replaces it nor starts before it.
  await program.type(' post?')
  await program.press('Control+Enter')
  await page.getByRole('button', { name: 'Reply' }).click()
  await program.type('The')
  await lookElsewhere(page)
  await program.type(' second')
  // As on macOS.
  await program.press('Meta+Enter')
  await expect.poll(() => page.locator('.pdf-note, .pdf-reply p').allTextContents()).toEqual(['Which post?', 'The second'])
})

test('who takes the tool with which a new document begins has it in hand, and puts it away with the next press', async () => {
  await program.press('Control+n')
  const page = await program.page('pdf', 3)
  const tool = page.getByRole('button', { name: 'Add text', exact: true })
  // The tool is in hand when the document opens. The first click finds it taken and leaves it so,
  // and the second puts it away: true, true, false. A plain switch would give false in the second
  // round.
  for (const isTaken of [true, true, false]) {
    await expect.poll(() => tool.getAttribute('aria-pressed')).toBe(String(isTaken))
    await tool.click()
  }
})

test('whoever opens a form fills it in at once, from its first field on', async () => {
  const doc = await PDFDocument.create()
  const sheet = doc.addPage()
  // Takes long to draw.
  sheet.node.addContentStream(doc.context.register(doc.context.flateStream('0 0 m 500 800 l S '.repeat(15_000))))
  // Name is at a height of 700 points and City at 650, so the order from top to bottom is also the
  // order in which they were made.
  for (const [at, name] of ['Name', 'City'].entries()) {
    doc
      .getForm()
      .createTextField(name)
      .addToPage(sheet, { x: 50, y: 700 - 50 * at, width: 300, height: 20 })
  }
  const form = join(userData, 'form.pdf')
  writeFileSync(form, await doc.save())
  const page = await program.open(form)
  // The drawing is not waited for. Tab has to reach the first field even while the page is still
  // being drawn, and the second Tab the next one.
  await program.press('Tab')
  await program.type('Ana')
  await program.press('Tab')
  await program.type('Porto')
  // The values are read from all fields in their order, so a name that went into the wrong one, or
  // was cut short, would show.
  await expect
    .poll(() => page.locator('.pdf-field').evaluateAll(fields => fields.map(field => (field as HTMLInputElement).value)))
    .toEqual(['Ana', 'Porto'])
})
