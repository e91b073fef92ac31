// The assistant works on a presentation: the user looks on, sees what has changed, and can take it back as one.

import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BUILD_BRAND } from '../../common'
import { buildIfStale } from '../../tools/prepare.mjs'
import { startFakeProvider, type FakeProvider } from '../fakes/ai-provider'
import { pptxBytes, shapeXml } from '../fakes/pptx'
import { removeFolder, startProgram, type StartedProgram } from '../fakes/program'

const folder = mkdtempSync(join(tmpdir(), 'slides-assistant-test-'))
let provider: FakeProvider
let program: StartedProgram

beforeAll(async () => {
  buildIfStale()
  provider = await startFakeProvider()
  const userData = join(folder, 'config', BUILD_BRAND.userDataDirName)
  mkdirSync(userData, { recursive: true })
  const kestro = { apiKey: 'k', model: 'm', baseUrl: provider.server.url }
  writeFileSync(join(userData, 'ai-settings.json'), JSON.stringify({ provider: 'kestro', providers: { kestro } }))
  writeFileSync(join(folder, 'pitch.pptx'), await pptxBytes({ slides: [shapeXml({ id: 2 })] }))
  program = await startProgram({ userData: folder, env: { DOVETRAIL_LANG: 'en' }, arguments: ['pitch.pptx'] })
})

afterAll(async () => {
  await program?.stop()
  await provider?.server.close()
  await removeFolder(folder)
})

test('an answer makes slides while the user looks on, and is undone as a whole', async () => {
  const page = await program.page('slides')
  const words = (text: string) => [{ runs: [{ text, sizePt: 40 }] }]
  const make = (text: string) => ({
    id: text,
    name: 'make_slide',
    input: { page: { elements: [{ type: 'text', x: 100, y: 100, w: 900, h: 200, paragraphs: words(text) }] } },
  })
  await page.getByRole('button', { name: 'Assistant' }).click()
  const question = page.getByRole('textbox', { name: 'Ask about this document' })
  provider.sayInTurn({ toolCalls: [make('Where we stand'), make('What it costs')] }, { text: ['Two slides are ready.'] })
  await question.fill('Make two slides')
  await question.press('Enter')
  await page.getByText('Changed 2 slides').waitFor()
  await page.getByText('Slide 3 of 3').waitFor()
  await expect.poll(async () => (await page.locator('.slide-canvas text').allTextContents()).join(' ')).toContain('What it costs')

  // An answer that goes on leaves the deck to the assistant, until the user stops it.
  provider.say({ toolCalls: [make('More')] }, { paceMs: 100 })
  await question.fill('Make many slides')
  await question.press('Enter')
  await page.getByText('The assistant is changing the deck').waitFor()
  await page.getByRole('button', { name: 'New slide', exact: true }).click()
  await page.getByText('Not possible: The assistant is changing the deck').waitFor()
  await page.getByRole('status').getByRole('button', { name: 'Stop' }).click()
  await page.getByText('You stopped this answer.').waitFor()

  // Later work would go as well.
  await page.getByRole('button', { name: 'Undo this answer' }).first().click()
  await page.getByRole('dialog').getByRole('button', { name: 'Undo this answer' }).click()
  await page.getByText('This answer is undone.').waitFor()
  await page.getByText('Slide 1 of 1').waitFor()
})

test('what is drawn in a show stays on its slide if the user wants it', async () => {
  const page = await program.page('slides')
  const { keyboard, mouse } = program.window
  const count = () => page.locator('.slide-canvas [data-node]').count()
  const before = await count()
  await keyboard.press('F5')
  await page.locator('.slide-show .painted-slide svg').waitFor()
  await keyboard.press('p')
  await mouse.move(300, 300)
  await mouse.down()
  await mouse.move(500, 400, { steps: 8 })
  await mouse.up()
  await keyboard.press('Escape')
  await page.getByRole('dialog').getByRole('button', { name: 'Keep' }).click()
  await expect.poll(count).toBe(before + 1)
})
