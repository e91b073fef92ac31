// What comes from outside has any form; these give its fields the form that is expected, or an empty one.

export type JsonRecord = Record<string, unknown>

export function recordOf(value: unknown): JsonRecord {
  return typeof value === 'object' && value !== null ? (value as JsonRecord) : {}
}

/** The records of a list. */
export function listOf(value: unknown): JsonRecord[] {
  return Array.isArray(value) ? value.map(recordOf) : []
}

/** The texts of a list. */
export function textsOf(value: unknown): string[] {
  return Array.isArray(value) ? value.filter(item => typeof item === 'string') : []
}

export function textOf(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

/** Empty when the text is no JSON. */
export function parseRecord(text: string): JsonRecord {
  try {
    return recordOf(JSON.parse(text))
  } catch {
    return {}
  }
}
