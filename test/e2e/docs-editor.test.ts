// The docs editor in the real program: open, type, save; type on, lose the program, and find the work again.

import { chmodSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { parseFileToText } from '../../main/ai/attachments'
import { docxToText } from '../../main/docx'
import { loadDocxZip } from '../../main/docx/package'
import { boxOf } from '../fakes/box-of'
import { inText } from '../fakes/document-text'
import { docxBytes } from '../fakes/docx'
import { pageSeconds } from '../fakes/processor-time'
import { startProgram, type StartedProgram } from '../fakes/program'
import { pageInSight, untilThere } from '../fakes/steered-browser'
import { testFolder } from '../fakes/test-folder'

const userData = testFolder()
const path = join(userData, 'lease.docx')
const start = () => startProgram({ userData })
const TABBED = '<w:p><w:r><w:t>Rent</w:t><w:tab/><w:t>900</w:t></w:r></w:p>'
const p = (text: string): string => `<w:p><w:pPr><w:keepNext/></w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`
let program: StartedProgram

beforeAll(async () => {
  writeFileSync(path, await docxBytes(p('The lessor') + p('The lessee') + TABBED + '<w:sectPr/>', { 'word/other.xml': '<kept/>' }))
  program = await start()
})

afterAll(() => program?.stop())

/** The texts of the copies that a crash would leave. */
const keptTexts = (): Promise<string[]> =>
  Promise.all(program.keptFiles('docs-autosave').map(file => docxToText(new Uint8Array(readFileSync(file)))))
const savedText = async (): Promise<string> => docxToText(new Uint8Array(readFileSync(path)))

test('tabs reach to their stops as soon as a document is shown', async () => {
  const tab = (await program.open(path)).locator('.text .tab')
  const end = (element: Element): number => element.getBoundingClientRect().right - element.closest('p')!.getBoundingClientRect().left
  expect(await tab.evaluate(end)).toBeCloseTo(48, 0)
})

test('a line of tabs alone, as for signatures, is as high as one with text', async () => {
  const page = await program.page('docs')
  const rent = page.locator('.text p', { hasText: 'Rent' })
  await rent.click()
  await program.press('End', 'Enter', 'Tab', 'Tab')
  const line = page.locator('.text p').last()
  await expect.poll(() => line.locator('.tab').count()).toBe(2)
  const [text, tabs] = await Promise.all([boxOf(rent), boxOf(line)])
  await program.press('Backspace', 'Backspace', 'Backspace')
  expect(tabs.height).toBeCloseTo(text.height, 0)
})

test('what is typed is saved in its place, and what was not saved is there after a crash', async () => {
  let page = await program.open(path)
  await inText(page, 'The lessee').click()
  await program.press('End')
  await program.type(' pays')
  await program.press('Control+s')
  await expect.poll(savedText).toContain('The lessee pays')
  await page.getByRole('status').getByText('Saved', { exact: true }).waitFor()
  const zip = await loadDocxZip(new Uint8Array(readFileSync(path)))
  expect(await zip.text('word/document.xml')).toContain(`${p('The lessor')}<w:p><w:pPr><w:keepNext/></w:pPr>`)
  expect(await zip.text('word/other.xml')).toBe('<kept/>')

  await program.type(' the rent')
  await page.getByRole('status').getByText('Unsaved changes').waitFor()
  // On a busy machine an earlier copy was made while the keys still came.
  await expect.poll(keptTexts).toEqual([expect.stringContaining('the rent')])
  await program.stop()

  program = await start()
  page = await program.open(path)
  await program.window.getByRole('button', { name: 'Restore' }).click()
  await inText(page, 'The lessee pays the rent').waitFor()
  await page.getByRole('status').getByText('Unsaved changes', { exact: true }).waitFor()
  expect(await savedText()).not.toContain('the rent')
})

test('a press beside or below the text puts the cursor into the nearest line', async () => {
  const page = await program.page('docs')
  const [lessor, rent] = await Promise.all(['The lessor', 'Rent'].map(text => boxOf(inText(page, text).first())))
  const { mouse } = program.window
  await mouse.click(lessor!.x - 40, lessor!.y + 5)
  await program.type('1 ')
  await mouse.click(rent!.x + 300, rent!.y + 200)
  await program.type(' due')
  await inText(page, '1 The lessor').waitFor()
  await inText(page, '900 due').waitFor()
})

test('Home goes to the start of the first line also when the text has just been pressed', async () => {
  const page = await program.page('docs')
  await page.getByRole('combobox').first().focus()
  await inText(page, 'The lessor').click()
  await program.press('End', 'Home')
  await program.type('No. ')
  await inText(page, 'No. 1 The lessor').waitFor()
})

test('a right click puts the cursor where its menu is to work', async () => {
  const page = await program.page('docs')
  await inText(page, 'The lessor').click()
  await inText(page, 'The lessee').click({ button: 'right' })
  await page.getByRole('menu').waitFor()
  await program.press('Escape')
  await program.type('*')
  await expect.poll(() => page.locator('.text p', { hasText: '*' }).textContent()).toContain('lessee')
  await program.press('Control+z')
})

test('a command is undone alone, however fast somebody writes before and after it', async () => {
  const page = await program.page('docs')
  const line = page.locator('.text p', { hasText: 'The lessee' })
  await line.click()
  await program.press('End', 'Enter')
  await program.insert('Paid')
  await program.press('Control+e')
  await program.insert(' monthly')
  const written = page.locator('.text p', { hasText: 'Paid' })
  const seen = (): Promise<string> => written.evaluate(element => `${element.textContent} ${getComputedStyle(element).textAlign}`)
  await expect.poll(seen).toBe('Paid monthly center')
  const undone: string[] = []
  for (let steps = 0; steps < 2; steps++) {
    await program.press('Control+z')
    undone.push(await seen())
  }
  expect(undone).toEqual(['Paid center', 'Paid start'])
  await program.press('Control+z')
  await expect.poll(() => written.count()).toBe(0)
})

test('who writes without a rest takes back a paragraph at a time', async () => {
  const page = await program.page('docs')
  await page.locator('.text p', { hasText: 'The lessee' }).click()
  await program.press('End', 'Enter')
  await program.insert('Interest')
  await program.press('Enter')
  await program.insert('Costs')
  await program.press('Control+z')
  await inText(page, 'Costs').waitFor({ state: 'detached' })
  expect(await inText(page, 'Interest').count()).toBe(1)
  const afterUndo = async (): Promise<number> => {
    await program.press('Control+z')
    return inText(page, 'Interest').count()
  }
  await expect.poll(afterUndo).toBe(0)
})

test('a narrow window cuts the edges of the paper, and no lines; of longer ones it shows the end with the cursor', async () => {
  const page = await program.page('docs')
  const { window } = program
  const size = window.viewportSize() ?? (await window.evaluate(() => ({ width: innerWidth, height: innerHeight })))
  const seen = (selector: string): Promise<number[]> =>
    page.evaluate(name => {
      const canvas = document.querySelector('.docs-canvas')!.getBoundingClientRect()
      const { left, right } = document.querySelector(name)!.getBoundingClientRect()
      return [left - canvas.left, canvas.right - right]
    }, selector)
  await window.setViewportSize({ ...size, width: 680 })
  await expect.poll(async () => Math.min(...(await seen('.text')))).toBeGreaterThan(0)
  await program.press('Control+=', 'Control+=', 'Control+=', 'Control+=', 'Control+End')
  await program.press('Control+f')
  await program.insert('900')
  await expect.poll(async () => Math.min(...(await seen('.found')))).toBeGreaterThan(0)
  await program.press('Escape', 'Control+0')
  await window.setViewportSize(size)
})

test('Control and the wheel change the zoom of the document, and not that of the window', async () => {
  const page = await program.page('docs')
  const { keyboard, mouse } = program.window
  await inText(page, 'The lessor').hover()
  await keyboard.down('Control')
  await mouse.wheel(0, -100)
  await keyboard.up('Control')
  await page.getByText('122%').waitFor()
  await program.press('Control+0')
})

test('letters that are composed, as with an accent, take the place of selected words while changes are tracked', async () => {
  const page = await program.page('docs')
  const browser = await program.window.context().newCDPSession(page)
  await page.locator('.text p', { hasText: 'The lessee' }).click()
  await program.press('Control+Shift+e', 'Home', 'Control+Shift+ArrowRight')
  // The browser tells of a selection a moment later.
  await page.evaluate(() => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve))))
  for (const text of ['´', '´´']) await browser.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 })
  await browser.send('Input.insertText', { text: 'É' })
  await program.insert(' o')
  await expect.poll(() => page.locator('.text .inserted').allTextContents()).toEqual(['É o'])
  expect(await page.locator('.text .deleted').allTextContents()).toEqual([expect.stringMatching(/^The ?$/)])
  // The slower the machine, the more steps they were.
  const afterUndo = async (): Promise<number> => {
    await program.press('Control+z')
    return page.locator('.text :is(.inserted, .deleted)').count()
  }
  await expect.poll(afterUndo).toBe(0)
  await program.press('Control+Shift+e')
})

