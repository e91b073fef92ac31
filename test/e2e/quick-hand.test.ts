// `quick-hand/rounds.ts` does it as often as one likes, with all cores busy; `quick-hand/tabs.ts` only goes from tab to tab.

import { chmodSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { ZipArchive } from '../../main/files/zip'
import { pptxBytes, shapeXml } from '../fakes/pptx'
import { startProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'
import { buildXlsx } from '../fakes/xlsx'
import { typeThroughChanges, writeFiles } from './quick-hand/changes'

const userData = testFolder()

test('whole sentences, typed at full speed behind every command, stand where they were meant', async () => {
  await writeFiles(userData)
  const program = await startProgram({ userData })
  try {
    expect(await typeThroughChanges(program)).toEqual([])
  } finally {
    await program.stop()
  }
})

test('what is typed before the first document is there reaches it whole: half a command would write over a cell', async () => {
  const home = testFolder()
  const path = join(home, 'fees.xlsx')
  writeFileSync(path, await buildXlsx({ sheets: { Fees: '<row r="1"><c r="A1"><v>2</v></c></row>' } }))
  chmodSync(path, 0o666)
  // A new user's home screen begins with an introduction, which listens to keys.
  const program = await startProgram({ userData: home, arguments: [path], settings: { onboardingSeen: false } })
  try {
    await program.press('Control+g')
    await program.type('C21')
    await program.press('Enter')
    await program.type('7')
    await program.press('Enter')
    const page = await program.page('sheets')
    await page.getByLabel('empty, C22').waitFor()
    await program.save()
    const sheet = await ZipArchive.open(readFileSync(path)).text('xl/worksheets/sheet1.xml')
    expect(sheet).toMatch(/<c r="A1"[^>]*><v>2<\/v><\/c>.*<c r="C21"[^>]*><v>7<\/v>/s)
  } finally {
    await program.stop()
  }
})

test('what is typed into a document that is still opening, and that its user leaves and closes unseen, is asked about', async () => {
  const home = testFolder()
  const path = join(home, 'notes.md')
  writeFileSync(path, 'Notes')
  const program = await startProgram({ userData: home })
  try {
    await program.open(path)
    const shell = await program.page('shell')
    const tab = (title: string) => shell.getByRole('button', { name: title, exact: true })
    await program.press('Control+n')
    await program.type('Dear Sir')
    await tab('notes.md').click()
    await shell.getByRole('button', { name: 'Close tab' }).last().click()
    await program.window.getByRole('alertdialog').waitFor()
    const document = await program.page('markdown', 2)
    expect(await document.locator('.cm-content').textContent()).toBe('Dear Sir')
  } finally {
    await program.stop()
  }
})

test('a list that has just been copied is what is pasted, and the next letters come after it', async () => {
  const home = testFolder()
  const path = join(home, 'list.xlsx')
  const row = (at: number): string =>
    `<row r="${at}">${Array.from('ABCDEF', column => `<c r="${column}${at}"><v>${at}</v></c>`).join('')}</row>`
  const rows = Array.from({ length: 3_000 }, (_, at) => row(at + 1)).join('')
  writeFileSync(path, await buildXlsx({ sheets: { List: rows, Copy: '' } }))
  chmodSync(path, 0o666)
  const program = await startProgram({ userData: home })
  try {
    const page = await program.open(path)
    await page.getByLabel('1, A1').waitFor()
    await program.press('ArrowDown', 'Control+c', 'Control+Home', 'Control+a')
    await program.press('Control+c', 'Control+PageDown', 'Control+Home', 'Control+v', 'ArrowDown')
    await program.type('79')
    await program.press('Backspace', 'Enter', 'ArrowUp')
    await page.getByLabel('7, A2').waitFor()
    await program.press('Control+End')
    await page.getByLabel('3000, F3000').waitFor()
    // Whoever goes elsewhere meanwhile has written here.
    await program.press('Control+Home', 'Control+a', 'Control+c', 'Control+v', 'ArrowDown')
    await program.type('8')
    await program.press('Enter', 'Control+g')
    await program.type('H9')
    await program.press('Enter')
    await program.type('9')
    await program.press('Enter')
    await page.getByLabel('empty, H10').waitFor()
    await program.press('ArrowUp')
    await page.getByLabel('9, H9').waitFor()
    await program.press('Control+Home', 'ArrowDown')
    await page.getByLabel('8, A2').waitFor()
  } finally {
    await program.stop()
  }
})

test('what is typed behind the keys for a filter and for a table is for these, also where they read a long list first', async () => {
  const home = testFolder()
  const path = join(home, 'list.xlsx')
  const row = (at: number): string => `<row r="${at}"><c r="A${at}" t="inlineStr"><is><t>Fee ${at}</t></is></c></row>`
  const rows = Array.from({ length: 9_000 }, (_, at) => row(at + 1)).join('')
  writeFileSync(path, await buildXlsx({ sheets: { List: rows } }))
  chmodSync(path, 0o666)
  const program = await startProgram({ userData: home })
  try {
    const page = await program.open(path)
    await page.getByLabel('Fee 1, A1').waitFor()
    await program.press('Control+Shift+l', 'Alt+ArrowDown')
    await program.type('fee 1234')
    await program.press('Enter')
    await page.getByText('1 of 8,999 rows').waitFor()
    await program.press('Control+Shift+l', 'Control+t', 'Enter', 'ArrowDown')
    await program.type('7')
    await program.press('Enter', 'ArrowUp')
    await page.getByLabel('7, Fee 1, A2').waitFor()
  } finally {
    await program.stop()
  }
})

test('the name of a new section is typed before its field is there', async () => {
  const home = testFolder()
  const path = join(home, 'talk.pptx')
  writeFileSync(path, await pptxBytes({ slides: [shapeXml({ id: 2 })] }))
  const program = await startProgram({ userData: home })
  try {
    const page = await program.open(path)
    await page.getByRole('option').click({ button: 'right' })
    await page.getByRole('menuitem', { name: 'New section here' }).click()
    await program.type('Facts')
    await program.press('Enter')
    const name = page.getByRole('textbox', { name: 'Rename section' })
    await expect.poll(() => name.inputValue(), { timeout: 10_000 }).toBe('Facts')
  } finally {
    await program.stop()
  }
})

test('behind an equation one writes on before it is drawn', async () => {
  const program = await startProgram({ userData: testFolder() })
  try {
    await program.press('Control+n')
    const page = await program.page('docs')
    await program.choose('Insert', 'Equation…')
    await program.type('a+b')
    await Promise.all([program.press('Enter'), program.type('and more')])
    const text = page.locator('.text')
    await expect.poll(() => text.evaluate(element => element.textContent), { timeout: 10_000 }).toMatch(/b.*and more$/)
  } finally {
    await program.stop()
  }
})
