// @vitest-environment happy-dom
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type {
  RegistryCapabilities,
  RegistryFlag,
  RegistryList,
  RegistryResult,
  RegistrySubject,
} from '../../../main/service/records/registry'
import { drawForTests } from '../../../test/fakes/react-page'
import { LocaleProvider } from '../../strings'
import { AccountProvider } from '../account/account'
import { mockMain, tellSignIn, tellSubject, unmockMain } from '../mock'
import { CounterpartiesView } from '.'
import { CompleteDialog } from './dossier/CompleteDialog'

// The tests assign their own functions to kestroRegistry, so the mock is set up before each one
// and taken down after it.
beforeEach(() => mockMain(0))
afterEach(unmockMain)
drawForTests()

const LIMITS = { limit: 30, used: 3, available: true }

/**
 * A company whose checks are done and found nothing. The uuid is made from the name ("uuid of
 * Alfa"), so names must differ within a test. The given fields come last and win over the
 * defaults.
 */
function subjectOf(name: string, fields: Partial<RegistrySubject> = {}): RegistrySubject {
  return {
    uuid: `uuid of ${name}`,
    kind: 'organization',
    name,
    taxId: '509442013',
    regNumber: null,
    lastName: null,
    firstName: null,
    middleName: null,
    birthDate: null,
    passportMasked: null,
    status: 'clean',
    checking: false,
    checkedAt: '2026-03-05T10:00:00Z',
    openFlags: { stop: 0, high: 0, info: 0 },
    hiddenFlags: 0,
    checks: [],
    flags: [],
    profile: null,
    report: null,
    ...fields,
  }
}

/**
 * Wraps a value as a successful answer. The comma after the type parameter keeps it from being
 * read as a JSX tag.
 */
const found = <Value,>(value: Value) => ({ ok: true as const, value })

/**
 * The list and the single records come from the same subjects, so a row that is clicked opens its
 * own dossier.
 */
async function show(...subjects: RegistrySubject[]): Promise<void> {
  kestroRegistry.list = vi.fn(async () => found({ items: subjects, total: subjects.length }))
  kestroRegistry.get = vi.fn(async id => found(subjects.find(({ uuid }) => uuid === id)!))
  await showView()
}

/**
 * Signs in before drawing and returns once the heading is there, so a test can go straight to the
 * page's controls.
 */
async function showView(): Promise<void> {
  tellSignIn({ phase: 'success', user: { id: 7 } })
  render(
    <LocaleProvider initial="en">
      <AccountProvider>
        <CounterpartiesView />
      </AccountProvider>
    </LocaleProvider>,
  )
  await screen.findByRole('heading', { name: 'Checked' })
}

/**
 * The space after the name makes the match end there: a button needs more text after "Alfa" to
 * count as its row.
 */
const row = (name: string): Promise<HTMLElement> => screen.findByRole('button', { name: new RegExp(`^${name} `) })

test('further pages come from the query on show, and an answer that a newer one has overtaken is dropped', async () => {
  // Every call of list waits here until the test answers it, so the index is the order of asking
  // and answers can be given out of order.
  const answers: ((answer: RegistryResult<RegistryList>) => void)[] = []
  kestroRegistry.list = vi.fn(() => new Promise<RegistryResult<RegistryList>>(resolve => answers.push(resolve)))
  await showView()
  await waitFor(() => expect(answers).toHaveLength(1))
  act(() => answers[0]!(found({ items: [subjectOf('Alfa')], total: 3 })))
  expect((await row('Alfa')).textContent).toContain('Checked Mar 5, 2026')
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'be' } })
  // Nothing was asked for "be" yet, and the list is still that of all.
  fireEvent.click(screen.getByRole('button', { name: 'Show more' }))
  // The offset is 1 because one row is on show, and there is no search because that row came from
  // the list of all.
  expect(kestroRegistry.list).toHaveBeenLastCalledWith({ limit: 20, offset: 1 })
  // The new query starts again from offset 0 and does not carry on from the rows of the old list.
  await waitFor(() => expect(kestroRegistry.list).toHaveBeenLastCalledWith({ search: 'be', limit: 20, offset: 0 }))
  // Call 2 is the search for "be" and call 1 is the further page. The newer is answered first, so
  // that the older one comes too late.
  act(() => answers[2]!(found({ items: [subjectOf('Beta')], total: 1 })))
  await row('Beta')
  // Taken up, this answer would put a row of the full list among the results for "be".
  act(() => answers[1]!(found({ items: [subjectOf('Late')], total: 3 })))
  expect(screen.queryByText('Late')).toBeNull()
  expect(screen.queryByText('Alfa')).toBeNull()
})

