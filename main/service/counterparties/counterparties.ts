// Quick checks of Russian companies, which the service runs, counts and keeps. Its answers go to the page as they come.

import { listOf, recordOf } from '../../../common'
import { jsonRequest, type KestroClient } from '../client'
import { attempt } from '../failures'
import type {
  CounterpartyCandidate,
  CounterpartyCheckAnswer,
  CounterpartyCheckInput,
  CounterpartyFailureCode,
  CounterpartyHistoryEntry,
  CounterpartyResult,
  StoredCounterpartyCheck,
} from '../records/counterparty-report'
import type { RegistryLimits } from '../records/limits'

const COUNTERPARTY = '/api/office/counterparty'
const MOST_ENTRIES = 100

/**
 * A key is a status with the service's error code, or a status alone for the answers that no
 * longer key matches: 404 with `not_available` is "unavailable", any other 404 "not-found". A
 * status without an entry, such as 500, ends as "failed".
 */
const FAILURES: Record<string, CounterpartyFailureCode> = {
  '403 insufficient_scope': 'reauthorize',
  '404 not_available': 'unavailable',
  404: 'not-found',
  '429 rate_limited': 'busy',
  429: 'limit',
  503: 'unavailable',
}

/**
 * The request is made inside the callback, so what the client throws comes back as a failure
 * answer instead of a rejection.
 */
export function searchCounterparties(client: KestroClient, query: string): Promise<CounterpartyResult<CounterpartyCandidate[]>> {
  return attempt(FAILURES, async () => itemsOf(await client.kestroJson(`${COUNTERPARTY}/search`, jsonRequest('POST', { query }))))
}

export function checkCounterparty(
  client: KestroClient,
  { inn, ogrn, level, projectUuid, refresh }: CounterpartyCheckInput,
): Promise<CounterpartyResult<CounterpartyCheckAnswer>> {
  // Spreading null or an empty text adds nothing, so a check by `ogrn` alone sends no `inn` at
  // all. `level` and `refresh` always go along.
  const given = { ...(inn && { inn }), ...(ogrn && { ogrn }), level, ...(projectUuid && { projectUuid }), refresh }
  return attempt(
    FAILURES,
    async () => (await client.kestroJson(`${COUNTERPARTY}/check`, jsonRequest('POST', given))) as CounterpartyCheckAnswer,
  )
}

export function listCounterpartyHistory(client: KestroClient, limit = 50): Promise<CounterpartyResult<CounterpartyHistoryEntry[]>> {
  // Keeps the limit between 1 and 100: 500 becomes 100, 0 becomes 1, and a missing one is 50.
  const entries = Math.min(Math.max(limit, 1), MOST_ENTRIES)
  return attempt(FAILURES, async () => itemsOf(await client.kestroJson(`${COUNTERPARTY}/history?limit=${entries}`)))
}

export function getCounterpartyCheck(client: KestroClient, id: number): Promise<CounterpartyResult<StoredCounterpartyCheck>> {
  return attempt(FAILURES, async () => (await client.kestroJson(`${COUNTERPARTY}/history/${id}`)) as StoredCounterpartyCheck)
}

export function counterpartyLimits(client: KestroClient): Promise<CounterpartyResult<RegistryLimits>> {
  return attempt(FAILURES, async () => (await client.kestroJson(`${COUNTERPARTY}/limits`)) as RegistryLimits)
}

/**
 * Search and history put their list under `items`. The other answers are records of their own and
 * do not pass through here.
 */
function itemsOf<Item>(answer: unknown): Item[] {
  return listOf(recordOf(answer).items) as Item[]
}
