/*
 * Runs the playbook functions through a real client against a fake service that starts with
 * example playbooks, opened anew for each test. The tests follow a playbook from saving to
 * removal, then look at copies and their sources, foreign law, drafts, failure codes, a change of
 * user and key rates. Calls give either a value or a code: `valueOf` unwraps the first, and
 * `failure` builds the second for comparison.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { playbookInput } from '../../../common/service-input'
import { answerJson } from '../../../test/fakes/http-server'
import { openServiceDesk, type ServiceDesk } from '../../../test/fakes/service-desk'
import { addExamplePlaybooks } from '../../../test/fakes/service/example-playbooks'
import {
  acceptPlaybookSource,
  draftPlaybook,
  getPlaybook,
  keyRates,
  listPlaybooks,
  listReviewTasks,
  playbookSourceDiff,
  removePlaybook,
  reviewTask,
  savePlaybook,
  setFindingState,
  startReview,
  updatePlaybook,
} from '.'

let desk: ServiceDesk

beforeEach(async () => {
  desk = await openServiceDesk()
  addExamplePlaybooks(desk.service.firm)
})
afterEach(() => desk.close())

const failure = (code: string, message: string | null = null) => ({ ok: false, code, message })

/** Of a playbook that the user may see, by its title. */
function idOf(title: string): number {
  // Throws when no playbook has the title, so a misspelt title fails at once.
  return desk.service.firm.playbooks.find(playbook => playbook.title === title)!.id
}

async function valueOf<Value>(answer: Promise<{ ok: true; value: Value } | { ok: false; code: string }>): Promise<Value> {
  const result = await answer
  // Throws the code, so that a failed call shows its reason in the test's output.
  if (!result.ok) throw new Error(result.code)
  return result.value
}

test('a playbook is written, changed, reviewed with and removed', async () => {
  const { client } = desk
  const rule = { id: 'r1', title: 'Warranty', position: 'Two years.', redLine: 'no warranty', severity: 'critical' }
  // The input is wrong in places on purpose: the unknown severity 'critical' becomes 'medium', the
  // missing fallback becomes null, and the scope 'Organization' ends as 'personal'.
  const saved = await valueOf(savePlaybook(client, playbookInput({ title: 'Works', rules: [rule], scope: 'Organization' })))
  expect(saved).toMatchObject({ scope: 'personal', version: 1, rules: [{ severity: 'medium', fallback: null }] })

  // The change expects version 1. The first update finds it and makes version 2; sending the same
  // change again still expects 1 and is a conflict.
  const change = playbookInput({ ...saved, title: 'Building works', expectedVersion: saved.version })
  expect((await valueOf(updatePlaybook(client, saved.id, change))).version).toBe(2)
  expect(await updatePlaybook(client, saved.id, change)).toEqual(failure('conflict'))

  const contract = { playbookId: saved.id, text: '1. Warranty\nThere is no warranty.', documentName: 'Works.docx' }
  const begun = await valueOf(startReview(client, contract))
  // The first review is still under way, so the same request is turned down instead of starting
  // another.
  expect(await startReview(client, contract)).toEqual(failure('running'))
  // `startReview` returns before the review is done, so its task is asked for until it reads
  // 'completed'.
  await expect.poll(async () => (await valueOf(reviewTask(client, begun.id))).status).toBe('completed')
  const [task] = await valueOf(listReviewTasks(client, 30))
  // The contract denies any warranty, which the playbook's only rule names as its red line: hence
  // one redline and nothing else.
  expect([task!.documentName, task!.summary]).toEqual(['Works.docx', { redline: 1, deviation: 0, ok: 0 }])
  expect((await valueOf(setFindingState(client, begun.id, 'r1', 'applied'))).findings![0]!.state).toBe('applied')
  // Skipping the only rule leaves nothing to review by.
  expect(await startReview(client, { ...contract, skipRuleIds: ['r1'] })).toEqual(failure('empty'))

  expect(await removePlaybook(client, saved.id)).toEqual({ ok: true, value: true })
  expect(await getPlaybook(client, saved.id)).toEqual(failure('not-found'))
})

