/*
 * Tests for the usage code, run against a fake runtime and a settings file in its user data
 * folder. The event test hands createAnalytics its own send function, so it can read each request
 * body and choose the collector's status. The key and star rules are called as plain functions,
 * while the last two tests go through Usage and ask over the page channels as the home screen
 * would. The clock stands still at day 1000, and each test gets a fresh runtime.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeRuntime, type FakePage, type FakeRuntime } from '../../test/fakes/runtime'
import { createAnalytics, type AnalyticsClient } from './analytics'
import { extractAnalyticsKeys } from './analytics-keys'
import { USAGE } from './channels'
import { isUpgradeLaunch, shouldShowStarPrompt } from './star-prompt'
import { Usage } from './usage'

const DAY_MS = 86_400_000

let runtime: FakeRuntime
let page: FakePage
let settingsPath: string

beforeEach(async () => {
  // Date alone is faked. Real timers must go on running, because the event test waits with
  // setTimeout for its sends to finish.
  vi.useFakeTimers({ toFake: ['Date'], now: 1_000 * DAY_MS })
  runtime = fakeRuntime()
  page = await runtime.openPage('shell')
  settingsPath = join(runtime.program.folders.userData, 'app-settings.json')
})
afterEach(() => {
  vi.useRealTimers()
  runtime.dispose()
})

const settings = () => JSON.parse(readFileSync(settingsPath, 'utf8')) as Record<string, unknown>

test('the first event of an installation introduces it, again and again until the collector has heard', async () => {
  const sent: { client_id: string; user_location?: object; events: { name: string; params: Record<string, unknown> }[] }[] = []
  let status = 500
  // The same object comes back for every event, and createAnalytics itself sets isNew to false on
  // it once a reply is ok.
  const client: AnalyticsClient = { id: 'c1', isNew: true, introduced: vi.fn() }
  let isAllowed = true
  const analytics = createAnalytics({
    keys: { measurementId: 'G-1', apiSecret: 'a b' },
    isAllowed: () => isAllowed,
    client: () => client,
    country: () => 'pt',
    // The hyphens break the pattern for names, so this parameter must be missing from what is
    // sent.
    baseParameters: () => ({ ui_lang: 'pt', 'not-a-name': 1 }),
    send: async (address, request) => {
      expect(address).toContain('measurement_id=G-1&api_secret=a%20b')
      sent.push(JSON.parse(request!.body as string) as (typeof sent)[number])
      // The body has to be null, since a 204 response may not carry one.
      return new Response(null, { status })
    },
  })
  // track returns nothing to wait for. One timer turn lets the pending promises settle, and splice
  // empties the list so that the next call sees its own requests alone.
  const track = async (name: string, parameters?: Record<string, unknown>) => {
    analytics.track(name, parameters)
    await new Promise(resolve => setTimeout(resolve))
    return sent.splice(0).map(({ events }) => events.map(event => event.name))
  }
  // The 500 leaves the client new, so the following event has to carry the introduction again.
  expect(await track('app_launch')).toEqual([['install_first_launch', 'app_launch']])
  status = 204
  // Two events in one turn: the first marks the introduction as under way before it awaits
  // anything, so the second goes out with its own event alone.
  analytics.track('file_open', { ext: 'x'.repeat(150), ui_lang: 'en' })
  analytics.track('file_open')
  await new Promise(resolve => setTimeout(resolve))
  const [first, second] = sent.splice(0)
  expect([first!.events.length, second!.events.length, first!.user_location]).toEqual([2, 1, { country_id: 'PT' }])
  // The event's own ui_lang wins over the base one, and 150 characters are cut to 100.
  expect(first!.events[1]!.params).toEqual({
    session_id: String(1_000 * DAY_MS),
    engagement_time_msec: 100,
    ui_lang: 'en',
    ext: 'x'.repeat(100),
  })
  expect(client.introduced).toHaveBeenCalledOnce()
  expect(await track('file_open')).toEqual([['file_open']])
  // A name may not begin with a digit.
  expect(await track('9lives')).toEqual([])
  isAllowed = false
  expect(await track('file_open')).toEqual([])
})

test('keys count only when both are there', () => {
  const keys = (dovetrailAnalytics: unknown) => extractAnalyticsKeys({ dovetrailAnalytics })
  expect(keys({ measurementId: ' G-1 ', apiSecret: 's' })).toEqual({ measurementId: 'G-1', apiSecret: 's' })
  for (const wrong of [undefined, 'G-1', { measurementId: 'G-1' }, { measurementId: 'G-1', apiSecret: ' ' }]) {
    expect(keys(wrong)).toBeUndefined()
  }
})

test('a star is asked for only of those who use the program, twice at most, and never again once given', () => {
  // With firstRunAt at 0 the installation is 100 days old, and 5 opened documents just reach the
  // minimum. Each further case changes this state in one respect; 13 and 14 days lie on either
  // side of the waiting time.
  const now = 100 * DAY_MS
  const used = { firstRunAt: 0, docOpens: 5, resolved: false }
  for (const [state, answer] of [
    [used, true],
    [{ ...used, firstRunAt: now - 2 * DAY_MS }, false],
    [{ ...used, firstRunAt: undefined }, false],
    [{ ...used, docOpens: 4 }, false],
    [{ ...used, shownCount: 1, lastShownAt: now - 13 * DAY_MS }, false],
    [{ ...used, shownCount: 1, lastShownAt: now - 14 * DAY_MS }, true],
    [{ ...used, shownCount: 2 }, false],
    [{ ...used, resolved: true }, false],
  ] as const)
    expect(shouldShowStarPrompt(state, now), JSON.stringify(state)).toBe(answer)
  // Without a remembered version, the finished introduction decides.
  expect([isUpgradeLaunch('1', '2', false), isUpgradeLaunch('2', '2', true), isUpgradeLaunch(undefined, '2', true)]).toEqual([
    true,
    false,
    true,
  ])
})

test('after an update the star is asked for at once, and the question stands until it is answered', async () => {
  // The fake program runs as 0.0.0, so this stored version makes the launch an upgrade.
  writeFileSync(settingsPath, JSON.stringify({ lastRunVersion: '0.0.0-old', theme: 'dark' }))
  const usage = new Usage(runtime, settingsPath)
  usage.answerRequests(() => undefined)
  usage.programStarted()
  usage.documentOpened('docx')
  const ask = () => runtime.ask(page, USAGE.requests.starPromptShouldShow)
  // One document on the first day fails the ordinary rule, so this yes comes from the update. The
  // second ask repeats the granted answer without counting another showing, hence shownCount 1
  // below.
  expect([await ask(), await ask()]).toEqual([
    { show: true, docOpens: 1 },
    { show: true, docOpens: 1 },
  ])
  await runtime.ask(page, USAGE.requests.starPromptAction, 'later')
  // The answer cleared the grant and the update rule is used up, so the ordinary rule refuses.
  expect(await ask()).toEqual({ show: false, docOpens: 1 })
  expect(settings()).toMatchObject({ theme: 'dark', lastRunVersion: '0.0.0', starPrompt: { shownCount: 1, docOpens: 1 } })
  await runtime.ask(page, USAGE.requests.starPromptAction, 'starred')
  // Once the star is given, opened documents are no longer counted.
  usage.documentOpened('docx')
  expect(settings().starPrompt).toMatchObject({ resolved: true, docOpens: 1 })
})

test('a choice about statistics that cannot be stored changes nothing', async () => {
  // The path lies below a regular file, so writing there must fail.
  const usage = new Usage(runtime, join(settingsPath, 'no-folder'))
  writeFileSync(settingsPath, '{}')
  usage.answerRequests(() => undefined)
  await expect(runtime.ask(page, USAGE.requests.setAnalyticsEnabled, false)).rejects.toThrow()
  expect(await runtime.ask(page, USAGE.requests.getAnalyticsEnabled)).toBe(true)
})