test('one step takes back a letter with its accent, and none leaves the accent alone', async () => {
  const page = await program.page('docs')
  const browser = await program.window.context().newCDPSession(page)
  const paragraph = page.locator('.text p', { hasText: 'The lessee' })
  const before = await paragraph.textContent()
  await paragraph.click()
  await program.press('End')
  for (const text of ['´', 'é']) {
    await browser.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Process', windowsVirtualKeyCode: 229 })
    await browser.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 })
  }
  await browser.send('Input.insertText', { text: 'é' })
  await expect.poll(() => paragraph.textContent()).toBe(`${before}é`)
  await program.press('Control+z')
  await expect.poll(() => paragraph.textContent()).toBe(before)
})

test('the view follows the cursor onto the next page', async () => {
  const page = await program.page('docs')
  await program.press('Control+End')
  for (let line = 0; line < 60; line++) await program.press('Enter')
  await program.type('Signed')
  await page.getByText(/^Page \d of 2$/).waitFor()
  const canvas = await boxOf(page.locator('.docs-canvas'))
  const isSeen = async (): Promise<boolean> => (await boxOf(inText(page, 'Signed'))).y < canvas.y + canvas.height
  await expect.poll(isSeen).toBe(true)
})

test('Page Down moves the text by what is seen of it, and the cursor along', async () => {
  const page = await program.page('docs')
  const canvas = page.locator('.docs-canvas')
  await program.press('Control+Home', 'PageDown')
  await program.type('Further')
  const { y, height } = await boxOf(canvas)
  const seenAt = (await boxOf(inText(page, 'Further'))).y
  expect(await canvas.evaluate(element => element.scrollTop)).toBeGreaterThan(height / 2)
  expect(seenAt).toBeGreaterThan(y)
  expect(seenAt).toBeLessThan(y + height)
  await program.press('PageUp')
  expect(await canvas.evaluate(element => element.scrollTop)).toBe(0)
})

