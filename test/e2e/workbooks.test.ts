// Workbooks in the real program: made, calculated, saved, and there again after it was killed.

import { readFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { ZipArchive } from '../../main/files/zip'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

/**
 * All three starts share this folder, so a later one finds the copies that an earlier one left
 * behind.
 */
const folder = testFolder()
let program: StartedProgram

afterAll(() => program?.stop())

/**
 * Takes the place of the program held before, which the caller must have stopped.
 */
async function start(...documents: string[]): Promise<void> {
  program = await startProgram({ userData: folder, arguments: documents })
}

/**
 * Enter finishes an entry and moves one cell down, so the entries fill a column from the selected
 * cell.
 */
async function type(...entries: string[]): Promise<void> {
  for (const entry of entries) {
    await program.type(entry)
    await program.press('Enter')
  }
}

/** Also recovery copies. */
const filesOf = (extension: string): string[] =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter(name => name.endsWith(extension) && !name.startsWith('.'))

test('a new workbook is calculated, saved under its first words, and has what was not saved whenever the program was killed', async () => {
  await start()
  await (await program.page('shell')).getByRole('button', { name: 'Spreadsheet' }).click()
  let page = await program.page('sheets')
  await page.getByRole('tab', { name: 'Sheet1' }).waitFor()
  await type('Fees 2026')
  // The copy must be on disk before the program is stopped, or there would be nothing to restore.
  await expect.poll(() => program.keptFiles('sheets-autosave')).toHaveLength(1)
  await program.stop()

  await start()
  await program.window.getByRole('button', { name: 'Restore' }).click()
  page = await program.page('sheets')
  await page.getByRole('tab', { name: 'Sheet1' }).waitFor()
  // Whoever types on at once writes over nothing.
  await type('12', '=A2*2')
  await program.press('Control+s')
  // Exactly one file may be there. The pattern is open at its beginning because names come with
  // their path below the folder.
  await expect.poll(() => filesOf('.xlsx')).toEqual([expect.stringMatching(/Fees 2026\.xlsx$/)])
  const path = join(folder, filesOf('.xlsx')[0]!)
  // Opens the file anew at each call, so polling it sees the latest save.
  const sheet = (): Promise<string | undefined> => ZipArchive.open(readFileSync(path)).text('xl/worksheets/sheet1.xml')
  // The title is in A1, 12 went into A2 and the formula into A3: 12 × 2 = 24. Both the formula and
  // its result are saved.
  expect(await sheet()).toContain('<f>A2*2</f><v>24</v>')

  // Nobody has finished it, or left its cell.
  await program.type('=SUM(unsaved*')
  // The second file is the recovery copy, which filesOf counts too. The saved workbook itself must
  // not have the unfinished entry, as the check after the stop shows.
  await expect.poll(() => filesOf('.xlsx').length).toBe(2)
  await program.stop()
  expect(await sheet()).not.toContain('unsaved')

  await start(path)
  page = await program.page('sheets')
  // A key that comes too early destroys nothing.
  await page.getByRole('button', { name: 'Restore' }).waitFor()
  // Enter answers the question by restoring; the save below has the entry that only the copy had.
  await program.press('Enter')
  await page.getByRole('tab', { name: 'Sheet1' }).waitFor()
  await program.press('Control+s')
  // The closing t tag shows that the unfinished formula was saved as text and not as a formula.
  await expect.poll(sheet).toContain('=SUM(unsaved*</t>')

  // Once this is shown, the count of unsaved changes begins again from nothing.
  await page.getByRole('status').getByText('Saved', { exact: true }).waitFor()
  await type('one', 'two', 'three')
  await program.press('Control+z')
  // The unfinished entry is in A4, so the three words went into A5, A6 and A7. Undoing the last
  // one leads back to A7 and leaves two changes, the number that closing the tab must name.
  await page.getByLabel(/A7$/).waitFor()
  await program.press('Control+w')
  await program.window.getByText('2 unsaved changes').waitFor()
})
