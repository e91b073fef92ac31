// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PlaybookInput, PlaybookRule } from '../../../common/service-input'
import type { Playbook, PlaybookResult, PlaybookSourceChange, PlaybookSummary } from '../../../main/service/records/playbooks'
import { drawForTests } from '../../../test/fakes/react-page'
import { LocaleProvider } from '../../strings'
import { AccountProvider } from '../account/account'
import { mockMain, tellSignIn, unmockMain } from '../mock'
import { PlaybooksView } from '.'

/**
 * Complete enough to be saved as it stands, with a title and a position; `more` overrides single
 * fields.
 */
const ruleOf = (id: string, more: Partial<PlaybookRule> = {}): PlaybookRule => ({
  id,
  clauseType: 'payment',
  title: `Rule ${id}`,
  position: 'Thirty days.',
  fallback: null,
  redLine: null,
  severity: 'medium',
  guidance: null,
  ...more,
})

/**
 * The record most answers are built from; tests spread it and do not write to it. Being
 * `editable`, it is edited in place under its own id when "Edit" is pressed, where `startEditing`
 * would otherwise make a copy.
 */
const SUPPLY: Playbook = {
  id: 1,
  title: 'Supply terms',
  description: '',
  contractType: 'supply',
  side: 'buyer',
  sideLabel: 'the Buyer',
  counterpartyLabel: '',
  scope: 'personal',
  rules: [ruleOf('a')],
  version: 3,
  editable: true,
}

/**
 * The count comes from the rules themselves, because the search for a lost save compares
 * `rulesCount` with the number of rules in the draft.
 */
const summaryOf = ({ rules, ...playbook }: Playbook): PlaybookSummary => ({ ...playbook, rulesCount: rules.length })
/**
 * The comma in `<Value,>` is needed in a .tsx file, where `<Value>` alone would be read as the
 * start of an element.
 */
const good = <Value,>(value: Value): { ok: true; value: Value } => ({ ok: true, value })

/** An answer that comes when the test says so. */
function later<Value>(): { promise: Promise<PlaybookResult<Value>>; come: (value: Value) => Promise<void> } {
  // Set by the executor below, which runs at once, so `come` always finds it.
  let resolve: (answer: PlaybookResult<Value>) => void
  const promise = new Promise<PlaybookResult<Value>>(settle => (resolve = settle))
  // Within `act`, what the answer changes on the screen is drawn before the test goes on.
  return { promise, come: value => act(async () => resolve(good(value))) }
}

/**
 * Serves as the user id in `show`, and grows by one before each test.
 */
let account = 0

// Mocks are laid anew here, so a test may replace single methods of `kestroPlaybook` before it
// calls `show`.
beforeEach(() => {
  mockMain(0)
  // Drafts outlive the screen, so each test is somebody else's.
  account++
  kestroPlaybook.list = vi.fn(async () =>
    good([summaryOf(SUPPLY), summaryOf({ ...SUPPLY, id: 2, title: 'Lease terms', contractType: 'lease' })]),
  )
  // Whatever id is asked for, the contents are those of `SUPPLY`.
  kestroPlaybook.get = vi.fn(async id => good({ ...SUPPLY, id }))
})
afterEach(unmockMain)
drawForTests()

/**
 * Both the sign-in event and the status query name the same user. The default id is read at each
 * call, so a later `show()` follows a change of `account`. A second call needs `cleanup()` first,
 * or two screens would stand side by side.
 */
function show(id = account): void {
  tellSignIn({ phase: 'success', user: { id } })
  vi.spyOn(kestroAccount, 'authStatus').mockResolvedValue({ loggedIn: true, user: { id } })
  render(
    <LocaleProvider initial="en">
      <AccountProvider>
        <PlaybooksView />
      </AccountProvider>
    </LocaleProvider>,
  )
}

/**
 * Waits for the button, so it can follow a step that draws late, but does not wait for what the
 * click sets off. A string must equal the whole name of the button; a pattern may match a part, as
 * for the rows of the list.
 */
const press = async (name: string | RegExp): Promise<void> => void fireEvent.click(await screen.findByRole('button', { name }))
/**
 * Does not wait: the field must already be there, or `getByRole` throws.
 */
const type = (name: string, value: string): void => void fireEvent.change(screen.getByRole('textbox', { name }), { target: { value } })

/** The form is there a little later. */
async function beginNew(): Promise<void> {
  // Waiting for the name field is what lets the callers use `type` right after this.
  await press('New playbook')
  const name = await screen.findByRole('textbox', { name: 'Name' })
  expect(document.activeElement).toBe(name)
}

/**
 * Fills the least that a save accepts: a name, what our side is called, and one rule with its name
 * and norm.
 */
async function fillNew(title: string): Promise<void> {
  await beginNew()
  type('Name', title)
  type('Our side is called', 'the Tenant')
  type('Rule name', 'Rent')
  type('Norm', 'Monthly')
}

