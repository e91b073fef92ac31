// The firm's playbooks and the library in the real program: a copy takes over what changed in its source, is edited, and a colleague who
// was faster is not written over.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { docxBytes } from '../fakes/docx'
import { startSignedIn, type SignedInProgram } from '../fakes/signed-in-program'
import { testFolder } from '../fakes/test-folder'

const p = (words: string): string => `<w:p><w:r><w:t>${words}</w:t></w:r></w:p>`
let signedIn: SignedInProgram | undefined
beforeAll(async () => void (signedIn = await startSignedIn()))
afterAll(() => signedIn?.stop())

test('what a playbook finds stands beside its clause, and a press puts the fix into the text as a tracked change', async () => {
  const { program, service } = signedIn!
  const playbook = service.firm.playbooks.find(({ title }) => title === 'Supply: our terms')!
  const say = (...deltas: object[]): string =>
    `${deltas.map(delta => `data: ${JSON.stringify({ choices: [{ index: 0, delta }] })}\n\n`).join('')}data: [DONE]\n\n`
  const call = { index: 0, id: '1', type: 'function', function: { name: 'review_contract', arguments: `{"playbook_id":${playbook.id}}` } }
  const fix = (old: string): string => say({ content: JSON.stringify([{ old, new: 'up to a tenth of the price' }]) })
  // The first one cannot be read, the next names words that are not there, and the model hears of both.
  const fixes = [say({ content: '[{"old": "without "limit""}]' }), fix('without any limit'), fix('without limit')]
  const answers = [say({ tool_calls: [call] }), say({ content: 'Two deviations.' }), ...fixes]
  service.routes.set('POST /api/office/ai/chat/completions', (_, response) => {
    response.writeHead(200, { 'Content-Type': 'text/event-stream' }).end(answers.shift())
  })
  const path = join(testFolder(), 'Supply.docx')
  writeFileSync(path, await docxBytes(p('Goods come by ship.') + p('The penalty for late delivery is due without limit.')))
  const page = await program.open(path)
  await page.getByRole('button', { name: 'Assistant' }).click()
  await page.getByRole('textbox', { name: 'Ask about this document' }).fill('Review it')
  await program.press('Enter')

  const beside = page.getByRole('region', { name: 'Changes and comments' })
  const states = () => service.firm.reviews.at(-1)!.findings!.map(({ ruleId, state }) => `${ruleId} ${state}`)
  await beside.getByText('Payment').waitFor()
  await beside.getByRole('button', { name: 'Dismiss' }).click()
  await expect.poll(states).toContain('payment dismissed')
  await beside.getByText('Penalty for late delivery').waitFor()
  await beside.getByRole('button', { name: 'Put into the text' }).click()
  await page.locator('.inserted', { hasText: 'up to a tenth of the price' }).waitFor()
  await expect.poll(states).toContain('penalty applied')
})

test('a playbook follows its source, and keeps what a colleague has saved meanwhile', async () => {
  const { home, service } = signedIn!
  const stored = service.firm.playbooks.find(({ title }) => title === 'Supply: our terms')!
  const press = (name: string) => home.getByRole('button', { name, exact: true }).click()
  await home.getByRole('button', { name: 'Tarvon Office (beta)' }).last().click()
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
