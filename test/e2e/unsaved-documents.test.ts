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
const start = () => startProgram({ userData })
let program: StartedProgram

beforeAll(async () => {
  writeFileSync(path, await documentWith('As it was saved'))
  program = await start()
})

afterAll(() => program?.stop())

async function shows(pageNumber: number, text: string): Promise<Frame> {
  const page = await program.page('docs', pageNumber)
  await page.locator('[contenteditable=true]').filter({ hasText: text }).waitFor()
  return page
}

/** As the page does every few seconds. */
async function keep(page: Frame, file: string | null, text: string): Promise<void> {
  const bytes = [...(await documentWith(text))]
  const reply = await page.evaluate(([kept, where]) => globalThis.desktopApi.writeRecovery(where, new Uint8Array(kept)), [
    bytes,
    file,
  ] as const)
  expect(reply).toEqual({ ok: true })
}

async function restore(): Promise<void> {
  const button = program.window.getByRole('button', { name: 'Restore' })
  await button.click()
  await button.waitFor({ state: 'detached' })
}

test('a new note opens by itself, with its text', async () => {
  await (await program.page('shell')).evaluate(() => globalThis.ruVadaze.newMarkdown())
  const text = (await program.page('markdown')).getByRole('textbox', { name: 'Text' })
  await text.click()
  await program.type('Never saved')
  const kept = (): string[] => program.keptFiles('markdown-unsaved').map(file => readFileSync(file, 'utf8'))
  await expect.poll(kept).toEqual([expect.stringContaining('Never saved')])
  await program.stop()

  program = await start()
  await (await program.page('markdown')).getByRole('textbox', { name: 'Text' }).getByText('Never saved').waitFor()
})

test('a document with changes and a new one are offered and open as they were', async () => {
  await program.open(path)
  await keep(await shows(1, 'As it was saved'), path, 'Changed since')
  await (await program.page('shell')).evaluate(() => globalThis.ruVadaze.newDoc())
  await keep(await shows(2, ''), null, 'Never saved')
  await program.stop()

  program = await start()
  await restore()
  await shows(1, 'Never saved')
  await program.open(path)
  await restore()
  const page = await shows(2, 'Changed since')
  // In a narrow window the assistant lies over the document, but not over what is said of it.
  await program.window.setViewportSize({ width: 800, height: 600 })
  await page.getByRole('button', { name: 'Assistant', exact: true }).click()
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByRole('status').getByText('Saved', { exact: true }).waitFor()
})
