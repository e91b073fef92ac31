// The program is killed: what was not saved comes back with its next start.

import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { documentWith } from '../fakes/docs-desk'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

const userData = testFolder()
const path = join(userData, 'brief.docx')
/**
 * Each start gets the same folder, so the second one finds what the first had kept there.
 */
const start = () => startProgram({ userData })
/**
 * The test puts the second start in place of the first, and afterAll stops only the one held last.
 * The first must therefore be stopped within the test.
 */
let program: StartedProgram

beforeAll(async () => {
  writeFileSync(path, await documentWith('As it was saved'))
  program = await start()
})

afterAll(() => program?.stop())

/**
 * Waits until the page has the text in its editable part, and hands back its frame for further
 * steps.
 */
async function shows(pageNumber: number, text: string): Promise<Frame> {
  const page = await program.page('docs', pageNumber)
  await page.locator('[contenteditable=true]').filter({ hasText: text }).waitFor()
  return page
}

/** As the page does every few seconds. */
async function keep(page: Frame, file: string | null, text: string): Promise<void> {
  // Arguments reach the page serialised, so the bytes travel as a plain array of numbers and
  // become a Uint8Array again over there.
  const bytes = [...(await documentWith(text))]
  const reply = await page.evaluate(([kept, where]) => globalThis.desktopApi.writeRecovery(where, new Uint8Array(kept)), [
    bytes,
    file,
  ] as const)
  // A refused copy fails here, and not much later as a document that did not come back.
  expect(reply).toEqual({ ok: true })
}

// Three documents are left unsaved: a changed file, a Markdown text and a new document. The second
// start must offer them in a single question.
test('one question brings back new documents and changed ones, and what is typed behind the answer is there', async () => {
  await program.open(path)
  await keep(await shows(1, 'As it was saved'), path, 'Changed since')
  const home = await program.page('shell')
  await home.evaluate(() => globalThis.ruVadaze.newMarkdown())
  await (await program.page('markdown')).getByRole('textbox', { name: 'Text' }).click()
  await program.type('Never saved')
  const notes = (): string[] => program.keptFiles('markdown-unsaved').map(file => readFileSync(file, 'utf8'))
  // The program keeps typed text in its own time, so the files are read again at each attempt.
  // Stopping before this has passed could lose the text.
  await expect.poll(notes).toEqual([expect.stringContaining('Never saved')])
  await home.evaluate(() => globalThis.ruVadaze.newDoc())
  await keep(await shows(2, ''), null, 'the rent')
  await program.stop()

  program = await start()
  const question = program.window.getByRole('alertdialog')
  // The names stand on lines of their own, the two new documents before the file.
  await question.getByText(/^Untitled Document\nUntitled Markdown\nbrief\.docx\n/).waitFor()
  await program.press('Enter')
  // Nothing is awaited between the answer and the typing. The words must still arrive, and at the
  // beginning: "The tenant does not owe " before the kept "the rent".
  await program.type('The tenant does not owe ')
  await shows(1, 'The tenant does not owe the rent')
  await (await program.page('markdown')).getByRole('textbox', { name: 'Text' }).getByText('Never saved').waitFor()
  // The pages come back in another order: the file was page 1 before and is page 2 now. It shows
  // the kept change, not the text on disk.
  const page = await shows(2, 'Changed since')
  // Counting does not wait, so it comes after all three documents are seen.
  expect(await question.count()).toBe(0)

  // The file is already open as page 2, and the steps below go on in that same frame.
  await program.open(path)
  // In a narrow window the assistant lies over the document, but not over what is said of it.
  await program.window.setViewportSize({ width: 800, height: 600 })
  await page.getByRole('button', { name: 'Assistant', exact: true }).click()
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByRole('status').getByText('Saved', { exact: true }).waitFor()
})
