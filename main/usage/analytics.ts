// Anonymous events, each sent at once and forgotten: nothing is kept, and nobody waits for them or hears of their failures.

import type { AnalyticsKeys } from './analytics-keys'

/** The measurement protocol of the statistics service. */
const COLLECTOR = 'https://www.google-analytics.com/mp/collect'
const SEND_TIMEOUT_MS = 5_000
const ENGAGEMENT_MS = 100
const LONGEST_VALUE = 100
const INSTALL_FIRST_LAUNCH_EVENT = 'install_first_launch'
const EVENT_NAME_RE = /^[a-z]\w{0,39}$/i
const COUNTRY_CODE_RE = /^[a-z]{2}$/i

export type EventParameters = Readonly<Record<string, unknown>>

export interface Analytics {
  /** Never fails. */
  track(event: string, parameters?: EventParameters): void
}

export interface AnalyticsOptions {
  keys: AnalyticsKeys
  /** Asked at every event. */
  isAllowed: () => boolean
  /** Made with the first event that is sent, so that nobody who refuses gets an id. */
  client: () => AnalyticsClient
  baseParameters: () => EventParameters
  country: () => string | undefined
  send?: typeof fetch
}

/** Stands for one installation of the program. */
export interface AnalyticsClient {
  id: string
  /** The collector has not heard of it yet. */
  isNew: boolean
  introduced: () => void
}

export const NO_ANALYTICS: Analytics = { track: () => undefined }

export function createAnalytics({ keys, isAllowed, client, baseParameters, country, send = fetch }: AnalyticsOptions): Analytics {
  const sessionId = String(Date.now())
  const address = `${COLLECTOR}?measurement_id=${encodeURIComponent(keys.measurementId)}&api_secret=${encodeURIComponent(keys.apiSecret)}`
  let isIntroducing = false
  let known: AnalyticsClient | undefined

  const sendEvent = async (event: string, parameters: EventParameters): Promise<void> => {
    known ??= client()
    const common = { session_id: sessionId, engagement_time_msec: ENGAGEMENT_MS, ...sendable(baseParameters()) }
    const introduces = known.isNew && !isIntroducing
    const countryId = country()
    const body = {
      client_id: known.id,
      ...(countryId && COUNTRY_CODE_RE.test(countryId) && { user_location: { country_id: countryId.toUpperCase() } }),
      events: [
        ...(introduces ? [{ name: INSTALL_FIRST_LAUNCH_EVENT, params: common }] : []),
        { name: event, params: { ...common, ...sendable(parameters) } },
      ],
    }
    isIntroducing ||= introduces
    try {
      const signal = AbortSignal.timeout(SEND_TIMEOUT_MS)
      const headers = { 'Content-Type': 'application/json' }
      const response = await send(address, { method: 'POST', headers, body: JSON.stringify(body), signal })
      await response.body?.cancel()
      if (!introduces || !response.ok) return
      known.isNew = false
      known.introduced()
    } finally {
      if (introduces) isIntroducing = false
    }
  }

  return {
    track(event, parameters = {}) {
      if (!EVENT_NAME_RE.test(event) || !isAllowed()) return
      // Statistics are worth no message to anybody.
      sendEvent(event, parameters).catch(() => undefined)
    },
  }
}

function sendable(parameters: EventParameters): EventParameters {
  return Object.fromEntries(
    Object.entries(parameters)
      .filter(([name]) => EVENT_NAME_RE.test(name))
      .map(([name, value]) => [name, typeof value === 'string' ? value.slice(0, LONGEST_VALUE) : value]),
  )
}