test('a long document scrolls far away from its cursor without a pause', async () => {
  const long = join(userData, 'long-scroll.docx')
  writeFileSync(long, await docxBytes(p('The lessee pays the rent. '.repeat(8)).repeat(3000)))
  let page!: Frame
  const opened = await pageSeconds(program.window, async () => {
    page = await program.open(long)
    await page.getByText(/ of \d{2,}/).waitFor()
  })
  await inText(page, 'The lessee').first().click()
  const scrolled = await pageSeconds(program.window, () =>
    page.evaluate(async () => {
      const canvas = document.querySelector('.docs-canvas')!
      for (const part of [0.5, 0.9, 0.95]) {
        canvas.scrollTop = canvas.scrollHeight * part
        for (let frames = 0; frames < 3; frames++) await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
      }
    }),
  )
  // It took several times as long.
  expect(scrolled).toBeLessThan(opened)
  await program.closeTab()
})

test('words that come all at once, and begin like their clause, leave its bookmark with it', async () => {
  const clauses = join(userData, 'clauses.docx')
  const clause = '<w:bookmarkStart w:id="1" w:name="_Ref1"/><w:r><w:t>The lessee pays.</w:t></w:r><w:bookmarkEnd w:id="1"/>'
  writeFileSync(clauses, await docxBytes(`<w:p>${clause}</w:p>`))
  chmodSync(clauses, 0o666)
  const page = await program.open(clauses)
  await inText(page, 'The lessee').click()
  await program.press('End')
  await expect.poll(() => page.evaluate(() => getSelection()!.focusOffset)).toBe('The lessee pays.'.length)
  // As dictation does it: nobody has told the editor yet that the cursor is at the start.
  await page.evaluate(() => {
    getSelection()!.modify('move', 'backward', 'lineboundary')
    document.activeElement!.dispatchEvent(new InputEvent('beforeinput', { inputType: 'insertText', bubbles: true }))
    document.execCommand('insertText', false, 'The lessee is tall.')
  })
  await program.press('Enter')
  await program.save()
  const xml = (await (await loadDocxZip(new Uint8Array(readFileSync(clauses)))).text('word/document.xml'))!
  const paragraphs = xml.match(/<w:p[ >].*?<\/w:p>/g)!
  expect(paragraphs.map(paragraph => [paragraph.replaceAll(/<.*?>/g, ''), paragraph.includes('_Ref1')])).toEqual([
    ['The lessee is tall.', false],
    ['The lessee pays.', true],
  ])
  await program.closeTab()
})

