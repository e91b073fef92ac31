// The firm's playbooks and the library in the real program: a copy takes over what changed in its source, is edited, and a colleague who
// was faster is not written over.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { startSignedIn, type SignedInProgram } from '../fakes/signed-in-program'

let signedIn: SignedInProgram | undefined
beforeAll(async () => void (signedIn = await startSignedIn()))
afterAll(() => signedIn?.stop())

test('a playbook follows its source, and keeps what a colleague has saved meanwhile', async () => {
  const { home, service } = signedIn!
  const stored = service.firm.playbooks.find(({ title }) => title === 'Supply: our terms')!
  const press = (name: string) => home.getByRole('button', { name, exact: true }).click()
  await press('Playbooks')
  await home.getByRole('button', { name: /Supply: our terms/ }).click()
  await press('See what changed')
  await press('Accept selected')
  await home.getByText('Your copy is up to date with rev. 2.').waitFor()
  expect(stored.versions.at(-1)!.map(({ id }) => id)).toEqual(['penalty', 'payment', 'disputes'])

  await press('Edit')
  await home.getByRole('region', { name: 'Payment' }).getByRole('textbox', { name: 'Norm' }).fill('Sixty days.')
  await press('Save')
  await home.getByText('Sixty days.').waitFor()
  await press('Edit')
  stored.versions.push(stored.versions.at(-1)!.slice(0, 1))
  await home.getByRole('textbox', { name: 'Name', exact: true }).fill('Mine alone')
  await press('Save')
  await press('Load the saved version')
  await home.getByRole('dialog').getByRole('button', { name: 'Load the saved version' }).click()
  await home.getByRole('heading', { name: 'Supply: our terms' }).waitFor()
  await home.getByText('1 rule').waitFor()

  await press('Library')
  await home.getByRole('searchbox').fill('cláusula penal')
  await press('Search')
  await home.getByText('Supremo Tribunal de Justiça').first().waitFor()
})
