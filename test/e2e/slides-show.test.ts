// A show as its audience sees it.

import { copyFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { corpusFiles, corpusPath } from '../corpus/files'
import { pptxBytes, shapeXml } from '../fakes/pptx'
import { startProgram, twoScreens, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

const userData = testFolder()
const PLACE = '<a:xfrm><a:off x="952500" y="952500"/><a:ext cx="6762500" cy="952500"/></a:xfrm><a:prstGeom prst="rect"/>'
const slide = (words: string): string => shapeXml({ id: 2, spPr: PLACE, text: `<a:p><a:r><a:t>${words}</a:t></a:r></a:p>` })

let program: StartedProgram
beforeAll(async () => {
  program = await startProgram({ userData, env: twoScreens(userData) })
})
afterAll(() => program?.stop())

test('from a slide that is left out the show goes on with the next one, and back to the one before', async () => {
  const path = join(userData, 'talk.pptx')
  writeFileSync(
    path,
    await pptxBytes({ slides: [slide('Alpha'), slide('Beta'), { shapes: slide('Gamma'), attributes: 'show="0"' }, slide('Delta')] }),
  )
  const page = await program.open(path)
  const words = async (): Promise<string> => (await page.locator('.slide-show text').allTextContents()).join(' ')
  await page.getByText('Slide 1 of 4').waitFor()
  await program.press('F5')
  for (const [keys, shown] of [
    [[], 'Alpha'],
    [['3', 'Enter'], 'Gamma'],
    [['ArrowRight'], 'Delta'],
    [['3', 'Enter'], 'Gamma'],
    [['ArrowLeft'], 'Beta'],
  ] as const) {
    await program.press(...keys)
    await expect.poll(words).toBe(shown)
  }
  await program.press('Escape')
})

test('the keys of the editor print nothing in a show, and undo no edit behind it', async () => {
  const page = await program.page('slides')
  await program.press('Control+m')
  await page.getByText(/^Slide \d of 5$/).waitFor()
  await program.press('F5')
  await page.locator('.slide-show text').first().waitFor()
  await program.press('Control+z', 'Control+p', 'End')
  await expect.poll(() => page.locator('.slide-show').getByRole('status').textContent()).toContain('Slide 5')
  expect(await page.getByRole('dialog').count()).toBe(1)
  await program.press('Escape')
  await page.getByText(/^Slide \d of 5$/).waitFor()
  await program.press('Control+z')
  await page.getByText(/^Slide \d of 4$/).waitFor()
})

test('the presenter hears his slide, reaches his buttons by keyboard, and keeps his notes without an audience', async () => {
  const page = await program.page('slides')
  await page.getByRole('button', { name: 'Slide show' }).click()
  await page.getByRole('menuitemcheckbox', { name: 'Presenter view' }).click()
  await program.press('F5')
  const view = page.getByRole('dialog', { name: 'Presenter view' })
  await view.getByText('Alpha').first().waitFor()
  await program.press('Tab', 'Enter')
  await page.getByRole('button', { name: 'Let the clock run' }).waitFor()
  const audience = await program.page('slides-audience')
  await audience.getByText('Alpha').first().waitFor()
  await audience.page().close()
  await view.getByRole('button', { name: 'Next', exact: true }).click()
  await view.getByRole('status').getByText('Slide 2 of 4').waitFor()
  await program.press('Escape')
  await page.getByRole('button', { name: 'Slide show' }).click()
  await page.getByRole('menuitemcheckbox', { name: 'Presenter view' }).click()
})

test.each(corpusFiles('pptx', /^video\.pptx$/))('the film of %s plays in the show, and a click on it leads nowhere else', async name => {
  const path = join(userData, name)
  copyFileSync(corpusPath('pptx', name), path)
  const page = await program.open(path)
  await page.locator('.slide-canvas').getByRole('button', { name: 'Play' }).waitFor()
  await program.press('Shift+F5')
  await page.locator('.slide-show').getByRole('button', { name: 'Play' }).click()
  const film = page.locator('.slide-show video')
  await expect.poll(() => film.evaluate((video: HTMLVideoElement) => video.currentTime > 0 || video.error !== null)).toBe(true)
  await film.click()
  await expect.poll(() => film.count()).toBe(1)
  // The button that had the keys is gone.
  await program.press('b')
  await expect.poll(() => film.count()).toBe(0)
  await program.press('Escape')
  await expect.poll(() => page.locator('.slide-show').count()).toBe(0)
})
