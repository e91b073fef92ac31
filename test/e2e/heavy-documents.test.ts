// Word documents of a few kilobytes that once held up their tab for minutes, or for ever.

import { chmodSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { docxBytes } from '../fakes/docx'
import { pageSeconds } from '../fakes/processor-time'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

const folder = testFolder()
let program: StartedProgram

beforeAll(async () => void (program = await startProgram({ userData: folder })))
afterAll(() => program?.stop())

const MANY = 100_000
const run = (content: string, format = ''): string => `<w:r>${format}${content}</w:r>`
const BOLD = '<w:rPr><w:b/></w:rPr>'

test.each([
  ['tabs in a line', (count: number) => run('<w:tab/>'.repeat(count))],
  ['short texts in a line', (count: number) => (run('<w:t>ab</w:t>') + run('<w:t>cd</w:t>', BOLD)).repeat(count / 2)],
  ['breaks of lines', (count: number) => run('<w:br/>'.repeat(count))],
  ['sentences in a paragraph', (count: number) => run(`<w:t>${'The lessee pays the rent. '.repeat(count)}</w:t>`)],
])('%s, 100,000 of them, are shown and written in as fast as their number allows', async (name, contentOf) => {
  const secondsFor = async (count: number): Promise<number> => {
    const path = join(folder, `${count} ${name}.docx`)
    writeFileSync(path, await docxBytes(`<w:p>${run('<w:t>Start</w:t>')}${contentOf(count)}</w:p><w:p/>`))
    chmodSync(path, 0o666)
    const seconds = await pageSeconds(program.window, async () => {
      const page = await program.open(path)
      await page.locator('.text p').first().waitFor()
      await program.press('Control+Home')
      await program.type('New ')
      await page.waitForFunction(() => document.querySelector('.text p')?.textContent?.startsWith('New Start'))
    })
    await program.press('Enter')
    await program.save()
    await program.closeTab()
    return seconds
  }
  const few = await secondsFor(MANY / 10)
  expect(await secondsFor(MANY)).toBeLessThan(10 * few)
})

test('of 20,000 pasted paragraphs those on the screen are drawn, and the next key goes behind them', async () => {
  const path = join(folder, 'pasted.docx')
  writeFileSync(path, await docxBytes('<w:p><w:r><w:t>Start</w:t></w:r></w:p>'))
  chmodSync(path, 0o666)
  const page = await program.open(path)
  await page.locator('.text').getByText('Start').click()
  await program.press('End')
  const drawn = await page.evaluate(() => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/html', Array.from({ length: 20_000 }, (_, index) => `<p>Line ${index}</p>`).join(''))
    const text = document.querySelector('.text')!
    text.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    return text.querySelectorAll('p').length
  })
  expect(drawn).toBeLessThan(1000)
  await program.type('!')
  await page.getByText('Line 19999!').waitFor()
  await program.save()
  await program.closeTab()
})
