// Documents in the real program: from the command line into tabs, and by a second start into the running program.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startAgain, startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

const userData = testFolder()
let program: StartedProgram

beforeAll(async () => {
  for (const name of ['brief.docx', 'table.csv', 'notes.md']) writeFileSync(join(userData, name), 'text')
  program = await startProgram({ userData, arguments: ['brief.docx'] })
})

afterAll(() => program?.stop())

async function tabs(): Promise<string[]> {
  const page = await program.page('shell')
  const list = await page.evaluate(() => globalThis.ruVadazeTabs.list())
  return list.slice(1).map(({ title, active }) => (active ? `[${title}]` : title))
}

test('a second start hands its document to the running program and ends, and what is typed at once is for that document', async () => {
  await expect.poll(tabs).toEqual(['[brief.docx]'])
  expect(await startAgain({ userData, arguments: ['table.csv'] })).toBe(0)
  await program.type('number')
  await program.press('Enter', 'ArrowUp')
  await expect.poll(tabs).toEqual(['brief.docx', '[table.csv]'])
  await (await program.page('sheets')).getByLabel(/^number, .*A1$/).waitFor()
})

test('a file dropped on the home screen or on a document opens', async () => {
  const window = await program.window.context().newCDPSession(program.window)
  const drop = async (name: string, ...before: ('dragEnter' | 'dragOver')[]): Promise<void> => {
    const data = { items: [], files: [join(userData, name)], dragOperationsMask: 1 }
    for (const type of [...before, 'drop'] as const) await window.send('Input.dispatchDragEvent', { type, x: 600, y: 500, data })
  }
  await drop('notes.md', 'dragEnter', 'dragOver')
  await expect.poll(tabs).toEqual(['brief.docx', 'table.csv', '[notes.md]'])
  await (await program.page('shell')).evaluate(() => globalThis.ruVadazeTabs.activate('home'))
  await expect.poll(() => program.window.locator('iframe[style*="visibility: visible"]').count()).toBe(1)
  // A quick hand lets go before the file has been over anything.
  await drop('table.csv', 'dragEnter')
  await expect.poll(tabs).toEqual(['brief.docx', '[table.csv]', 'notes.md'])
})

test('a missing document is told, and the tabs stay', async () => {
  await startAgain({ userData, arguments: ['gone.docx'] })
  await program.window.getByRole('alertdialog').getByText('File not found').waitFor()
  await program.window.getByRole('button', { name: 'OK' }).click()
  expect(await tabs()).toEqual(['brief.docx', 'table.csv', 'notes.md'])
})
