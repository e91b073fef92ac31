import { recordOf } from '../../common'

export interface AnalyticsKeys {
  measurementId: string
  apiSecret: string
}

/** Packaging writes them into the program's manifest. Without them nothing is ever sent. */
export function extractAnalyticsKeys(manifest: unknown): AnalyticsKeys | undefined {
  const { measurementId, apiSecret } = recordOf(recordOf(manifest).dovetrailAnalytics)
  const keys = { measurementId: trimmed(measurementId), apiSecret: trimmed(apiSecret) }
  return keys.measurementId && keys.apiSecret ? keys : undefined
}

function trimmed(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}
