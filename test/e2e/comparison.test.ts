// Two versions of a contract, as a lawyer compares them: from the menu of the open one, with what he has not saved yet.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { docxBytes } from '../fakes/docx'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

const folder = testFolder()
const clause = (text: string): string => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`
let program: StartedProgram

beforeAll(async () => {
  writeFileSync(join(folder, 'lease.docx'), await docxBytes(clause('The rent is 900 euros.') + clause('It is due each month.')))
  writeFileSync(join(folder, 'lease (2).docx'), await docxBytes(clause('The rent is 950 euros.') + clause('It is due each month.')))
  program = await startProgram({ userData: folder })
})
afterAll(() => program?.stop())

test('what the other side has changed opens as tracked changes', async () => {
  const page = await program.open(join(folder, 'lease.docx'))
  await page.getByText('It is due').click()
  await program.press('End')
  await program.type(' Always.')
  await program.choose('Tools', 'Compare Revisions…')
  await program.enterPath(join(folder, 'lease (2).docx'))
  await program.window.getByRole('button', { name: 'lease.docx', exact: true }).click()
  const compared = await program.page('docs', 2)
  await compared.getByText('The rent is').waitFor()
  const changes = (kind: string): Promise<string[]> => compared.locator(`span[role=${kind}]`).allTextContents()
  await expect.poll(async () => [await changes('deletion'), await changes('insertion')]).toEqual([['900', ' Always.'], ['950']])
})
