import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { expect, test } from 'vitest'
import { activeBrand } from '../../common'
import { buildIfStale } from '../../tools/prepare.mjs'
import { readPort, removeFolder, runningProfile, startAgain, untilThere } from '../fakes/program'

test('a program that cannot have its folder says so in a window', async () => {
  buildIfStale()
  const userData = mkdtempSync(join(tmpdir(), 'failed-start-test-'))
  const [config, temporary] = ['config', 'temporary'].map(name => join(userData, name)) as [string, string]
  for (const folder of [config, temporary]) mkdirSync(folder)
  writeFileSync(join(config, activeBrand().userDataDirName), 'not a folder')
  const ended = startAgain({ userData, env: { DOVETRAIL_LANG: 'en', TMPDIR: temporary } })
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
  await removeFolder(userData)
})
