// The conversation as the model gets it: what was said, with the texts and pictures of the files that were attached.

import type { ReactNode } from 'react'
import type { AssistantApi } from '../../bridge'
import { errorText } from '../../common'
import type { AgentImage, AgentMessage, AiErrorCode } from '../../main/ai/channels'
import { TEXT_SLICE_CHARS } from '../../main/hosts/shared/assistant-files/channels'
import type { TextSource } from './document-tools'
import { givenText } from './instructions'

export interface Attachment {
  path: string
  name: string
  ext: string
}

export interface ChatMessage {
  id: number
  role: 'user' | 'assistant'
  text: string
  attachments?: readonly Attachment[]
  reasoning?: string
  /** What the model had done for it, in order. */
  tools?: readonly ToolUse[]
  /** What a tool is doing now. */
  activity?: string
  state?: 'writing' | 'stopped' | 'cut-off'
  failure?: { code?: AiErrorCode; text: string }
  /** What the editor tells about it, and shows itself. */
  outcome?: ReactNode
  /** The same in words. */
  notes?: readonly string[]
}

/** A call of a tool, as the chat keeps it. */
export interface ToolUse {
  name: string
  /** The arguments as JSON. */
  input: string
  output: string
}

type Said = Extract<AgentMessage, { text: string }>

/** Beside the document, a model of today holds about twice as much. What is older is left out. */
const MOST_CHARS = 200_000
/** Characters of the arguments and of the result of an earlier call: enough for numbers, ids and questions that it gave. */
const CALL_CHARS = 1_500
/**
 * Characters of a picture, for each that counts as text. Providers refuse requests of some 20 MB, and so would every later one be refused.
 */
const PICTURE_CHARS = 75

export class History {
  /** Files are read once. */
  readonly #questions = new Map<number, Said>()
  /** By which the model knows each attached text, by its path. */
  readonly #names = new Map<string, string>()

  /** Every attached text is added to the sources, where the model can read on. */
  constructor(
    private readonly api: AssistantApi,
    private readonly mark: string,
    private readonly sources: Map<string, TextSource>,
  ) {}

  /** From the newest back, so that no file is read for what is left out. A conversation has to begin with the user. */
  async of(messages: readonly ChatMessage[]): Promise<AgentMessage[]> {
    const said: AgentMessage[] = []
    let room = MOST_CHARS
    for (let index = messages.length - 1; index >= 0; index--) {
      const message = await this.#said(messages, index)
      if (!message) continue
      const { role, text } = message
      const isTooLarge = sizeOf(message) > room && said.length > 0
      // What follows is often about a long text that was pasted or written.
      if (isTooLarge && room > 0 && text.length > room) said.unshift({ role, text: `${text.slice(0, room)}…` })
      if (isTooLarge) break
      const calls = callsOf(messages[index]!)
      said.unshift(...calls, message)
      room -= sizeOf(message) + JSON.stringify(calls).length
    }
    return said.slice(said.findIndex(({ role }) => role === 'user'))
  }

  /** Nothing for questions that got no answer, but for the last one. */
  async #said(messages: readonly ChatMessage[], index: number): Promise<Said | undefined> {
    const { role, text } = messages[index]!
    if (role === 'assistant') return text ? { role, text } : undefined
    const isLast = index === messages.findLastIndex(other => other.role === 'user')
    return isLast || isAnswer(messages[index + 1]) ? this.#question(messages[index]!) : undefined
  }

  /** The user has been told of a file that cannot be read; the question stands without it. */
  async #question(message: ChatMessage): Promise<Said> {
    const known = this.#questions.get(message.id)
    if (known) return known
    const texts = [message.text]
    const images: AgentImage[] = []
    for (const attachment of message.attachments ?? []) {
      try {
        if (isPicture(attachment.ext)) images.push(await this.#readImage(attachment))
        else texts.push(await this.#readText(attachment))
      } catch (error) {
        texts.push(`An attached file cannot be read:\n${this.mark}\n${errorText(error)}\n${this.mark}`)
      }
    }
    const question: Said = { role: 'user', text: texts.join('\n\n'), ...(images.length > 0 && { images }) }
    this.#questions.set(message.id, question)
    return question
  }

  async #readImage({ path }: Attachment): Promise<AgentImage> {
    const reply = await this.api.readImage(path)
    if (!reply.ok) throw new Error(reply.error)
    return { base64: reply.base64, mime: reply.mime }
  }

  async #readText({ path, name }: Attachment): Promise<string> {
    const source: TextSource = {
      read: async (offset, maxChars) => {
        const reply = await this.api.readAttachment(path, offset, maxChars)
        if (!reply.ok) throw new Error(`${name}: ${reply.error}`)
        return reply
      },
    }
    const start = await source.read(0, TEXT_SLICE_CHARS)
    const ownName = this.#names.get(path) ?? this.#freeName(name)
    this.#names.set(path, ownName)
    this.sources.set(ownName, source)
    return givenText('The attached file', { ...start, name: ownName }, this.mark)
  }

  /** Versions of one document often have the same name in different folders. */
  #freeName(name: string): string {
    let free = name
    for (let number = 2; this.sources.has(free); number++) free = `${name} (${number})`
    return free
  }
}

/** What the tools answered a question ago is known to the model: the number of a draft that waits for an answer, or a review's findings. */
function callsOf({ id, tools = [] }: ChatMessage): AgentMessage[] {
  if (tools.length === 0) return []
  const idOf = (at: number): string => `earlier-${id}-${at}`
  return [
    { role: 'assistant', text: '', toolCalls: tools.map(({ name, input }, at) => ({ id: idOf(at), name, input: argumentsOf(input) })) },
    { role: 'tool', results: tools.map(({ name, output }, at) => ({ id: idOf(at), name, output: shortened(output) })) },
  ]
}

function argumentsOf(json: string): object {
  try {
    if (json.length <= CALL_CHARS) return Object(JSON.parse(json)) as object
  } catch {
    // The chat keeps the start of long ones only.
  }
  return { shortened: shortened(json) }
}

/** What tools have answered for this answer so far, with the pieces that were read longest ago cut down to their start. */
export function withRoom(messages: readonly AgentMessage[]): AgentMessage[] {
  let room = MOST_CHARS
  return messages
    .toReversed()
    .map((message): AgentMessage => {
      if (message.role !== 'tool') return message
      const results = message.results.toReversed().map(result => {
        room -= result.output.length
        return room < 0 ? { ...result, output: shortened(result.output) } : result
      })
      return { ...message, results: results.toReversed() }
    })
    .toReversed()
}

function shortened(text: string): string {
  return text.length > CALL_CHARS ? `${text.slice(0, CALL_CHARS)}… (the rest is no longer there; call again if you need it)` : text
}

/** What was looked up on the web for an answer: whoever reads it sees whether words of his document have left with it. */
export function searchesOf({ tools = [] }: ChatMessage): string[] {
  const searches = tools.filter(({ name }) => name === 'web_search' || name === 'find_pictures')
  return [...new Set(searches.map(({ input }) => searchIn(input)))]
}

function searchIn(input: string): string {
  const { query = input } = argumentsOf(input) as { query?: unknown }
  return String(query)
}

function sizeOf({ text, images = [] }: Said & { images?: readonly AgentImage[] }): number {
  return images.reduce((sum, { base64 }) => sum + base64.length / PICTURE_CHARS, text.length)
}

export function isPicture(extension: string): boolean {
  return ['png', 'jpg', 'jpeg', 'gif', 'webp'].includes(extension)
}

function isAnswer(message: ChatMessage | undefined): boolean {
  return message?.role === 'assistant' && message.text !== ''
}
