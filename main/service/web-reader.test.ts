/*
 * Checks what readWebPage hands the assistant, with a fake service whose answers and faults are
 * set per route: first the text of a page and its limit, then the wording of refusals.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { answerJson } from '../../test/fakes/http-server'
import { openServiceDesk, type ServiceDesk } from '../../test/fakes/service-desk'
import { readWebPage } from './web-reader'

const ADDRESS = 'https://dre.example/lei'
const ROUTE = 'POST /api/office/tools/scrape'

let desk: ServiceDesk

beforeEach(async () => {
  desk = await openServiceDesk()
})
afterEach(() => desk.close())

test('a web page is read with its title, as far as the assistant can take it', async () => {
  expect(await readWebPage(desk.client, ADDRESS)).toEqual({
    ok: true,
    text: `Diário da República\n\nO texto de ${ADDRESS}.`,
    truncated: false,
  })
  // Without a title the content stands alone, so 30,000 letters are cut to exactly 24,000.
  desk.service.routes.set(ROUTE, (_, response) => answerJson(response, { content: 'x'.repeat(30_000) }))
  expect(await readWebPage(desk.client, ADDRESS)).toEqual({ ok: true, text: 'x'.repeat(24_000), truncated: true })
  // A title alone does not count as text.
  desk.service.routes.set(ROUTE, (_, response) => answerJson(response, { title: 'Empty' }))
  expect(await readWebPage(desk.client, ADDRESS)).toEqual({ ok: false, error: 'the page yielded no readable text' })
})

test('a refusal tells the assistant what to do', async () => {
  const error = async (address = ADDRESS) => ((await readWebPage(desk.client, address)) as { error: string }).error
  // The reader checks no address itself; this wording comes from the service's status 400.
  expect(await error('file:///etc/passwd')).toContain('must be a public http(s) page')
  for (const [fault, words] of [
    [{ status: 403, code: 'insufficient_scope' }, 'authorised again'],
    [{ status: 429, code: 'rate_limited' }, 'wait a minute'],
    [{ status: 429 }, 'usage limit'],
    [{ status: 500 }, 'right now'],
    ['broken', 'right now'],
  ] as const) {
    // Used up by one request, so the next round starts fresh. With rate_limited the exact entry
    // wins over the bare 429; 500 has no entry and gets the fallback.
    desk.service.faults.set(ROUTE, fault, 1)
    expect(await error()).toContain(words)
  }
  desk.service.devices.sessions.clear()
  // Asked twice, since the first refusal must not change the wording of the second.
  expect([await error(), await error()]).toEqual(Array(2).fill('the user is signed out of the service; ask them to sign in'))
})
