// What a page gives with its requests, in the form that the back end relies on.

import { flag, list, number, oneOf, optional, record, recordOf, text, type Check } from '../../common'
import type { AgentImage, AgentMessage, AgentToolDef, AgentToolResult, AiSettings, AiStreamRequest, AiToolCall } from './channels'

/** Any JSON: it goes to the provider as it is. */
const json: Check<unknown> = value => value
const jsonRecord: Check<Record<string, unknown>> = value => recordOf(value)

const toolCall = record<AiToolCall>({
  id: text,
  name: text,
  input: json,
  inputError: optional(text),
  truncated: optional(oneOf(true)),
  providerData: optional(jsonRecord),
})

type MessageOf<Role> = Extract<AgentMessage, { role: Role }>

const MESSAGES = {
  user: record<MessageOf<'user'>>({
    role: oneOf('user'),
    text,
    images: optional(list(record<AgentImage>({ base64: text, mime: text }))),
  }),
  assistant: record<MessageOf<'assistant'>>({
    role: oneOf('assistant'),
    text,
    toolCalls: optional(list(toolCall)),
    reasoning: optional(text),
  }),
  tool: record<MessageOf<'tool'>>({
    role: oneOf('tool'),
    results: list(record<AgentToolResult>({ id: text, name: text, output: text, isError: optional(flag) })),
  }),
}

const message: Check<AgentMessage> = value => MESSAGES[oneOf('user', 'assistant', 'tool')(recordOf(value).role)](value)

export const streamRequest = record<AiStreamRequest>({
  requestId: text,
  system: text,
  messages: list(message),
  tools: optional(list(record<AgentToolDef>({ name: text, description: text, inputSchema: jsonRecord }))),
  maxTokens: optional(number),
})

/** Fields that this version does not know are kept. */
export const aiSettings: Check<AiSettings> = value => {
  const { provider, providers } = recordOf(value)
  if (typeof provider !== 'string' || !provider || typeof providers !== 'object' || providers === null) {
    throw new TypeError('the AI settings are missing')
  }
  return value as AiSettings
}