test('a number is typed before the service has said what it offers; whoever picks another kind keeps the keyboard there', async () => {
  // Does nothing until capabilities is called; from then on it is the resolver of that call.
  let answer: (answer: RegistryResult<RegistryCapabilities>) => void = () => undefined
  kestroRegistry.capabilities = () => new Promise(resolve => (answer = resolve))
  // Not awaited here, because the field has to be tried while the capabilities are still open.
  const shown = showView()
  const field = await screen.findByRole('textbox')
  expect(document.activeElement).toBe(field)
  fireEvent.change(field, { target: { value: '509442013' } })
  const find = screen.getByRole('button', { name: 'Find' })
  // The text is long enough by now, so only the missing capabilities hold the button back.
  expect(find.getAttribute('aria-disabled')).toBe('true')
  await act(async () => answer(found({ subjectKinds: ['organization', 'person'], searchByName: false, limits: LIMITS })))
  await shown
  // The same element still has the focus and the text, which shows that the lookup was not mounted
  // anew when the kinds arrived.
  expect([document.activeElement, screen.getByDisplayValue('509442013')]).toEqual([field, field])
  expect(find.getAttribute('aria-disabled')).toBe('false')
  const [company, person] = within(screen.getByRole('radiogroup')).getAllByRole('radio')
  fireEvent.click(person!)
  // fireEvent.click does not move the focus, so it is set by hand. The click then mounts a new
  // lookup, which would pull the focus into its text field if it still took it.
  company!.focus()
  fireEvent.click(company!)
  expect(document.activeElement).toBe(company)
})

test('a deletion that answers late closes no other dossier, and the list is read anew', async () => {
  await show(subjectOf('Alfa'), subjectOf('Beta'))
  // Holds back the answer to the deletion until another dossier is open.
  let answerLate: (answer: RegistryResult<true>) => void = () => undefined
  kestroRegistry.remove = vi.fn(() => new Promise<RegistryResult<true>>(resolve => (answerLate = resolve)))
  fireEvent.click(await row('Alfa'))
  await screen.findByRole('region', { name: 'Result' })
  // Opening a dossier moves the focus to its name.
  expect(document.activeElement?.textContent).toBe('Alfa')
  fireEvent.click(await screen.findByRole('button', { name: 'More actions' }))
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Delete' }))
  fireEvent.click(await screen.findByRole('button', { name: 'Delete' }))
  // The dossier is left while its deletion is still waiting for an answer.
  fireEvent.click(screen.getByRole('button', { name: /Back to the list/ }))
  // On the way back the focus returns to the row that was opened, so keyboard users keep their
  // place.
  await waitFor(async () => expect(document.activeElement).toBe(await row('Alfa')))
  fireEvent.click(await row('Beta'))
  // The answer concerns Alfa while Beta is on show, so Beta's heading has to remain.
  await act(async () => answerLate(found(true)))
  expect(screen.getByRole('heading', { level: 1 }).textContent).toBe('Beta')
  // This list no longer has Alfa. Its row can only go away if the page asks again and does not
  // reuse what it had.
  kestroRegistry.list = vi.fn(async () => found({ items: [subjectOf('Beta')], total: 1 }))
  fireEvent.click(screen.getByRole('button', { name: /Back to the list/ }))
  await row('Beta')
  expect(screen.queryByText('Alfa')).toBeNull()
})