// The search box must be the same element before and after the list arrives. Were it drawn anew,
// the typed text and the focus would be lost.
test('what is looked for can be typed before the playbooks have come', async () => {
  const answer = later<PlaybookSummary[]>()
  kestroPlaybook.list = () => answer.promise
  show()
  const search = await screen.findByRole('searchbox')
  expect(document.activeElement).toBe(search)
  fireEvent.change(search, { target: { value: 'lease' } })
  await answer.come([summaryOf(SUPPLY), summaryOf({ ...SUPPLY, id: 2, title: 'Lease terms' })])
  expect(screen.getByRole('searchbox')).toBe(search)
  expect(screen.queryByRole('button', { name: /Supply terms/ })).toBeNull()
  screen.getByRole('button', { name: /Lease terms/ })
})

// "New playbook" raises the desk's `#place` through `#go`. When the late answer comes, `open`
// holds an older number and returns before it touches the draft.
test('a playbook that arrives late does not take the place of a draft', async () => {
  const answer = later<Playbook>()
  kestroPlaybook.get = () => answer.promise
  show()
  await press(/Supply terms/)
  await press('New playbook')
  type('Name', 'Mine')
  await answer.come(SUPPLY)
  expect(screen.getByRole('textbox', { name: 'Name' })).toHaveProperty('value', 'Mine')
})

// The first save is still unanswered when the norm changes, so the draft is no longer the object
// that was sent. `afterSave` then keeps the typed text and gives it id 9 and version 1, which is
// why the second save must be an `update` of 9 that expects version 1.
test('what is typed while the rest is saved goes on as a change of the saved playbook', async () => {
  const answer = later<Playbook>()
  const save = vi.fn(() => answer.promise)
  const update = vi.fn(async (id: number, input: PlaybookInput) => good({ ...SUPPLY, ...input, id, version: 2 }))
  Object.assign(kestroPlaybook, { save, update })
  show()
  await fillNew('Lease')
  await press('Save')
  type('Norm', 'Monthly, in advance')
  await answer.come({ ...SUPPLY, id: 9, version: 1 })
  await press('Save')
  await screen.findByRole('heading', { name: 'Lease' })
  expect(save).toHaveBeenCalledOnce()
  expect(update).toHaveBeenCalledWith(
    9,
    expect.objectContaining({ expectedVersion: 1, rules: [expect.objectContaining({ position: 'Monthly, in advance' })] }),
  )
})

// First the screen goes while the desk stays, even while a save is under way: its answer, coming
// with no screen, ends the edit, and the list is shown next. Then another account signs in, which
// drops both the old desk and the stored draft.
test('a changed draft waits for the user’s return, until it is saved or somebody else signs in', async () => {
  const answer = later<Playbook>()
  kestroPlaybook.save = () => answer.promise
  show()
  await fillNew('Lease')
  cleanup()
  show()
  expect(await screen.findByRole('textbox', { name: 'Name' })).toHaveProperty('value', 'Lease')
  await press('Save')
  cleanup()
  await answer.come({ ...SUPPLY, id: 9 })
  show()
  await screen.findByText('Supply terms')

  await fillNew('Secret')
  cleanup()
  show(++account)
  await screen.findByText('Supply terms')
  cleanup()
  // `account` was raised just above, so this is the writer of "Secret" again. He finds the list
  // and not his draft.
  show(account - 1)
  await screen.findByText('Supply terms')
})

// Both mocks store what they are given and still answer `offline`, as when only the answer is
// lost.
test('a save whose answer was lost is found again, and not made twice', async () => {
  const lost = { ok: false, code: 'offline', message: null } as const
  let stored: Playbook = SUPPLY
  const save = vi.fn(async (input: PlaybookInput) => {
    stored = { ...SUPPLY, ...input, id: 9, version: 1 }
    return lost
  })
  const update = vi.fn(async (_id: number, input: PlaybookInput) => {
    stored = { ...stored, ...input, version: stored.version + 1 }
    return lost
  })
  Object.assign(kestroPlaybook, { save, update, get: async () => good(stored), list: async () => good([summaryOf(stored)]) })
  show()
  await fillNew('Lease')
  // The rounds build on each other. In the first the draft has no id, so the second press finds
  // playbook 9 through the list by title and number of rules. In the second the draft has id 9 and
  // version 1, and the stored version 2 with the same words shows that the update went through.
  // Either way the request is made once.
  for (const request of [save, update]) {
    await press('Save')
    await screen.findByText('The service did not answer. Check the connection.')
    await press('Save')
    await screen.findByRole('heading', { name: stored.title })
    expect(request).toHaveBeenCalledOnce()
    // Prepares the next round: the draft now comes from the stored playbook, so saving it calls
    // `update`.
    await press('Edit')
    type('Name', 'Lease of a shop')
  }
})

