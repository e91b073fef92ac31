// What the protocols read alike: whole replies, errors, and the tools that a model calls.

import { CodedError, recordOf, textOf } from '../../../common'
import type { AiToolCall } from '../channels'
import { httpBodyDetail, parseToolInput } from '../transport'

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
