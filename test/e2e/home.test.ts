// The home screen in the real program: what the user does to files and projects is there after a restart.

import { chmodSync, cpSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

const folder = testFolder()
const files = join(folder, 'files')
let program: StartedProgram | undefined

beforeAll(() => {
  // Root starts the program as a user without rights, who has to be able to rename them.
  mkdirSync(files)
  chmodSync(files, 0o777)
  for (const name of ['Lease.docx', 'Claim.docx', 'Notes.md']) {
    writeFileSync(join(files, name), 'text')
    chmodSync(join(files, name), 0o666)
  }
})

afterAll(() => program?.stop())

async function openHome(userData: string): Promise<Frame> {
  program = await startProgram({ userData })
  return program.page('shell')
}

/** The browser outlives the program for a moment, so the next start gets a copy of what the program has stored. */
async function restart(from: string, to: string): Promise<Frame> {
  await program!.stop()
  cpSync(from, to, { recursive: true, filter: path => !['browser', 'lock'].includes(basename(path)) })
  return openHome(to)
}

/** A star after the name tells that the file is starred. */
function listed(page: Frame): Promise<string[]> {
  return page
    .locator('.file-row')
    .evaluateAll(rows =>
      rows.map(row => row.querySelector('.file-name')!.textContent + (row.querySelector('[aria-label=Unstar]') ? ' *' : '')),
    )
}

test('files and projects are after a restart as they were left', async () => {
  const [first, second] = ['first', 'second'].map(name => join(folder, name)) as [string, string]
  let page = await openHome(first)
  const row = (name: string) => page.getByRole('row').filter({ hasText: name })
  const pick = async (name: string, ...items: string[]): Promise<void> => {
    await row(name).getByRole('button', { name: 'More actions' }).click()
    for (const item of items) await page.getByRole('menuitem', { name: item }).click()
  }
  for (const name of ['Notes.md', 'Claim.docx', 'Lease.docx']) await program!.open(join(files, name))
  await page.getByRole('button', { name: 'Tarvon Office (beta)' }).click()
  await expect.poll(() => listed(page)).toEqual(['Lease.docx', 'Claim.docx', 'Notes.md'])

  await row('Claim.docx').getByRole('button', { name: 'Star' }).click()
  await row('Claim.docx').focus()
  await program!.press('F2')
  await page.getByRole('textbox', { name: 'Rename' }).fill('Final claim')
  await program!.press('Enter')
  await row('Final claim.docx').waitFor()
  // The keyboard is still in the list.
  await program!.press('ArrowUp', 'F2')
  await expect.poll(() => page.getByRole('textbox', { name: 'Rename' }).inputValue()).toBe('Lease')
  await program!.press('Escape')
  await pick('Lease.docx', 'Duplicate')
  await pick('Notes.md', 'Delete files')
  await page.getByRole('button', { name: 'Delete' }).click()
  await expect.poll(() => listed(page)).toEqual(['Lease copy.docx', 'Lease.docx', 'Final claim.docx *'])

  await page.getByRole('button', { name: 'New local folder' }).click()
  await page.getByRole('textbox', { name: 'Project name' }).fill('Nordwind v. Almeida')
  await page.getByRole('textbox', { name: 'Project name' }).press('Enter')
  await page.getByRole('button', { name: /^Nordwind/ }).waitFor()
  await pick('Final claim.docx', 'Move to folder', 'Nordwind v. Almeida')
  await expect.poll(() => page.getByRole('button', { name: /^Nordwind/ }).innerText()).toContain('1')

  page = await restart(first, second)
  await expect.poll(() => listed(page)).toEqual(['Lease copy.docx', 'Lease.docx', 'Final claim.docx *'])
  await page.getByRole('button', { name: /^Nordwind/ }).click()
  await expect.poll(() => listed(page)).toEqual(['Final claim.docx *'])
  expect(readdirSync(files).toSorted()).toEqual(['Final claim.docx', 'Lease copy.docx', 'Lease.docx'])
})
