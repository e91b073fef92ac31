// @vitest-environment happy-dom

import { expect, test, vi } from 'vitest'
import type { AssistantApi } from '../../bridge'
import { serviceTools } from './service-tools'

/**
 * Runs single tools of `serviceTools` against a bridge that has only the calls a test gives it,
 * and checks what they return, what they throw and what they sent. `run` finds the tool by its
 * name and gives it a small lease as the open document. The spy `say` is shared by all runs and
 * not reset, which holds as long as only the test of the draft's progress makes a tool call it.
 */
const say = vi.fn()

function run(name: string, input: Record<string, unknown>, given: Partial<AssistantApi>, stopping = new AbortController()) {
  // `draft_long_document` listens for progress before it starts, and needs a function back that
  // ends the listening; a test can put its own in place of this one.
  const api = { onDraftingProgress: () => () => undefined, ...given }
  const agreed = 'A penalty is due without limit.'
  // The two texts differ, so that a test can tell which of them a tool has sent.
  const document = { name: 'Lease.docx', readText: () => `${agreed}\nComments: too much!`, readAgreed: () => agreed }
  const tool = serviceTools({ api: api as AssistantApi, document, t: key => key }).find(found => found.name === name)!
  return tool.run(input, { stopped: stopping.signal, stop: () => stopping.abort(), say, waitForUser: async () => undefined })
}

test('a review is followed to its end, and a refusal tells the model what to do', async () => {
  // The review sleeps between its looks; with fake timers that takes no time.
  vi.useFakeTimers()
  const task = (status: string) => ({ ok: true, value: { id: 4, status, findings: [] } }) as never
  const api = {
    reviewText: vi.fn(async () => task('queued')),
    reviewResult: vi
      .fn(async () => task('running'))
      .mockResolvedValueOnce({ ok: false, code: 'offline', message: null } as never)
      .mockResolvedValueOnce(task('completed')),
  }
  const reviewed = run('review_contract', { playbook_id: 7 }, api)
  await vi.runAllTimersAsync()
  expect(JSON.parse(await reviewed)).toMatchObject({ status: 'completed' })
  // The comment in the document is not sent, only the agreed text.
  expect(api.reviewText).toHaveBeenCalledWith({ playbookId: 7, text: 'A penalty is due without limit.', documentName: 'Lease.docx' })
  // The first look fails as offline and is passed over, the second finds the review completed. The
  // default answer "running" is not reached.
  expect(api.reviewResult).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
  const refused = async () => ({ ok: false, code: 'limit', message: null }) as const
  await expect(run('review_contract', {}, { reviewText: refused })).rejects.toThrow('The user’s plan is used up; tell him')
})

test('a document outside of all matters has none to search', async () => {
  await expect(run('search_matter', { query: 'rent' }, { tabProject: async () => null })).rejects.toThrow('belongs to no matter')
})

test('nobody waits for the service once the answer is stopped, and its work is cancelled', async () => {
  const cancelDrafting = vi.fn(async () => undefined)
  // Never settles, so only the stop can end the call.
  const startDrafting = vi.fn(() => new Promise<never>(() => undefined))
  const stopping = new AbortController()
  const drafted = run('draft_long_document', { instructions: 'A claim' }, { startDrafting, cancelDrafting }, stopping)
  stopping.abort()
  await expect(drafted).rejects.toThrow('stopped')
  // The second argument of `startDrafting` is the token, and exactly this one must be cancelled,
  // once.
  expect(cancelDrafting.mock.calls).toEqual([[(startDrafting.mock.calls[0] as unknown[])[1]]])
})

test('a draft tells which part is being written', async () => {
  const listeners = new Set<Parameters<AssistantApi['onDraftingProgress']>[0]>()
  const onDraftingProgress: AssistantApi['onDraftingProgress'] = listener => {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  }
  const startDrafting = async (_wish: unknown, token?: string) => {
    const progress = { taskId: 1, stage: 'writing', currentHeading: 'Rent', sectionsDone: 1, sectionsTotal: 3 }
    // Each listener hears of a foreign draft first and then of its own; only the second may reach
    // `say`.
    for (const listener of listeners) for (const told of ['another', token]) listener({ ...progress, token: told! })
    return { outcome: 'completed', taskId: 1, documentId: 'd', isOpen: true } as const
  }
  await run('draft_long_document', { instructions: 'A lease' }, { onDraftingProgress, startDrafting })
  // `t` gives back the bare key, hence no heading here. No listener may be left once the draft is
  // done.
  expect([say.mock.calls, listeners.size]).toEqual([[['draftingPart']], 0])
})

test('interest follows the reference rates, and its table becomes a document', async () => {
  // One point above the reference gives 6 % for 1 to 5 June and 5 % for 6 to 10 June, both ends
  // counted: 36,500 × 6 % × 5 / 365 = 30 and 36,500 × 5 % × 5 / 365 = 25, together 55.
  const keyRates = async () => ({
    rates: [
      { from: '2026-06-06', percent: 4 },
      { from: '2026-01-01', percent: 5 },
    ],
  })
  const createDocument = vi.fn(async () => ({ ok: true }) as const)
  const annex = { title: 'Interest', headings: ['From', 'To', 'Days', 'Owed', 'Rate', 'Interest'] }
  const input = { amount: 36_500, from: '2026-06-01', to: '2026-06-10', points_above_reference: 1, annex }
  const answer = await run('calculate_interest', input, { keyRates, createDocument, tabProject: async () => null })
  expect(answer).toContain('"total":55')
  expect(JSON.stringify(createDocument.mock.calls)).toMatch(/<td>5<\/td><td>36,500.00<\/td><td>6 %<\/td><td>30.00<\/td>/)
  // The sum of the rows stands above what can be asked for, so that both can be checked.
  await run('calculate_interest', { ...input, percent_a_day: 1, most_percent: 5 }, { createDocument, tabProject: async () => null })
  // One percent a day for ten days is 3,650, and the cap of 5 % of 36,500 is 1,825. No reference
  // rates are given to this run.
  expect(JSON.stringify(createDocument.mock.lastCall)).toMatch(/Σ<\/th><th>3,650.00<.*<th>36,500.00<\/th><th>≤ 5 %<\/th><th>1,825.00</)
  for (const name of ['calculate_interest', 'interest_rates']) {
    await expect(run(name, input, { keyRates: async () => null })).rejects.toThrow('Ask the user for the rate')
  }
})