test('with no check left nothing new is checked, but a dossier that is there opens', async () => {
  const spent = { limit: 30, used: 30, available: false }
  const company = { kind: 'organization' as const, taxId: '509442013', regNumber: null, name: 'Alfa', address: null, status: 'active' }
  // Read anew at each lookup, so that setting it later changes the next answer without another
  // mock.
  let existingSubjectUuid: string | null = null
  kestroRegistry.lookup = vi.fn(async () => found({ items: [{ ...company, existingSubjectUuid }], reason: null }))
  // The limits in this refusal are how the page learns that nothing is left; until then it offers
  // the check.
  kestroRegistry.create = vi.fn(async () => ({ ok: false as const, code: 'limit' as const, message: 'raw', limits: spent }))
  await show()
  // show() was given no subjects, so its get would find nothing when the dossier opens.
  kestroRegistry.get = vi.fn(async () => found(subjectOf('Alfa')))
  const field = screen.getByRole('textbox')
  const find = async (): Promise<void> => {
    // Typed with label and spaces, to see that only the digits are sent.
    fireEvent.change(field, { target: { value: 'NIF 509 442 013' } })
    fireEvent.submit(field.closest('form')!)
    await screen.findByRole('list', { name: 'Found in the registry' })
  }
  await find()
  expect(kestroRegistry.lookup).toHaveBeenCalledWith('509442013')
  fireEvent.click(screen.getByRole('button', { name: 'Check' }))
  await screen.findByText('This period’s checks are used up. The limit renews in the next billing period.')
  // By now the refusal has turned the row off, so this click must not reach the service and create
  // stays at one call.
  fireEvent.click(screen.getByRole('button', { name: 'Check' }))
  expect(kestroRegistry.create).toHaveBeenCalledOnce()
  // The company now has a dossier, which makes its row usable again with no check left.
  existingSubjectUuid = 'known'
  await find()
  fireEvent.click(await screen.findByRole('button', { name: 'Open the dossier' }))
  await screen.findByRole('region', { name: 'Result' })
  // Refreshing would spend a check, so it stays off in the dossier too.
  expect(screen.getByRole('button', { name: 'Refresh' }).getAttribute('aria-disabled')).toBe('true')
})

test('a dossier is followed while it is checked; when nobody tells any more, the user can ask again', async () => {
  const checking = subjectOf('Alfa', { checking: true, status: 'pending', checkedAt: null })
  await show(checking)
  // Spies leave the mock's own behaviour in place and only count the calls.
  const watch = vi.spyOn(kestroRegistry, 'watch')
  const unwatch = vi.spyOn(kestroRegistry, 'unwatch')
  fireEvent.click(await row('Alfa'))
  await waitFor(() => expect(watch).toHaveBeenCalledOnce())
  // By default a message about this subject with no news; each call below overrides just what it
  // is about.
  const tell = (fields: object): void =>
    act(() => tellSubject({ subjectUuid: checking.uuid, subject: null, error: null, stopped: false, ...fields }))
  // An error without "stopped" is a passing one: the dossier is still followed, so it is shown
  // without an offer to try again.
  tell({ error: 'offline' })
  screen.getByText('No connection to Tarvon.')
  expect(screen.queryByRole('button', { name: 'Try again' })).toBeNull()
  tell({ subject: checking })
  expect(screen.queryByText('No connection to Tarvon.')).toBeNull()
  // Messages about another subject must not end this one's watch, even when they say it has
  // stopped.
  tell({ subjectUuid: 'another', error: 'not-found', stopped: true })
  expect(unwatch).not.toHaveBeenCalled()
  // Now nobody will tell more, so the watch is given up and the user gets the button.
  tell({ error: 'not-found', stopped: true })
  expect(unwatch).toHaveBeenCalledOnce()
  fireEvent.click(screen.getByRole('button', { name: 'Try again' }))
  expect(watch).toHaveBeenCalledTimes(2)
  // The second watch ends by itself, since the record that arrives is no longer being checked.
  tell({ subject: subjectOf('Alfa') })
  expect(unwatch).toHaveBeenCalledTimes(2)
})

test('checks whose answer was lost are not paid for again', async () => {
  const before = subjectOf('Alfa')
  await show(before)
  // With this answer the page cannot know whether the service started the checks, so it has to
  // look before it runs them again.
  const lost = { ok: false, code: 'offline', message: null } as const
  kestroRegistry.run = vi.fn(async () => lost)
  fireEvent.click(await row('Alfa'))
  const refresh = async (): Promise<void> => void fireEvent.click(await screen.findByRole('button', { name: 'Refresh' }))
  await refresh()
  await screen.findByText('No connection to Tarvon.')
  // One run is lost already. In the first round the record is unchanged, so nothing was started
  // and a second run is sent, which is lost too. In the second round the record is being checked,
  // so the count stays at 2.
  for (const [now, runs] of [
    [before, 2],
    [{ ...before, checking: true }, 2],
  ] as const) {
    kestroRegistry.get = async () => found(now)
    await refresh()
    await waitFor(() => expect(kestroRegistry.run).toHaveBeenCalledTimes(runs))
  }
  // The record under check shows that the lost run did arrive, and the notice goes.
  await waitFor(() => expect(screen.queryByText('No connection to Tarvon.')).toBeNull())
})

