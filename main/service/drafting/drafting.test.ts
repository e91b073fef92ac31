/*
 * Runs the drafting and library functions through a real client against the fake service desk, and
 * compares what they return with what the service was made to answer. The helper `draft` stands in
 * for waiting: each pause is noted in `waits` and moves a mocked clock, so a task that runs out
 * its 45 minutes ends at once. Reported progress gathers in `told`. Desk, clock and both lists
 * begin anew before each test, but are shared by the drafts within one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { draftingStartInput, librarySearchInput } from '../../../common/service-input'
import { answerJson } from '../../../test/fakes/http-server'
import { addDocument } from '../../../test/fakes/service'
import { openServiceDesk, type ServiceDesk } from '../../../test/fakes/service-desk'
import type { DraftingProgress } from '../records/drafting'
import { cancelDrafting, chatDigest, listStructureTemplates, searchLibrary, startDrafting } from '.'

const UUID = '0f8fad5b-d9cb-469f-a165-70867728950e'
/**
 * Faults are set on this route, which every look at a running task reads.
 */
const READ_TASK = 'GET /api/office/drafting/tasks/:id'

let desk: ServiceDesk
let told: DraftingProgress[]
let waits: number[]

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  // The clock stands at 0 until a pause moves it, so time limits depend on the number of pauses
  // and not on the speed of the machine.
  vi.spyOn(Date, 'now').mockReturnValue(0)
  desk = await openServiceDesk()
  told = []
  waits = []
})
afterEach(() => {
  vi.restoreAllMocks()
  return desk.close()
})

/** Only waiting moves the clock. */
const draft = (instructions: string, options = {}, wait = async () => {}, cancelled?: AbortSignal) =>
  startDrafting(
    desk.client,
    draftingStartInput({ instructions, ...options }),
    progress => told.push(progress),
    cancelled,
    async delayMs => {
      waits.push(delayMs)
      // Reads the mocked time and adds to it: 1080 pauses of 2500 ms make the 45 minutes.
      vi.mocked(Date.now).mockReturnValue(Date.now() + delayMs)
      // Runs between two looks, after the clock has moved, so a test can act in the middle of a
      // draft.
      await wait()
    },
  )

test('a draft is followed to its document, over weak moments of the connection, and can ask back', async () => {
  const asks = await draft('Lease for whom?')
  expect(asks).toMatchObject({ outcome: 'awaiting_input', questions: [{ id: 'parties' }] })
  const { taskId } = asks as { taskId: number }
  // Two reads of the task break, and the draft must complete all the same.
  desk.service.faults.set(READ_TASK, 'broken', 2)
  const done = await draft('For Rui.', { continueTaskId: taskId })
  const { uuid } = desk.service.firm.documents[0]!
  expect(done).toEqual({ outcome: 'completed', taskId, name: 'Minuta.docx', documentId: uuid })
  // A set keeps the order of first appearance, so repeated looks at one stage count once. Both
  // drafts are in it, the one that asked and the one that went on.
  expect([...new Set(told.map(({ stage }) => stage))]).toEqual([
    'skeleton',
    'planning',
    'awaiting_input',
    'writing',
    'verifying',
    'assembling',
    'completed',
  ])
  // One value in the set means that the pause stayed at 2500 ms, after the broken reads too.
  expect([told.at(-1), new Set(waits)]).toMatchObject([
    { taskId, sectionsDone: 3, sectionsTotal: 3, documentKind: 'contract' },
    new Set([2500]),
  ])
})