test('a copy takes over what the user chose of its source', async () => {
  const id = idOf('Supply: our terms')
  const { source, changes } = await valueOf(playbookSourceDiff(desk.client, id))
  // The copy was made from version 1 of a source that is now at version 2.
  expect([source.version, source.currentVersion]).toEqual([1, 2])
  expect(changes.map(({ ruleId, kind, conflict }) => [ruleId, kind, conflict])).toEqual([
    ['penalty', 'changed', true],
    ['disputes', 'added', false],
  ])
  // Only 'disputes' is accepted. It is added at the end, 'penalty' stays in its place, and the
  // copy counts as being at version 2 although one change was left out.
  const copy = await valueOf(acceptPlaybookSource(desk.client, id, ['disputes']))
  expect([copy.rules.map(rule => rule.id), copy.source!.version]).toEqual([['penalty', 'payment', 'disputes'], 2])
})

test('playbooks for the law of another country are neither listed nor opened', async () => {
  const foreign = idOf('Поставка: покупатель')
  const listed = await valueOf(listPlaybooks(desk.client))
  expect(listed.map(({ title }) => title)).toEqual(['Supply: the buyer', 'Supply: our terms', 'Confidentiality'])
  expect(await getPlaybook(desk.client, foreign)).toEqual(failure('not-found'))
  // Knowing the id does not help: starting a review with it is answered just like opening it.
  expect(await startReview(desk.client, { playbookId: foreign, text: 'x', documentName: '' })).toEqual(failure('not-found'))
  // It names no country, and so serves every one.
  expect((await getPlaybook(desk.client, idOf('Confidentiality'))).ok).toBe(true)
})

test('a contract becomes the draft of a playbook', async () => {
  const draft = await valueOf(
    draftPlaybook(desk.client, { text: '1. Price\nTen.\n2. Term\nA year.', documentName: 'Lease', side: 'Tenant' }),
  )
  // The headings of the numbered clauses become the titles of the rules, in the order of the text.
  expect(draft.rules.map(({ title }) => title)).toEqual(['Price', 'Term'])
})

test('each failure has a code of its own', async () => {
  const route = 'GET /api/office/playbooks/:id'
  const id = idOf('Confidentiality')
  // The order matters at the end: after the 401 the client has no token, so the last 'broken'
  // gives 'signed-out' where the earlier one gave 'offline'. The same status can mean different
  // things: 403 and 429 are told apart by the service's code, and have a meaning of their own
  // without one. An unknown code with 400 gives 'failed' and is kept in the message.
  for (const [fault, expected] of [
    [{ status: 403, code: 'no_organization' }, failure('no-organization')],
    [{ status: 403, code: 'insufficient_scope' }, failure('reauthorize')],
    [{ status: 403 }, failure('read-only')],
    [{ status: 429, code: 'rate_limited' }, failure('busy')],
    [{ status: 429 }, failure('limit')],
    [{ status: 400, code: 'text_too_long' }, failure('too-long')],
    [{ status: 400, code: 'odd' }, failure('failed', 'http 400 (odd)')],
    [{ status: 503 }, failure('unavailable')],
    ['broken', failure('offline')],
    ['cut', failure('offline')],
    [{ status: 401 }, failure('signed-out')],
    // The refused token is gone by now.
    ['broken', failure('signed-out')],
  ] as const) {
    // Each round replaces the fault of the round before on the same route. The text given to
    // `expect` names the fault that was being tried.
    desk.service.faults.set(route, fault)
    expect(await getPlaybook(desk.client, id), JSON.stringify(fault)).toEqual(expected)
  }
})

test('what was asked by one user is not answered to the next', async () => {
  // The other user signs in while the request is on its way, before the answer is written. The
  // answer itself is well formed, so only the change of user can be the reason for dropping it.
  desk.service.routes.set('GET /api/office/playbooks/1', async (_, response) => {
    await desk.signIn({ id: 8 })
    answerJson(response, { playbook: { id: 1, title: 'Of the first user' } })
  })
  expect(await getPlaybook(desk.client, 1)).toEqual(failure('signed-out'))
})

test('editors use their own key rates when the service has none', async () => {
  // The empty object matches any second rate, but the list must have exactly two.
  expect(await keyRates(desk.client)).toMatchObject({ rates: [{ percent: 4.15 }, {}] })
  // Keeps the expected warning out of the test's output and counts it: a failed request gives null
  // and one warning, not an exception.
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  desk.service.faults.set('GET /api/office/reference/key-rates', 'broken')
  expect(await keyRates(desk.client)).toBeNull()
  expect(warn).toHaveBeenCalledOnce()
  warn.mockRestore()
})
