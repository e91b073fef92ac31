// A protected PDF becomes a Word document, in the real program: its menu, its password, and the new tab.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { inText } from '../fakes/document-text'
import { text } from '../fakes/pdf'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'
import { protectedPdf } from '../fakes/protected-pdf'

const userData = testFolder()
let program: StartedProgram

beforeAll(async () => {
  const path = join(userData, 'lease.pdf')
  writeFileSync(path, protectedPdf(text(60, 700, 'The tenant pays the rent'), 'secret'))
  program = await startProgram({ userData, arguments: [path] })
})

afterAll(() => program?.stop())

test('people go on working on a PDF in Word format', async () => {
  const { window } = program
  const pdf = await program.page('pdf')
  await pdf.getByRole('textbox').waitFor()
  await program.choose('File', 'Export as Word…')
  await window.getByRole('dialog').getByRole('button', { name: 'Save', exact: true }).click()

  const password = (await program.page('pdf-password')).getByLabel('Password', { exact: true })
  await password.waitFor()
  // Whoever is asked can type at once.
  await program.type('sesame')
  await program.press('Enter')
  await (await program.page('pdf-password')).getByText('Incorrect password. Please try again.').waitFor()
  await program.type('secret')
  await program.press('Enter')

  await inText(await program.page('docs'), 'The tenant pays the rent').waitFor()
  await (await program.page('shell')).getByText('lease.docx').first().waitFor()
  await expect.poll(() => window.getByRole('dialog').count()).toBe(0)
})
