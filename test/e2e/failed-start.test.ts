import { spawnSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { expect, test } from 'vitest'
import { activeBrand } from '../../common'
import { ROOT } from '../../tools/prepare.mjs'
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

test.runIf(process.platform === 'linux')('a computer without a display is told what is missing, in one sentence', () => {
  const { DISPLAY: _display, WAYLAND_DISPLAY: _wayland, DOVETRAIL_TEST: _test, ...env } = process.env
  const { status, stderr } = spawnSync(process.execPath, [join(ROOT, 'build/main/start.js')], {
    env: { ...env, HOME: userData, XDG_CONFIG_HOME: join(userData, 'no-display') },
    encoding: 'utf8',
  })
  expect([status, stderr.trimEnd().split('\n')]).toEqual([1, [expect.stringMatching(/^The program cannot start: There is no display/)]])
})
