import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { expect, test } from 'vitest'
import { activeBrand } from '../../common'
import { startAgain } from '../fakes/program'
import { readPort, runningProfile, untilThere } from '../fakes/steered-browser'
import { testFolder } from '../fakes/test-folder'

const userData = testFolder()

test('a program that cannot have its folder says so in a window', async () => {
  const [config, temporary] = ['config', 'temporary'].map(name => join(userData, name)) as [string, string]
  for (const folder of [config, temporary]) mkdirSync(folder)
  writeFileSync(join(config, activeBrand().userDataDirName), 'not a folder')
  const ended = startAgain({ userData, env: { TMPDIR: temporary } })
  const port = await untilThere(() => {
    const profile = runningProfile(temporary)
    return profile && readPort(profile)
  }, 'no message is shown')
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  const [page] = browser.contexts()[0]!.pages()
  await page!.getByRole('alertdialog', { name: 'The program could not start' }).getByText('EEXIST').waitFor()
  // The window may be gone before the click has been reported.
  await page!
    .getByRole('button', { name: 'OK' })
    .click()
    .catch(() => undefined)
  expect(await ended).toBe(1)
})