test('a changed draft is there after a restart, for whoever wrote it', async () => {
  // Clearing the module cache gives a fresh `playbook-desk` with no desk in memory, while
  // `localStorage` stays. That is what a restart leaves.
  const restarted = async (user: string) => {
    vi.resetModules()
    const { deskOf } = await import('./playbook-desk')
    return deskOf(user)
  }
  const desk = await restarted('7')
  desk.startNew()
  desk.change({ title: 'Lease' })
  expect((await restarted('7')).read().edit?.draft.title).toBe('Lease')
  expect((await restarted('8')).read().edit).toBeUndefined()
  // The order matters: reading as user 8 has already removed the draft, so user 7 finds nothing
  // either.
  expect((await restarted('7')).read().edit).toBeUndefined()
})

// Each row fills one more field and expects the message for what is still wrong, so the rows
// cannot change places. The rule's name alone brings no new message, since its norm is still
// lacking. The last norm is one character over the limit of 4000.
test('what the service would cut or refuse is named, and not sent', async () => {
  const save = vi.fn(async () => good(SUPPLY))
  kestroPlaybook.save = save
  show()
  await beginNew()
  for (const [field, value, message] of [
    ['Name', 'Lease', 'Fill in the name and what our side is called.'],
    ['Our side is called', 'the Tenant', 'Fill in at least one rule: a name and the norm.'],
    ['Rule name', 'Rent', 'Fill in at least one rule: a name and the norm.'],
    [
      'Norm',
      'x'.repeat(4001),
      '“Norm” of the rule “Rent” has 4001 characters, and at most 4000 can be saved. Shorten it, then save again.',
    ],
  ] as const) {
    type(field, value)
    await press('Save')
    await screen.findByText(message)
  }
  // The message also takes the user to the field it is about.
  expect(document.activeElement).toBe(screen.getByRole('textbox', { name: 'Norm' }))
  type('Norm', 'Monthly')
  // The added rule is left blank: one complete rule is not enough while another is unfinished.
  // Once it is removed, the save goes out.
  await press('Add a rule')
  await press('Save')
  await screen.findByText('Rules without a name or a norm: 1. Fill them in or remove them.')
  expect(save).not.toHaveBeenCalled()
  await press('Remove the rule: 2')
  await press('Save')
  await waitFor(() => expect(save).toHaveBeenCalledOnce())
})

// A refusal other than `offline` leaves the draft in place and does not count it as perhaps
// stored.
test('after a conflict the user’s text stays until he loads the other version', async () => {
  kestroPlaybook.update = async () => ({ ok: false, code: 'conflict', message: null })
  show()
  await press(/Supply terms/)
  await press('Edit')
  type('Name', 'Supply, mine')
  await press('Save')
  await press('Load the saved version')
  await press('Keep editing')
  expect(screen.getByRole('textbox', { name: 'Name' })).toHaveProperty('value', 'Supply, mine')
  await press('Load the saved version')
  // Several buttons may bear this name once the question is open; the last in the document is the
  // one that confirms.
  fireEvent.click((await screen.findAllByRole('button', { name: 'Load the saved version' })).at(-1)!)
  await screen.findByRole('heading', { name: 'Supply terms' })
})

// Rule b is in conflict and so is not ticked beforehand; a and c are. The click takes c away
// again, which leaves a alone to be accepted.
test('of a changed source the rules are proposed that the user has not changed himself', async () => {
  const source = { title: 'Original', version: 1, currentVersion: 2 }
  const change = (ruleId: string, conflict: boolean): PlaybookSourceChange => ({
    ruleId,
    kind: 'changed',
    conflict,
    sourceRule: ruleOf(ruleId),
    copyRule: ruleOf(ruleId),
  })
  kestroPlaybook.get = async () => good({ ...SUPPLY, source })
  kestroPlaybook.sourceDiff = async () => good({ source, changes: [change('a', false), change('b', true), change('c', false)] })
  // The notice takes its "rev. 2" from the source version in this answer.
  const accept = vi.fn(async () => good({ ...SUPPLY, source: { ...source, version: 2 } }))
  kestroPlaybook.acceptSource = accept
  show()
  await press(/Supply terms/)
  await press('See what changed')
  fireEvent.click(await screen.findByRole('checkbox', { name: /Rule c/ }))
  await press('Accept selected')
  await screen.findByText('Your copy is up to date with rev. 2.')
  expect(accept).toHaveBeenCalledWith(1, ['a'])
})

// Case and extra spaces do not count, and every word must be found: "supply" rules out the lease
// although both playbooks are for the buyer.
test('words, owner and kind of contract narrow the list', async () => {
  show()
  const search = await screen.findByRole('searchbox')
  for (const [query, found] of [
    ['  SUPPLY   buyer ', ['Supply terms']],
    ['lease', ['Lease terms']],
    ['terms', ['Supply terms', 'Lease terms']],
    ['rent', []],
  ] as const) {
    fireEvent.change(search, { target: { value: query } })
    await screen.findByText(`${found.length} of 2`)
    for (const title of found) screen.getByText(title)
  }
  // "rent" already gives "0 of 2", so it is cleared first. After that only the owner filter can
  // bring the count to nought, both playbooks being personal.
  await press('Clear filters')
  await press('Firm')
  await screen.findByText('0 of 2')
})
