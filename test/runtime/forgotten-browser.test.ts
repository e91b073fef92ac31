/*
 * Starts real headless browsers on temporary profile folders and checks that a killed one reports
 * SIGKILL as the failure in ended, which resolves and does not reject; the folder is removed only
 * after that.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { endForgotten, startBrowser } from '../../runtime/protocol'
import { removeFolder } from '../fakes/program'

test('a browser that hangs up is ended', async () => {
  const profileFolder = mkdtempSync(join(tmpdir(), 'forgotten-'))
  const { session, ended } = startBrowser({ profileFolder, isHeadless: true })
  // An address of 110 million characters makes the browser hang up, so the pending command must be
  // rejected and not wait forever.
  await expect(session.send('Target.createTarget', { url: `data:,${'x'.repeat(110_000_000)}` })).rejects.toThrow('gone')
  expect(await ended).toMatchObject({ failure: expect.stringContaining('SIGKILL') })
  await removeFolder(profileFolder)
})

test('a browser that its program has left behind makes room for the next one', async () => {
  const profileFolder = mkdtempSync(join(tmpdir(), 'forgotten-'))
  const forgotten = startBrowser({ profileFolder, isHeadless: true })
  await forgotten.session.send('Browser.getVersion')
  endForgotten(profileFolder)
  expect(await forgotten.ended).toMatchObject({ failure: expect.stringContaining('SIGKILL') })
  await removeFolder(profileFolder)
})
