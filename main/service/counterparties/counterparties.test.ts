/*
 * Drives the counterparty calls against a fake service desk, which is opened anew before each test
 * and closed after it. One test follows a company from the search through its checks to the
 * history and the limits, so its steps build on each other. The other plants one fault after
 * another on a single request and expects the failure answer for each.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { openServiceDesk, type ServiceDesk } from '../../../test/fakes/service-desk'
import { EXAMPLE_COMPANIES } from '../../../test/fakes/service/example-companies'
import { checkCounterparty, counterpartyLimits, getCounterpartyCheck, listCounterpartyHistory, searchCounterparties } from '.'

const INN = '7708123450'
const CHECK = { inn: INN, ogrn: null, level: 'brief', projectUuid: null, refresh: false } as const

let desk: ServiceDesk

beforeEach(async () => {
  desk = await openServiceDesk()
  desk.service.firm.companies.push(...EXAMPLE_COMPANIES)
})
afterEach(() => desk.close())

/**
 * Throws the code of a failed answer, so that a broken step ends the test with that code as its
 * message.
 */
async function valueOf<Value>(answer: Promise<{ ok: true; value: Value } | { ok: false; code: string }>): Promise<Value> {
  const result = await answer
  if (!result.ok) throw new Error(result.code)
  return result.value
}

test('a company is found, checked once a day, and remembered', async () => {
  const { client } = desk
  const [found] = await valueOf(searchCounterparties(client, 'северная'))
  expect(found).toEqual({ name: 'ООО «Северная логистика»', inn: INN, ogrn: '1157746123457' })
  const first = await valueOf(checkCounterparty(client, CHECK))
  // The null fields are left out of the body, while a `refresh` of false is still sent.
  expect(desk.service.server.requests.at(-1)!.body).toEqual({ inn: INN, level: 'brief', refresh: false })
  expect([first.reused, first.report.finances]).toEqual([false, undefined])
  expect((await valueOf(checkCounterparty(client, CHECK))).reused).toBe(true)
  const full = await valueOf(checkCounterparty(client, { ...CHECK, inn: null, ogrn: found!.ogrn, level: 'full', refresh: true }))
  // Three checks were asked for and two are counted: the reused one costs nothing.
  expect([full.report.finances!.length, full.limits.used]).toEqual([1, 2])

  const history = await valueOf(listCounterpartyHistory(client, 500))
  expect(history.map(({ level, riskOverall }) => [level, riskOverall])).toEqual([
    ['full', 'attention'],
    ['brief', 'attention'],
  ])
  expect(await valueOf(getCounterpartyCheck(client, history[0]!.id))).toEqual({ report: full.report, createdAt: full.createdAt })
  // A limit of 0 is raised to 1, so one of the two entries comes back.
  expect(await valueOf(listCounterpartyHistory(client, 0))).toHaveLength(1)
  expect(await valueOf(counterpartyLimits(client))).toEqual(full.limits)
})

test('each failure has a code of its own', async () => {
  // The 401 must stay last: the client ends the sign-in on it, and later rows would not reach
  // their fault.
  for (const [fault, code, message] of [
    [{ status: 403, code: 'insufficient_scope' }, 'reauthorize', null],
    [{ status: 404, code: 'not_available' }, 'unavailable', null],
    [{ status: 404 }, 'not-found', null],
    [{ status: 429, code: 'rate_limited' }, 'busy', null],
    [{ status: 429 }, 'limit', null],
    [{ status: 503 }, 'unavailable', null],
    [{ status: 500, code: 'broken' }, 'failed', 'http 500 (broken)'],
    ['broken', 'offline', null],
    [{ status: 401 }, 'signed-out', null],
  ] as const) {
    desk.service.faults.set('GET /api/office/counterparty/limits', fault)
    expect(await counterpartyLimits(desk.client), JSON.stringify(fault)).toEqual({ ok: false, code, message })
  }
})