test('who goes to the end of a long document as soon as it opens writes there, and goes on seeing it while the pages are laid out', async () => {
  const long = join(userData, 'long-end.docx')
  writeFileSync(long, await docxBytes(`${p('The lessee pays the rent. '.repeat(8)).repeat(6000)}${p('The end')}`))
  chmodSync(long, 0o666)
  const page = await program.open(long)
  await program.press('Control+End')
  await program.type(' is signed.')
  const end = inText(page, 'The end is signed.')
  await end.waitFor()
  await page.getByText(/ of \d{2,}/).waitFor()
  const canvas = await boxOf(page.locator('.docs-canvas'))
  expect((await boxOf(end)).y).toBeLessThan(canvas.y + canvas.height)
  expect((await boxOf(end)).y).toBeGreaterThan(canvas.y)
  await program.press('Control+z')
  await program.save()
  await program.closeTab()
})

test('what is written in the first pages while the rest is read stays, is saved with the whole, and is undone', async () => {
  const long = join(userData, 'long-early.docx')
  writeFileSync(long, await docxBytes(`${p('The lessee pays the rent. '.repeat(8)).repeat(12_000)}${p('The end')}`))
  chmodSync(long, 0o666)
  const page = await program.open(long)
  await inText(page, 'The lessee').first().waitFor()
  const isWhole = (): Promise<boolean> => page.locator('.editor-status', { hasText: /\d/ }).isVisible()
  let typed = ''
  const typeOn = async (): Promise<void> => {
    for (const letter of 'early ') await program.press(letter === ' ' ? 'Space' : letter)
    typed += 'early '
  }
  await typeOn()
  await program.press('Control+s')
  while (!(await isWhole())) await typeOn()
  await typeOn()
  await inText(page, `${typed}The lessee`).waitFor()
  await program.save()
  const saved = await docxToText(new Uint8Array(readFileSync(long)))
  expect(saved.startsWith(`${typed}The lessee`)).toBe(true)
  expect(saved.trimEnd().endsWith('The end')).toBe(true)
  await expect
    .poll(async () => {
      await program.press('Control+z')
      return inText(page, 'early').count()
    })
    .toBe(0)
  await program.save()
  await program.closeTab()
})

test('a document that the assistant writes has its headings, and its changes are tracked', async () => {
  const page = await program.page('docs')
  const content = '<h1>Opinion</h1><p>In short</p><h2>Facts</h2><p>None</p>'
  // The user reads along, so the new document comes to the front.
  await page.locator('.text').click()
  await page.evaluate(
    html =>
      globalThis.desktopApi.createDocument({
        type: 'docx',
        title: 'My opinion',
        content: html,
        revisions: true,
        layout: 'report',
        isAwaited: true,
      }),
    content,
  )
  const written = await untilThere(async () => {
    const shown = await pageInSight(program.window)
    return shown === page ? undefined : shown
  }, 'the document does not come to the front')
  await written.getByRole('heading', { name: 'Facts', level: 2 }).waitFor()
  await inText(written, 'None').click()
  await program.press('End')
  await program.type(' so far')
  await program.save()
  const [saved] = await written.evaluate(() => globalThis.desktopApi.recentFiles())
  const bytes = new Uint8Array(readFileSync(saved!))
  expect([basename(saved!), await docxToText(bytes)]).toEqual(['My opinion.docx', '# Opinion\nIn short\n## Facts\nNone so far'])
  const xml = await (await loadDocxZip(bytes)).text('word/document.xml')
  expect(xml!.match(/<w:ins .*?<\/w:ins>/g)?.map(inserted => inserted.replace(/<.*?>/g, ''))).toEqual([' so far'])
})

