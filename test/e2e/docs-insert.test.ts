// What people put into a document and how they review it, in the running program and in the file that it saves.

import { chmodSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame, Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { loadDocxZip } from '../../main/docx/package'
import { boxOf } from '../fakes/box-of'
import { inText } from '../fakes/document-text'
import { docxBytes } from '../fakes/docx'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

const userData = testFolder()
const path = join(userData, 'supply.docx')
let program: StartedProgram
let page: Frame

beforeAll(async () => {
  const run = (text: string, name = 't'): string => `<w:r><w:${name} xml:space="preserve">${text}</w:${name}></w:r>`
  const heading = (text: string): string => `<w:p><w:pPr><w:pStyle w:val="Heading1"/></w:pPr>${run(text)}</w:p>`
  const changed =
    `<w:del w:id="1" w:author="Ines Calder">${run('100', 'delText')}</w:del><w:ins w:id="2" w:author="Ines Calder">${run('150')}</w:ins>` +
    `${run(' per cent of the price ')}<w:ins w:id="3" w:author="Tom Hale">${run('payable in cash')}</w:ins>`
  const section = (width: number, height: number): string =>
    `<w:sectPr><w:pgSz w:w="${width}" w:h="${height}"/><w:pgMar w:top="1440" w:right="720" w:bottom="1440" w:left="720"/></w:sectPr>`
  const body =
    `<w:p>${run('Agreement')}</w:p>${heading('Supply')}<w:p>${run('Not more than ')}${changed}</w:p>` +
    `<w:p><w:pPr>${section(11_906, 16_838)}</w:pPr></w:p>${heading('Liability')}${section(8391, 11_906)}`
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/styles'
  const styles = `<w:styles xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/><w:pPr><w:ind w:firstLine="567"/></w:pPr></w:style><w:style w:type="paragraph" w:styleId="Heading1"><w:name w:val="heading 1"/></w:style></w:styles>`
  const relationships = `<Relationships><Relationship Id="rId1" Type="${type}" Target="styles.xml"/></Relationships>`
  writeFileSync(path, await docxBytes(body, { 'word/styles.xml': styles, 'word/_rels/document.xml.rels': relationships }))
  program = await startProgram({ userData })
  page = await program.open(path)
  await page.getByText('Page 1 of 2').waitFor()
})

afterAll(() => program?.stop())

const insert = async (name: string): Promise<void> => {
  await page.getByRole('button', { name: 'Insert', exact: true }).click()
  await page.getByRole('menuitem', { name, exact: true }).click()
}
const savedXml = async (): Promise<string> => {
  await program.save()
  return (await (await loadDocxZip(readFileSync(path))).text('word/document.xml'))!
}

test('contents name the pages of headings, and the bar at them brings them up to date', async () => {
  await inText(page, 'Agreement').click()
  await insert('Contents')
  const lines = page.locator('.text .toc-line')
  await page.waitForFunction(() => document.querySelectorAll('.text .toc-line').length === 2)
  expect(await lines.allTextContents()).toEqual(['Supply1', 'Liability2'])

  await page.locator('.text p').getByText('Supply', { exact: true }).last().click()
  await program.press('End')
  await program.type(' of goods')
  await lines.last().click()
  await page.getByRole('button', { name: 'Update' }).click()
  await lines.getByText('Supply of goods').waitFor()

  // It is one thing for keys, too.
  await lines.last().click()
  await program.press('Delete')
  expect(await lines.count()).toBe(0)
  await program.press('Control+z')
  expect(await lines.count()).toBe(2)

  const xml = await savedXml()
  expect(xml).toMatch(/ TOC \\o "1-1" \\h \\z .*PAGEREF _Toc\d+ \\h.*PAGEREF _Toc\d+ \\h/s)
  // The first line of plain text is indented, and other programs would begin the line of contents there, too.
  expect(xml.match(/<w:pStyle w:val="TOC1"\/>(?:(?!<\/w:pPr>).)*<w:ind w:left="0" w:firstLine="0"\/>/g)).toHaveLength(2)
  // As wide as the pages where they stand; the last ones are smaller.
  expect(xml.match(/<w:tab w:val="right" w:pos="10466"/g)).toHaveLength(2)
  expect(xml.match(/fldCharType="begin"/g)).toHaveLength(3)
  expect(xml.match(/fldCharType="end"/g)).toHaveLength(3)
})

test('a decision goes on to the next change, and a comment is sent by keyboard alone', async () => {
  await inText(page, 'Agreement').click()
  await program.press('Alt+ArrowDown')
  await page.getByText('1 of 2', { exact: true }).waitFor()
  await page.locator('.review-card').getByText('Changed 100 to 150').waitFor()
  await program.press('Control+Shift+Enter')
  await page.locator('.review-card').getByText('Added “payable in cash”').waitFor()
  await program.press('Control+Shift+M')
  await program.type('By whom?')
  await program.press('Control+Enter')
  await page.locator('.review-card').getByText('By whom?').waitFor()

  const xml = await savedXml()
  expect(xml).not.toContain('100')
  expect(xml).toMatch(/150.*<w:ins [^>]*Tom Hale/s)
  expect(xml).toContain('<w:commentReference')
})

test('the buttons of a change decide on all of it, also when a word of it is selected', async () => {
  await inText(page, 'payable in cash').click()
  // Its last word: the first one has a comment, too.
  await program.press('End', 'Control+Shift+ArrowLeft')
  await page.locator('.review-card').getByRole('button', { name: 'Accept' }).click()
  expect(await savedXml()).not.toContain('<w:ins ')
})

test('in a new header two tabs lead to the end of the line', async () => {
  await insert('Header')
  await program.press('Tab', 'Tab')
  await program.type('No. 12')
  const gap = (): Promise<number> =>
    page.locator('.text .story p').evaluate(line => {
      const words = document.createRange()
      words.selectNodeContents(line.lastChild!)
      return Math.abs(line.getBoundingClientRect().right - words.getBoundingClientRect().right)
    })
  await expect.poll(gap).toBeLessThan(2)
  await program.press('Escape')
})

const dropPicture = (target: Locator, width: number): Promise<void> =>
  target.evaluate(async (line, pixels) => {
    const canvas = new OffscreenCanvas(pixels, 10)
    canvas.getContext('2d')
    const blob = await canvas.convertToBlob()
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(new File([blob], 'seal.png', { type: 'image/png' }))
    const { left, top, width: lineWidth, height } = line.getBoundingClientRect()
    // Before its first letter the picture would stand above the line.
    const place = { clientX: left + lineWidth / 2, clientY: top + height / 2 }
    line.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true, ...place }))
  }, width)

