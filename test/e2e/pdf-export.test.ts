// PDF files become Word documents in the real program: a protected one, and a scan.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createCanvas } from '@napi-rs/canvas'
import { PDFDocument } from '@pdfme/pdf-lib'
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

test('the words of a scan are found, and stand in the Word document that is made of it', async () => {
  const words = 'The guarantor answers for the rent'
  const path = join(userData, 'scan.pdf')
  writeFileSync(path, await scanOf(words))
  const pdf = await program.open(path)
  await program.press('Control+f')
  await program.type('guarantor')
  await pdf.getByRole('checkbox', { name: 'Read scanned pages (1)' }).click()
  await pdf.getByText('1 of 1', { exact: true }).waitFor()
  await pdf.getByRole('checkbox', { name: 'Read scanned pages (1)', checked: true }).waitFor()

  await program.choose('File', 'Export as Word…')
  await program.window.getByRole('dialog').getByRole('button', { name: 'Save', exact: true }).click()
  await program.window.getByRole('button', { name: 'OK', exact: true }).waitFor()
  // All that follows is for the new document.
  await program.press('Enter', 'Control+f')
  await program.type('rent')
  const made = await program.page('docs', 2)
  await inText(made, words).waitFor()
  await expect.poll(() => made.getByRole('textbox', { name: 'Find', exact: true }).inputValue()).toBe('rent')
})

/** A4, twice as fine as the screen. */
async function scanOf(words: string): Promise<Uint8Array> {
  const canvas = createCanvas(1190, 1684)
  const pen = canvas.getContext('2d')
  pen.fillStyle = 'white'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.fillStyle = 'black'
  pen.font = '32px Liberation Serif'
  pen.fillText(words, 140, 200)
  const pdf = await PDFDocument.create()
  const picture = await pdf.embedPng(canvas.toBuffer('image/png'))
  pdf.addPage([595, 842]).drawImage(picture, { x: 0, y: 0, width: 595, height: 842 })
  return pdf.save()
}