test('a finding is called false only with a reason, which stays typed when the service refuses it', async () => {
  // An open finding that nobody has decided yet.
  const flag: RegistryFlag = {
    uuid: 'f1',
    checkCode: 'pt_insolvency',
    severity: 'stop',
    title: 'Insolvência',
    open: true,
    decision: null,
    decisionComment: null,
    decidedAt: null,
    needsManual: true,
    lastSeenAt: '',
    evidence: {},
  }
  const subject = subjectOf('Alfa', { flags: [flag] })
  await show(subject)
  // A refusal with a message of its own, which the dialog shows as it is.
  kestroRegistry.decide = vi.fn(async () => ({ ok: false as const, code: 'conflict' as const, message: 'Decided by Rui already.' }))
  fireEvent.click(await row('Alfa'))
  fireEvent.click(await screen.findByRole('button', { name: 'False positive' }))
  const dialog = within(await screen.findByRole('dialog', { name: 'False positive' }))
  // Saved without a reason first: the dialog asks for one.
  fireEvent.click(dialog.getByRole('button', { name: 'Save' }))
  await dialog.findByText('Say why the match is false')
  const comment = dialog.getByRole<HTMLTextAreaElement>('textbox')
  // The spaces tell the field from the request: the field keeps them, and the request below goes
  // without.
  fireEvent.change(comment, { target: { value: ' Another NIF ' } })
  fireEvent.click(dialog.getByRole('button', { name: 'Save' }))
  await dialog.findByText('Decided by Rui already.')
  expect(comment.value).toBe(' Another NIF ')
  const decided = { ...flag, decision: 'false-positive' as const, decisionComment: 'Another NIF' }
  // The answer is the whole subject with the flag decided, and the page counts its dismissed
  // findings from that.
  kestroRegistry.decide = vi.fn(async () => found({ ...subject, flags: [decided] }))
  fireEvent.click(dialog.getByRole('button', { name: 'Save' }))
  await screen.findByText('Dismissed by the lawyer as false positives (1)')
  expect(kestroRegistry.decide).toHaveBeenCalledWith(subject.uuid, 'f1', { decision: 'false-positive', comment: 'Another NIF' })
})

test('a passport does not stay on the page once it is sent, and details are kept although no check is left', async () => {
  // A check that has not run. Its missing list is what makes the dialog ask for the passport.
  const missing = { status: null, result: null, inBatch: false, checkedAt: null, nextAttemptAt: null }
  const person = subjectOf('Rui Leal', { kind: 'person', checks: [{ ...missing, code: 'passport', missing: ['passport'] }] })
  const saved = { ...person, passportMasked: '•••• ••••56' }
  const onSaved = vi.fn()
  render(
    <LocaleProvider initial="en">
      <CompleteDialog subject={person} onCancel={() => undefined} onSaved={onSaved} />
    </LocaleProvider>,
  )
  const fields = ['Series', 'Number'].map(name => screen.getByLabelText<HTMLInputElement>(name))
  const save = (): boolean => fireEvent.submit(fields[0]!.closest('form')!)
  // The letter is dropped as it is typed, leaving "45 10". The number is still empty, and half a
  // passport is refused.
  fireEvent.change(fields[0]!, { target: { value: '45 10x' } })
  save()
  await screen.findByText('Series — 4 digits, number — 6 digits; enter both')
  fireEvent.change(fields[1]!, { target: { value: '123456' } })
  // Saving succeeds and the run after it is refused, so the two outcomes can be told apart.
  kestroRegistry.patch = vi.fn(async () => found(saved))
  const refusal = { ok: false as const, code: 'limit' as const, message: null, limits: { ...LIMITS, available: false } }
  kestroRegistry.run = vi.fn(async () => refusal)
  save()
  // Looked at right after the submit, with no wait: the fields are emptied before any answer
  // arrives.
  expect(fields.map(field => field.value)).toEqual(['', ''])
  // The saved record is handed over together with the refusal, so the details are not lost when
  // the checks cannot run.
  await waitFor(() => expect(onSaved).toHaveBeenCalledWith(saved, refusal))
  // Only the passport is sent, as no other detail was missing, and the space inside the series
  // stays.
  expect(kestroRegistry.patch).toHaveBeenCalledWith(person.uuid, { passport: { series: '45 10', number: '123456' } })
})
