import { spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { activeBrand } from '../../common'
import { ROOT } from '../../tools/prepare.mjs'
import { startAgain } from '../fakes/program'
import { PATIENCE_MS, connected, readPort, runningProfile, untilThere } from '../fakes/steered-browser'
import { testFolder } from '../fakes/test-folder'

const userData = testFolder()

async function windowOf(folder: string): Promise<Page> {
  const port = await untilThere(() => {
    const profile = runningProfile(folder)
    return profile === undefined ? undefined : readPort(profile)
  }, 'no window opens')
  const browser = await connected(port)
  return untilThere(() => browser.contexts()[0]!.pages()[0], 'no window opens')
}

/** Whoever connects to the browser while its page loads may wait for that for ever, so he connects again. */
async function windowWith(folder: string, title: string, text: string): Promise<Page> {
  for (let timeout = 5_000; ; timeout *= 2) {
    const window = await windowOf(folder)
    const message = window.getByRole('alertdialog', { name: title }).getByText(text)
    try {
      await message.waitFor({ timeout })
      return window
    } catch (error) {
      if (timeout > PATIENCE_MS) throw error
      await window.context().browser()!.close()
    }
  }
}

/** The window may be gone before the click has been reported. */
async function confirm(window: Page): Promise<void> {
  const button = window.getByRole('button', { name: 'OK' })
  await button.click().catch(() => undefined)
}

const [config, temporary] = ['config', 'temporary'].map(name => join(userData, name)) as [string, string]
const ownFolder = join(config, activeBrand().userDataDirName)
const start = (): Promise<number | null> => startAgain({ userData, env: { TMPDIR: temporary } })
beforeEach(() => {
  for (const folder of [config, temporary]) {
    rmSync(folder, { recursive: true, force: true })
    mkdirSync(folder)
  }
})

test('a program that cannot have its folder runs all the same, and says what it does not keep', async () => {
  writeFileSync(ownFolder, 'not a folder')
  const ended = start()
  const window = await windowWith(temporary, 'The program cannot write to its own folder', ownFolder)
  const session = await window.context().browser()!.newBrowserCDPSession()
  await session.send('Browser.close').catch(() => undefined)
  await ended
})

test('a start that waits in vain for the end of another says so in a window', async () => {
  mkdirSync(ownFolder)
  const ending = createServer(socket => socket.destroy()).listen(join(ownFolder, 'lock'))
  await once(ending, 'listening')
  const ended = start()
  const window = await windowWith(temporary, 'The program could not start', 'The program is still closing')
  await confirm(window)
  expect(await ended).toBe(1)
  ending.close()
})

test.runIf(process.platform === 'linux')(
  'what keeps the browser from starting is told in its own words, and in a window if one opens elsewhere',
  async () => {
    const browser = join(userData, 'browser')
    const advice = 'Please remove what lies in the folder.'
    const complaint = `echo '[7:7:0102/030405.6:FATAL:profile.cc(128)] ${advice}' >&2; exit 1`
    const real = '$(command -v /usr/lib/chromium/chromium chromium google-chrome | head -1)'
    writeFileSync(browser, `#!/bin/sh\ncase "$*" in *'dir=${config}'*) ${complaint};; esac\nexec "${real}" "$@"\n`, { mode: 0o755 })
    const ended = startAgain({ userData, env: { TMPDIR: temporary, DOVETRAIL_BROWSER: browser } })
    const window = await windowWith(temporary, 'The program could not start', advice)
    await confirm(window)
    expect(await ended).toBe(1)

    writeFileSync(browser, `#!/bin/sh\n${complaint}\n`)
    const { status, stderr } = spawnSync(process.execPath, [join(ROOT, 'build/main/start.js')], {
      env: { ...process.env, HOME: userData, XDG_CONFIG_HOME: config, TMPDIR: temporary, DOVETRAIL_TEST: '1', DOVETRAIL_BROWSER: browser },
      encoding: 'utf8',
    })
    expect([status, stderr.trimEnd().split('\n')]).toEqual([1, [expect.stringMatching(`^The program cannot start: .*${advice}$`)]])
  },
)

test.runIf(process.platform === 'linux')('a computer without a display is told what is missing, in one sentence', () => {
  const { DISPLAY: _display, WAYLAND_DISPLAY: _wayland, DOVETRAIL_TEST: _test, ...env } = process.env
  const { status, stderr } = spawnSync(process.execPath, [join(ROOT, 'build/main/start.js')], {
    env: { ...env, HOME: userData, XDG_CONFIG_HOME: join(userData, 'no-display') },
    encoding: 'utf8',
  })
  expect([status, stderr.trimEnd().split('\n')]).toEqual([1, [expect.stringMatching(/^The program cannot start: There is no display/)]])
})
