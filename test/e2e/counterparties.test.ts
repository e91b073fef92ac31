// A company in the real window: looked up, checked while the user watches, and its report saved into a project of the service.

import { chmodSync, existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'
import { startFakeLegalService, type FakeLegalService } from '../fakes/service'
import { fillExampleFirm } from '../fakes/service/example-firm'

const userData = testFolder()
let service: FakeLegalService
let program: StartedProgram | undefined

beforeAll(async () => {
  service = await startFakeLegalService()
  await fillExampleFirm(service.firm)
  service.firm.subjects.length = 0
  // The system's browser, in which the sign-in is approved at once.
  writeFileSync(join(userData, 'xdg-open'), '#!/bin/sh\n')
  chmodSync(join(userData, 'xdg-open'), 0o777)
})

afterAll(async () => {
  await program?.stop()
  await service?.close()
})

test('a company is looked up and checked, and its report goes into a project', async () => {
  const settings = { kestroServerUrl: service.server.url }
  program = await startProgram({ userData, settings, env: { PATH: `${userData}:${process.env.PATH}` } })
  const page = await program.page('shell')
  await page.getByRole('button', { name: 'Counterparties' }).click()
  // The one beside the folders leads to the settings.
  const hint = page.getByText('Sign in to check counterparties through Tarvon.')
  await hint.locator('..').getByRole('button', { name: 'Sign in to Tarvon' }).click()

  const field = page.getByRole('textbox', { name: 'Company or sole trader' })
  await field.waitFor()
  await page.getByRole('button', { name: 'Library' }).click()
  // He types as soon as he has chosen the section.
  await page.getByRole('button', { name: 'Counterparties' }).click()
  await program.type('NIF 509 123 473')
  await expect.poll(() => field.inputValue()).toBe('NIF 509 123 473')
  await page.getByRole('button', { name: 'Find' }).click()
  await page.getByRole('button', { name: 'Check', exact: true }).click()
  await page.getByRole('heading', { name: 'Lusitânia Têxteis, S.A.', level: 1 }).waitFor()
  // The checks go on at the service, and the dossier grows by itself.
  await page.getByRole('region', { name: 'Result' }).getByText('Impeditivo').waitFor()
  await page.getByRole('region', { name: 'Flags' }).getByText('Declaração de insolvência').waitFor()

  await page.getByRole('button', { name: 'Download PDF' }).click()
  await program.enterPath('report.pdf')
  await page.getByRole('combobox', { name: 'Matter' }).click()
  await page.getByRole('option', { name: 'Arrendamento da Rua da Fábrica' }).click()
  await page.getByRole('button', { name: 'Attach' }).click()
  await page.getByText('Report attached to the matter').waitFor()

  await expect.poll(() => existsSync(join(userData, 'report.pdf'))).toBe(true)
  const matter = service.firm.projects.find(({ name }) => name === 'Arrendamento da Rua da Fábrica')!
  const attached = service.firm.documents.filter(({ projectUuid }) => projectUuid === matter.uuid).map(({ name }) => name)
  expect(attached).toContain('report.pdf')
})