test('whatever ends a draft otherwise is told in words', async () => {
  // Gives back a function, because the route may be set only after the loop has cleared those of
  // the row before.
  const task = (fields: object) => () =>
    desk.service.routes.set('GET /api/office/drafting/tasks/1001', (_, response) => answerJson(response, { task: { id: 1001, ...fields } }))
  const failed = (error: string) => ({ outcome: 'failed', taskId: 1001, error })
  for (const [prepare, outcome] of [
    [task({ stage: 'completed' }), failed('the task completed without a document')],
    [task({ stage: 'completed', result: { uuid: UUID, pages: 3 } }), { outcome: 'completed', taskId: 1001, documentId: UUID, pages: 3 }],
    [task({ stage: 'failed' }), failed('the pipeline failed')],
    [task({ stage: 'failed', error: 'no sources' }), failed('no sources')],
    [task({ stage: 'resting' }), failed('unknown task stage "resting"')],
    [task({ stage: 'writing' }), failed('the task took too long; it may still finish on the server')],
    [() => desk.service.faults.set(READ_TASK, { status: 404, code: 'gone' }), failed('could not read the task: http 404 (gone)')],
    [() => desk.service.faults.set(READ_TASK, { status: 502 }), failed('could not read the task: http 502')],
  ] as const) {
    desk.service.firm.drafts.length = 0
    // The new task must get the id for which the rows have set their answers, 1001.
    vi.spyOn(desk.service.firm, 'newId').mockReturnValueOnce(1001)
    desk.service.routes.clear()
    prepare()
    expect(await draft('Lease')).toEqual(outcome)
  }
  // The start itself is refused here, and the outcome still names the task that was to be
  // continued.
  expect(await draft('', { continueTaskId: 42 })).toEqual({ outcome: 'failed', taskId: 42, error: 'http 400 (bad_request)' })
  desk.service.devices.sessions.clear()
  // The service refuses the first call with 401; at the second the client already counts as signed
  // out. No task was begun or named, hence null.
  expect(await draft('Lease')).toEqual({ outcome: 'failed', taskId: null, error: 'http 401 (invalid_token)' })
  expect(await draft('Lease')).toEqual({ outcome: 'failed', taskId: null, error: 'signed-out' })
})

test('a cancelled draft ends as such', async () => {
  const outcome = await draft('Lease', {}, async () => {
    // Cancels after the second look, so it is the third that finds the task ended.
    if (told.length === 2) expect(await cancelDrafting(desk.client, told[0]!.taskId)).toBe(true)
  })
  expect(outcome).toMatchObject({ outcome: 'cancelled' })
  // The task has ended by now, and there is nothing left to cancel.
  expect(await cancelDrafting(desk.client, told[0]!.taskId)).toBe(false)
  const cancelling = new AbortController()
  // A turn of the event loop in each pause lets the cancelling request get through between the
  // looks.
  const cancelled = draft('Lease', {}, () => new Promise(setImmediate), cancelling.signal)
  // Comes before the service has answered the start, so the signal is already aborted when the
  // task id becomes known.
  cancelling.abort()
  expect(await cancelled).toMatchObject({ outcome: 'cancelled' })
})

test('precedents and chats are found, and a refusal has its code', async () => {
  const { firm, faults } = desk.service
  await addDocument(firm, firm.users[0]!, { name: 'Loss of profit.md', bytes: Buffer.from('ten percent') })
  expect(await searchLibrary(desk.client, librarySearchInput({ query: 'loss of profit', limit: 50 }))).toMatchObject({
    ok: true,
    value: {
      hits: [{ title: 'Loss of profit.md', address: `${desk.service.server.url}/library/document/${firm.documents[0]!.uuid}` }],
      clauses: [{ clauseType: 'Limitation of liability', address: expect.stringContaining('/library/document/') }],
    },
  })
  const chats = [{ id: 1, title: 'Rent', summary: '', updatedAt: '' }]
  firm.projects.push({ uuid: UUID, name: 'Sousa', cmNumber: null, ownerId: 7, memberIds: [], folders: [], chats, updatedAt: '' })
  expect([await chatDigest(desk.client, UUID.toUpperCase()), await chatDigest(desk.client, '42')]).toEqual([
    { ok: true, value: chats },
    { ok: false, code: 'not-found' },
  ])
  expect((await listStructureTemplates(desk.client)).length).toBe(2)
  for (const [fault, code] of [
    [{ status: 403, code: 'insufficient_scope' }, 'reauthorize'],
    [{ status: 500 }, 'failed'],
    ['broken', 'offline'],
  ] as const) {
    // Holds for one request, so that each row meets its own fault.
    faults.set('POST /api/office/library/search', fault, 1)
    expect(await searchLibrary(desk.client, librarySearchInput({ query: 'penal' }))).toMatchObject({ ok: false, code })
  }
})
