// @vitest-environment happy-dom
import { act, fireEvent, render, screen } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import type { CounterpartyCheckAnswer, CounterpartyReport, CounterpartyResult } from '../../../../main/service/records/counterparty-report'
import { drawForTests } from '../../../../test/fakes/react-page'
import { LocaleProvider } from '../../../strings'
import { QuickCheckView } from './QuickCheckView'

drawForTests()

/**
 * 30 allowed less 3 used gives the 27 that the set-up waits for.
 */
const LIMITS = { limit: 30, used: 3, available: true }
/**
 * Its check digit is right: the weighted sum of the first nine digits is 267, and 267 mod 11 is 3,
 * the last digit.
 */
const INN = '7707083893'

/**
 * The barest brief report: what may be null is null and the lists are empty, so a test can tell
 * reports apart by their name.
 */
function reportOf(shortName: string): CounterpartyReport {
  const contacts = { phones: [], emails: [], website: null }
  const entity = { shortName, fullName: null, inn: INN, ogrn: null, kpp: null, status: null, regDate: null, address: null, okved: null }
  return {
    entity: { ...entity, type: 'company', charterCapital: null, contacts },
    level: 'brief',
    checkedAt: '',
    head: null,
    founders: [],
    licenses: [],
    employees: null,
    registries: null,
    risk: null,
    factors: null,
    recommendation: null,
    taxArrears: null,
    bailiffs: null,
    sources: [],
  }
}

const ok = <Value,>(value: Value) => ({ ok: true as const, value })
/**
 * The resolvers of the pending checks in the order of the calls. A test answers checks[0] or
 * checks[1] when it wants, which makes late answers repeatable.
 */
const checks: ((answer: CounterpartyResult<CounterpartyCheckAnswer>) => void)[] = []
const stored = { id: 5, name: 'Stored', inn: INN, ogrn: null, level: 'brief' as const, status: null, riskOverall: null, createdAt: '' }

beforeEach(async () => {
  // Emptied in place, as the stub below closes over this very array.
  checks.length = 0
  // Has to stand before the view is rendered, which asks for its limits straight away.
  vi.stubGlobal('kestroCounterparty', {
    search: vi.fn(async () => ok([{ name: 'Nameless', inn: null, ogrn: '' }])),
    check: vi.fn(() => new Promise(resolve => checks.push(resolve))),
    history: vi.fn(async () => ok([stored])),
    get: vi.fn(async () => ok({ report: reportOf('Stored'), createdAt: '' })),
    limits: vi.fn(async () => ok(LIMITS)),
  })
  render(
    <LocaleProvider initial="en">
      <QuickCheckView />
    </LocaleProvider>,
  )
  // Lets the first loading settle before a test acts.
  await screen.findByText('Checks left: 27')
})

function search(text: string): void {
  const field = screen.getByRole('textbox')
  fireEvent.change(field, { target: { value: text } })
  fireEvent.submit(field.closest('form')!)
}

const answer = (name: string) => ok({ report: reportOf(name), createdAt: '', reused: false, limits: LIMITS })

test('a number is checked at once, and one that cannot be right costs nothing', async () => {
  // Differs from INN in the last digit alone.
  search('7707083890')
  await screen.findByText(/its check digit does not match/)
  expect(kestroCounterparty.check).not.toHaveBeenCalled()
  // A name goes to the search, whose one hit has neither INN nor OGRN and so counts as no company
  // found.
  search('Ромашка')
  await screen.findByText('No source knows this company.')
  // The number is picked out of the text around it.
  search(`ИНН ${INN}`)
  expect(kestroCounterparty.check).toHaveBeenCalledWith({ inn: INN, ogrn: undefined, level: 'brief' })
})

test('a stored check that is opened meanwhile stays, and the other one joins the history', async () => {
  search(INN)
  fireEvent.click(screen.getByRole('button', { name: /^Stored/ }))
  await screen.findByRole('heading', { name: 'Stored' })
  // The one call so far is the loading at the start.
  expect(kestroCounterparty.history).toHaveBeenCalledOnce()
  // The check begun first answers last. It must not replace the open report, yet the history is
  // read again.
  await act(async () => checks[0]!(answer('Late')))
  expect(screen.queryByRole('heading', { name: 'Late' })).toBeNull()
  expect(kestroCounterparty.history).toHaveBeenCalledTimes(2)
})

test('a full check that fails leaves the brief one on show', async () => {
  search(INN)
  await act(async () => checks[0]!(answer('Alfa')))
  fireEvent.click(screen.getByRole('button', { name: 'Full check' }))
  // The second resolver belongs to the full check.
  await act(async () => checks[1]!({ ok: false, code: 'limit', message: null }))
  screen.getByText('The monthly limit of counterparty checks is used up.')
  screen.getByRole('heading', { name: 'Alfa' })
  // The button is free again for another try.
  expect(screen.getByRole('button', { name: 'Full check' }).getAttribute('aria-disabled')).toBe('false')
})
