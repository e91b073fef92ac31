// What comes from a provider has any form; these give its fields the form that is expected, or an empty one.

import { CodedError } from '../../../common'
import type { AiToolCall } from '../channels'
import { httpBodyDetail, parseToolInput } from '../transport'

export function recordOf(value: unknown): Record<string, unknown> {
  return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}
}

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

export function textOf(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

/** `name` is that of the protocol's answers, as in "Claude returned ...". */
export function parseReply(body: string, name: string): unknown {
  try {
    return JSON.parse(body)
  } catch (cause) {
    throw new CodedError('bad-reply', `${name} returned an unparseable JSON body: ${httpBodyDetail(body)}`, { cause })
  }
}

export function throwIfError(error: unknown, fallback: string): void {
  if (error) throw new CodedError('provider', sseErrorText(error, fallback))
}

export function toolCall(id: string, name: string, json: string): AiToolCall {
  const { input, error } = parseToolInput(json)
  return { id: id || crypto.randomUUID(), name, input, ...(error !== undefined && { inputError: error }) }
}

function sseErrorText(error: unknown, fallback: string): string {
  const text = textOf(error) || textOf(recordOf(error).message)
  if (text) return text
  return typeof error === 'object' ? JSON.stringify(error) : fallback
}