test('a row higher than a page goes on over the next pages, below the repeated rows, with all of its text on paper', async () => {
  const cell = (count: number): string => `<w:tc>${Array.from({ length: count }, (_, index) => p(`${count}.${index}`)).join('')}</w:tc>`
  const tall = join(userData, 'tall.docx')
  const head = `<w:tr><w:trPr><w:tblHeader/></w:trPr>${cell(1)}${cell(2)}</w:tr>`
  writeFileSync(tall, await docxBytes(`${p('Before')}<w:tbl>${head}<w:tr>${cell(90)}${cell(150)}</w:tr></w:tbl>${p('After')}`))
  const page = await program.open(tall)
  await page.locator('.editor-status', { hasText: / of [3-9]/ }).waitFor()
  const seen = await page.evaluate(async () => {
    const canvas = document.querySelector('.docs-canvas')!
    const found = new Map<string, boolean>()
    for (canvas.scrollTop = 0; ; canvas.scrollTop += canvas.clientHeight / 2) {
      await new Promise(resolve => setTimeout(resolve, 100))
      const seenPart = canvas.getBoundingClientRect()
      const papers = [...document.querySelectorAll('.docs-book .page')].map(paper => paper.getBoundingClientRect())
      for (const text of document.querySelectorAll('.text td p')) {
        const { top, bottom } = text.getBoundingClientRect()
        if (top < seenPart.top || bottom > seenPart.bottom) continue
        const isOnPaper = papers.some(paper => top > paper.top + 90 && bottom < paper.bottom - 90)
        found.set(text.textContent, isOnPaper && found.get(text.textContent) !== false)
      }
      if (canvas.scrollTop + canvas.clientHeight >= canvas.scrollHeight - 1) return [...found.values()]
    }
  })
  expect([seen.length, seen.filter(isOnPaper => !isOnPaper)]).toEqual([243, []])
  await page.locator('.docs-book .page').last().getByText('2.1').waitFor()
})

test('a page that ends inside a paragraph ends there, too, while words in it are searched', async () => {
  const long = join(userData, 'long.docx')
  writeFileSync(long, await docxBytes(p('The lessee pays the rent. '.repeat(300))))
  const page = await program.open(long)
  const gap = page.locator('.text .page-gap').first()
  const height = (): Promise<number> => gap.evaluate(element => element.getBoundingClientRect().height)
  await expect.poll(height).toBeGreaterThan(150)
  const before = await height()
  await page.locator('.text').click()
  await program.press('Control+f')
  await program.type('rent')
  await page.locator('.found').first().waitFor()
  await expect.poll(height).toBeCloseTo(before, 0)
})

test('on paper every word stands once: above notes, in tables inside cells, in rows higher than a page', async () => {
  const words = (name: string, count: number): string[] => Array.from({ length: count }, (_, index) => `${name}${index}.`)
  const lines = (name: string, count: number): string => words(name, count).map(p).join('')
  const head = `<w:tr><w:trPr><w:tblHeader/></w:trPr><w:tc>${p('heading.')}</w:tc></w:tr>`
  const table = (...cells: string[]): string => `<w:tbl>${head}<w:tr>${cells.map(cell => `<w:tc>${cell}</w:tc>`).join('')}</w:tr></w:tbl>`
  const noted = p(words('word', 1500).join(' ')).replace('<w:r>', '<w:r><w:footnoteReference w:id="2"/></w:r><w:r>')
  const link = `<w:p><w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText>HYPERLINK "https://court.example/9"</w:instrText></w:r><w:r><w:fldChar w:fldCharType="separate"/></w:r><w:r><w:t>judgment</w:t></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r></w:p>`
  const body = noted + table(lines('above', 1) + table(lines('inner', 120), lines('short', 2)) + lines('below', 1), lines('beside', 70))
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/footnotes'
  const paper = join(userData, 'paper.docx')
  const bytes = await docxBytes(body + link + lines('after', 1), {
    'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${type}" Target="footnotes.xml"/></Relationships>`,
    'word/footnotes.xml': `<w:footnotes><w:footnote w:id="2">${p(words('note', 300).join(' '))}</w:footnote></w:footnotes>`,
  })
  writeFileSync(paper, bytes)
  await inText(await program.open(paper), 'word0.').waitFor()
  await program.choose('File', 'Export as PDF…')
  await program.enterPath(join(userData, 'paper.pdf'))
  await program.page('pdf')
  const { text } = await parseFileToText(join(userData, 'paper.pdf'))
  const expected = { word: 1500, note: 300, above: 1, inner: 120, short: 2, below: 1, beside: 70, after: 1 }
  const all = Object.entries(expected).flatMap(([word, count]) => words(word, count))
  expect(text!.match(/[a-z]+\d+\./g)!.toSorted()).toEqual(all.toSorted())
  expect(readFileSync(join(userData, 'paper.pdf'), 'latin1')).toContain('/URI (https://court.example/9)')
  // Of the outer table on each of its pages, of the inner one where it stands.
  expect(text!.match(/heading\./g)!.length).toBeGreaterThan(3)
})

