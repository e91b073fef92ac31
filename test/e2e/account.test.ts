// The sign-in in the real window: the code appears, the browser opens, the approval arrives; the server can be changed and tested.

import { chmodSync, mkdirSync, readFileSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { answerJson } from '../fakes/http-server'
import { startFakeLegalService, type FakeLegalService } from '../fakes/service'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

const folder = testFolder()
const userData = join(folder, 'user')
const commands = join(folder, 'commands')
/** Where the system's browser would have been. */
const opened = join(folder, 'opened')
let service: FakeLegalService
let other: FakeLegalService
let program: StartedProgram | undefined

beforeAll(async () => {
  ;[service, other] = await Promise.all([startFakeLegalService(), startFakeLegalService()])
  for (const path of [userData, commands]) mkdirSync(path)
  writeFileSync(opened, '')
  writeFileSync(join(commands, 'xdg-open'), `#!/bin/sh\necho "$1" >> '${opened}'\n`)
  // The system takes its time to tell the proxy; the first requests have to wait for it.
  writeFileSync(join(commands, 'gsettings'), '#!/bin/sh\nsleep 1.5\n')
  for (const path of [commands, join(commands, 'xdg-open'), join(commands, 'gsettings'), opened]) chmodSync(path, 0o777)
})

afterAll(async () => {
  await program?.stop()
  await Promise.all([service?.close(), other?.close()])
})

test('the user signs in by a code, asks the assistant, changes the server, and signs in there', async () => {
  service.devices.approvals.push(...Array(1000).fill('authorization_pending'))
  program = await startProgram({
    userData,
    env: { PATH: `${commands}:${process.env.PATH}` },
    settings: { kestroServerUrl: service.server.url },
  })
  const page = await program.page('shell')
  const entry = page.getByRole('button', { name: 'Settings' })
  const signIn = page.getByRole('dialog', { name: 'Confirm the sign-in in your browser' })

  await entry.click()
  await page.getByRole('button', { name: 'Sign in to Tarvon' }).last().click()
  await signIn.getByText('KX42-7QMP').waitFor()
  await expect.poll(() => readFileSync(opened, 'utf8')).toBe(`${service.server.url}/device?code=KX42-7QMP\n`)
  service.devices.approvals.length = 0
  await signIn.waitFor({ state: 'hidden' })
  await entry.getByText('ana.sousa').waitFor()
  expect(filesWith(userData, 'kestro_device_')).toEqual([])

  const [token] = service.devices.sessions.keys()
  service.routes.set('POST /api/office/ai/chat/completions', ({ headers }, response) =>
    answerJson(response, { choices: [{ message: { content: 'OK' } }] }, headers.authorization === `Bearer ${token}` ? 200 : 401),
  )
  await entry.click()
  await page.getByRole('button', { name: 'AI Model' }).click()
  await page.getByRole('button', { name: 'Test' }).click()
  await page.getByText('The assistant answers.').waitFor()

  await page.getByRole('button', { name: 'Account', exact: true }).click()
  const address = page.getByRole('textbox', { name: 'Tarvon server' })
  await address.fill('http://127.0.0.1:1')
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByText('No Tarvon server answers there.').waitFor()
  expect(service.devices.sessions.size).toBe(1)
  await address.fill(`${other.server.url}/app`)
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByText('Not signed in').waitFor()
  await expect.poll(() => address.inputValue()).toBe(other.server.url)
  await expect.poll(() => service.devices.sessions.size).toBe(0)

  await page.getByRole('button', { name: 'Sign in to Tarvon' }).last().click()
  await expect.poll(() => other.devices.sessions.size).toBe(1)
  await signIn.waitFor({ state: 'hidden' })
  await entry.click()
  await page.getByRole('button', { name: 'Sign out' }).click()
  await page.getByText('Not signed in').waitFor()
  await expect.poll(() => other.devices.sessions.size).toBe(0)
})

/** The token is protected by the system, or lies in no file at all. */
function filesWith(root: string, text: string): string[] {
  return readdirSync(root, { recursive: true, encoding: 'utf8' })
    .map(name => join(root, name))
    .filter(path => statSync(path, { throwIfNoEntry: false })?.isFile() && readFileSync(path).includes(text))
}