test('a picture goes to where it is dropped, and not to the cursor', async () => {
  await inText(page, 'Agreement').click()
  await dropPicture(inText(page, 'Not more than').first(), 20)
  const shown = (): Promise<string | undefined> =>
    page
      .locator('.text figure, .text img')
      .first()
      .evaluate(picture => picture.closest('.text > *')?.previousElementSibling?.textContent ?? '')
  await expect.poll(shown).toContain('Not more than')
})

test('a picture is no wider than the cell into which it comes', async () => {
  await inText(page, 'Agreement').click()
  await page.getByRole('button', { name: 'Table', exact: true }).click()
  await program.press('Enter')
  const cell = page.locator('.text td').first()
  await dropPicture(cell.locator('p'), 2000)
  const picture = cell.locator('img:not(.ProseMirror-separator)')
  await picture.waitFor()
  const [room, size] = await Promise.all([boxOf(cell), boxOf(picture)])
  expect(size.width).toBeLessThan(room.width)
  expect(size.width).toBeGreaterThan(room.width / 2)
})

test('a stroke of the pointer is saved with its paragraph, which can still be written in', async () => {
  await insert('Ink')
  const frame = await boxOf(await page.frameElement())
  const box = await boxOf(inText(page, 'Agreement'))
  const [x, y] = [Math.max(box.x, frame.x) + 10, box.y + 5]
  const { mouse } = program.window
  await mouse.move(x, y)
  await mouse.down()
  await mouse.move(x + 60, y + 12, { steps: 4 })
  await mouse.up()
  await page.locator('.text .ink').waitFor()
  // People sign below the text.
  await mouse.move(x, y + 200)
  await mouse.down()
  await mouse.move(x + 60, y + 212, { steps: 4 })
  await mouse.up()
  await expect.poll(() => page.locator('.text .ink').count()).toBe(2)
  await program.press('Escape')
  await inText(page, 'Agreement').click()
  await program.press('End')
  await program.type(' of May')
  const xml = await savedXml()
  expect(xml).toMatch(/Agreement of May<.*?name="qelmar-ink/s)
  expect(xml).toMatch(/<a:blip [^>]*r:embed="rId\d+"/)
})

test('an answer that is begun covers no other comment, waits while one is read, and is kept with the document', async () => {
  const file = join(userData, 'asked.docx')
  const asked = ['Too high?', 'Too late?'].map((words, id) => ({ id, words }))
  const marked = asked.map(
    ({ id, words }) =>
      `<w:commentRangeStart w:id="${id}"/><w:r><w:t>${words.split(' ')[1]} </w:t></w:r><w:commentRangeEnd w:id="${id}"/><w:r><w:commentReference w:id="${id}"/></w:r>`,
  )
  const comments = asked.map(
    ({ id, words }) => `<w:comment w:id="${id}" w:author="Rui"><w:p><w:r><w:t>${words}</w:t></w:r></w:p></w:comment>`,
  )
  const main = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main'
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/comments'
  const parts = {
    'word/comments.xml': `<w:comments xmlns:w="${main}">${comments.join('')}</w:comments>`,
    'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${type}" Target="comments.xml"/></Relationships>`,
  }
  writeFileSync(file, await docxBytes(`<w:p>${marked.join('')}</w:p>`, parts))
  chmodSync(file, 0o666)
  const document = await program.open(file)
  const [high, late] = asked.map(({ words }) => document.locator('.review-entry').filter({ hasText: words })) as [Locator, Locator]
  await high.click()
  await high.getByRole('textbox', { name: 'Reply' }).click()
  await program.type('As agreed')
  await expect.poll(async () => (await boxOf(high)).y + (await boxOf(high)).height <= (await boxOf(late)).y).toBe(true)
  await late.click()
  await late.getByRole('textbox', { name: 'Reply' }).waitFor()
  await program.press('Control+w')
  await program.window.getByRole('button', { name: 'Save', exact: true }).click()
  await expect.poll(() => document.isDetached()).toBe(true)
  expect(await (await loadDocxZip(readFileSync(file))).text('word/comments.xml')).toContain('As agreed')
})

test('answers in the fields of a form stay, however the user goes on', async () => {
  const mark = (type: string, content = ''): string => `<w:r><w:fldChar w:fldCharType="${type}">${content}</w:fldChar></w:r>`
  const field = `${mark('begin', '<w:ffData><w:textInput/></w:ffData>')}${mark('separate')}${mark('end')}`
  const asked = ['Tenant', 'Flat', 'From'].map(name => `<w:r><w:t>${name}:</w:t></w:r>${field}`)
  const form = join(userData, 'form.docx')
  writeFileSync(form, await docxBytes(`<w:p>${asked.join('')}</w:p><w:sectPr/>`))
  chmodSync(form, 0o666)
  const filled = await program.open(form)
  const answer = filled.getByRole('textbox', { name: 'Form field' })
  const fields = filled.locator('.text .field')
  await fields.first().click()
  await answer.fill('Ana')
  await fields.nth(1).click()
  await expect.poll(() => answer.inputValue()).toBe('')
  await answer.fill('2 B')
  await answer.press('Tab')
  await expect.poll(() => answer.inputValue()).toBe('')
  await answer.fill('May')
  await answer.press('Enter')
  await answer.waitFor({ state: 'detached' })
  await program.type(' 2027')
  await filled.locator('.text p').getByText('Tenant:AnaFlat:2 BFrom:May 2027').waitFor()
  await fields.first().click()
  await answer.fill('Rui')
  await program.save()
  await expect.poll(async () => (await loadDocxZip(readFileSync(form))).text('word/document.xml')).toContain('>Rui<')
})

test('a day that is typed into a form is taken with Enter, which begins no new line', async () => {
  const form = join(userData, 'date.docx')
  const control = `<w:sdt><w:sdtPr><w:showingPlcHdr/><w:date><w:dateFormat w:val="d/M/yyyy"/></w:date></w:sdtPr><w:sdtContent><w:r><w:t>Which day?</w:t></w:r></w:sdtContent></w:sdt>`
  writeFileSync(form, await docxBytes(`<w:p><w:r><w:t xml:space="preserve">On </w:t></w:r>${control}</w:p>`))
  chmodSync(form, 0o666)
  page = await program.open(form)
  await inText(page, 'Which day?').click()
  await page.locator('input[type="date"]').waitFor()
  await program.type('02152027')
  await program.press('Enter')
  await inText(page, '15/2/2027').waitFor()
  expect(await page.locator('.text p').count()).toBe(1)
})

test('a list of figures names its captions and no headings, beside contents that a program left to others to make', async () => {
  const run = (content: string): string => `<w:r>${content}</w:r>`
  const mark = (type: string): string => run(`<w:fldChar w:fldCharType="${type}"/>`)
  const begun = (instruction: string): string => `${mark('begin')}${run(`<w:instrText>${instruction}</w:instrText>`)}${mark('separate')}`
  const words = (text: string): string => run(`<w:t xml:space="preserve">${text}</w:t>`)
  const caption = (name: string, text: string): string =>
    `<w:p>${words(`${name} `)}${begun(`SEQ ${name}`)}${words('1')}${mark('end')}${words(text)}</w:p>`
  const figures = `<w:p><w:pPr><w:pStyle w:val="TableofFigures"/></w:pPr>${begun('TOC \\h \\z \\c "Figure"')}${words('Figure 1, old')}${mark('end')}</w:p>`
  const contents = `<w:p>${begun('TOC \\o "1-3"')}${words('Right-click to update.')}${mark('end')}</w:p>`
  const heading = `<w:p><w:pPr><w:pStyle w:val="Heading1"/></w:pPr>${words('Facts')}</w:p>`
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/styles'
  const report = join(userData, 'report.docx')
  writeFileSync(
    report,
    await docxBytes(contents + figures + heading + caption('Figure', ': Plan') + caption('Table', ': Prices'), {
      'word/styles.xml':
        '<w:styles xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:style w:type="paragraph" w:styleId="Heading1"><w:name w:val="heading 1"/></w:style></w:styles>',
      'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${type}" Target="styles.xml"/></Relationships>`,
    }),
  )
  chmodSync(report, 0o666)
  page = await program.open(report)
  const lines = page.locator('.text .toc-line')
  for (const [old, made] of [
    ['Right-click to update.', 'Facts'],
    ['Figure 1, old', 'Figure 1: Plan'],
  ] as const) {
    await inText(page, old).click()
    await page.getByRole('button', { name: 'Update' }).click()
    await lines.getByText(made).waitFor()
  }
  expect(await lines.allTextContents()).toEqual(['Facts1', 'Figure 1: Plan1'])
  await program.save()
  const xml = await (await loadDocxZip(readFileSync(report))).text('word/document.xml')
  // Two fields, each with its own end.
  expect(xml).toMatch(/ TOC \\o "1-3".*PAGEREF.*"end".*"end".* TOC \\h \\z \\c "Figure".*PAGEREF.*"end".*"end"/s)
})