test('a file that lacks its end says so before it may be changed', async () => {
  const begun = `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>${p('Term')}<w:p><w:r>`
  const cut = join(userData, 'cut.docx')
  writeFileSync(cut, await docxBytes('', { 'word/document.xml': begun }))
  const page = await program.open(cut)
  await page.getByText('its end is missing').waitFor()
  const afterTyping = async (): Promise<string | null> => {
    await inText(page, 'Term').click()
    await program.type('!')
    return page.locator('.text').textContent()
  }
  expect(await afterTyping()).not.toContain('!')
  await page.getByRole('button', { name: 'Edit anyway' }).click()
  expect(await afterTyping()).toContain('!')
})

test('a signed document says so before it may be changed', async () => {
  const signed = join(userData, 'signed.docx')
  writeFileSync(signed, await docxBytes(p('Term'), { '_xmlsignatures/sig1.xml': '<Signature/>' }))
  const page = await program.open(signed)
  await page.getByText('digitally signed').waitFor()
  await inText(page, 'Term').click()
  await program.type('!')
  expect(await page.locator('.text').textContent()).not.toContain('!')
  await page.getByRole('button', { name: 'Edit anyway' }).click()
  await inText(page, 'Term').click()
  await program.type('!')
  await inText(page, '!').waitFor()
})

test('cells that are cut or written over keep the look of their paragraphs, and take it along', async () => {
  const look = '<w:pPr><w:spacing w:line="300" w:lineRule="exact"/><w:jc w:val="right"/></w:pPr>'
  const cell = (text: string): string => `<w:tc><w:p>${look}<w:r><w:t>${text}</w:t></w:r></w:p></w:tc>`
  const plain = '<w:tc><w:p/></w:tc>'
  const table = `<w:tbl><w:tblGrid>${'<w:gridCol w:w="3000"/>'.repeat(2)}</w:tblGrid><w:tr>${cell('Item')}${cell('Price')}</w:tr><w:tr>${plain}${plain}</w:tr></w:tbl>`
  const prices = join(userData, 'prices.docx')
  writeFileSync(prices, await docxBytes(`${table}<w:p/>`))
  chmodSync(prices, 0o666)
  const page = await program.open(prices)
  const cells = page.locator('.text td p')
  const selectRow = async (): Promise<void> => {
    const [first, second] = [await boxOf(cells.nth(0)), await boxOf(cells.nth(1))]
    const { mouse } = program.window
    await mouse.move(first.x + 20, first.y + 5)
    await mouse.down()
    await mouse.move(second.x + 20, second.y + 5, { steps: 4 })
    await mouse.up()
    await expect.poll(() => page.locator('.selectedCell').count()).toBe(2)
  }
  await selectRow()
  await program.press('Control+x')
  await cells.nth(2).click()
  await program.press('Control+v')
  await selectRow()
  await program.type('Sum')
  await program.press('Control+s')
  const paragraphs = async (): Promise<unknown> => {
    const xml = await (await loadDocxZip(new Uint8Array(readFileSync(prices)))).text('word/document.xml')
    const found = xml!.matchAll(/<w:p>(<w:pPr>.*?<\/w:pPr>)(.*?)<\/w:p>/g)
    return Array.from(found, ([, pPr, runs]) => [pPr, runs!.replaceAll(/<.*?>/g, '')])
  }
  await expect.poll(paragraphs).toEqual(['Sum', '', 'Item', 'Price'].map(text => [look, text]))
})
