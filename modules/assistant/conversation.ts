// One conversation about a document: what was said, the answer that is being written, and the tools that the model calls for it.

import { failureText } from '../../page/strings'
import type { AssistantApi } from '../../bridge'
import { toldText, type Lang } from '../../common'
import type { AiReadiness, AiStreamRequest, AiToolCall, AnswerPiece } from '../../main/ai/channels'
import type { ChatRecord, ToolRecord } from '../../main/projects/channels'
import { Store } from '../editor'
import type { Texts } from '../../page/strings'
import {
  READ_TEXT,
  readTextTool,
  runTool,
  shortTold,
  sourceOf,
  type AssistantDocument,
  type AssistantTool,
  type TextSource,
  type RunningAnswer,
} from './document-tools'
import { History, withRoom, type Attachment, type ChatMessage, type ToolUse } from './history'
import { instructions, startOf } from './instructions'
import { streamAnswer } from './pieces'
import { programTools } from './program-tools'
import { serviceTools } from './service-tools'
import type { AssistantKey } from './strings'

export interface ConversationState {
  messages: readonly ChatMessage[]
  isWriting: boolean
  /** Missing until it is known. */
  readiness?: AiReadiness
  /** What was said earlier cannot be read now. */
  isIncomplete: boolean
  /** Why what is said now is not kept, in a sentence for the user. */
  notKept?: string | undefined
}

/** What the conversation is about, and the language it is held in; both may change. */
export interface Surroundings {
  document: AssistantDocument
  lang: Lang
  t: Texts<AssistantKey>
}

/** What one request gave. */
interface Round {
  text: string
  reasoning: string
  calls: AiToolCall[]
  end?: Extract<AnswerPiece, { type: 'done' | 'error' }>
}

/** A model that calls tools without an end gets none any more, and has to answer. A deck of forty slides, one at a time, takes fewer. */
const MOST_ROUNDS = 60
const TELL_REST = 'This answer can take no more steps. Tell the user what is done and what is left; he can ask you to go on.'
/** Some models end without a word after their last tool. What is done must not look like a failure, or the user would have it done again. */
const TELL_USER = 'Tell the user in a sentence what you have done or found.'
/** Pieces of an answer come by the hundred in a second. */
const SHOW_EVERY_MS = 40
/** An answer that takes long to draw, such as a huge table, leaves the page this many times as long for the user. */
const REST = 3

/** A question that is being written. */
export interface Unsent {
  text: string
  attachments: readonly Attachment[]
}

export class Conversation {
  readonly store = new Store<ConversationState>({ messages: [], isWriting: false, isIncomplete: false })
  readonly #mark = `#${crypto.randomUUID().slice(0, 8)}#`
  readonly #sources = new Map<string, TextSource>()
  #history: History
  #unsent: Unsent = { text: '', attachments: [] }
  /** The answer that is being written; what is shown are copies of it. */
  #draft: ChatMessage | undefined
  #requestId: string | undefined
  #stopping = new AbortController()
  #lastId = 0
  /** How many records of the chat are shown. */
  #shownRecords = 0
  #showing: ReturnType<typeof setTimeout> | undefined
  #drawingMs = 0

  constructor(
    private readonly api: AssistantApi,
    private surroundings: Surroundings,
  ) {
    this.#history = new History(api, this.#mark, this.#sources)
  }

  /** Shows what was said about the document before. May be asked again while a part of it is missing. */
  readonly open = async (): Promise<void> => {
    const shown = this.#shownRecords
    const { records, isIncomplete = false } = await this.api.loadChat()
    const earlier = records.slice(0, Math.max(0, records.length - shown))
    this.#shownRecords += earlier.length
    const messages = earlier.filter(isNotReplaced).map(record => this.#fromRecord(record))
    // The program ended, or the document was closed, before the answer came: it can be asked for again.
    if (messages.at(-1)?.role === 'user') messages.push({ id: ++this.#lastId, role: 'assistant', text: '', failure: { text: '' } })
    this.#change({ messages: [...messages, ...this.store.snapshot.messages], isIncomplete })
  }

  /** The user may close the panel to read on in the document before he sends it. */
  get unsent(): Unsent {
    return this.#unsent
  }

  keepUnsent(change: Partial<Unsent>): void {
    this.#unsent = { ...this.#unsent, ...change }
  }

  update(surroundings: Surroundings): void {
    this.surroundings = surroundings
  }

  async checkReadiness(): Promise<void> {
    this.#change({ readiness: await this.api.assistantReadiness() })
  }

  async ask(text: string, attachments: readonly Attachment[] = []): Promise<void> {
    if (this.store.snapshot.isWriting || !text.trim()) return
    const question: ChatMessage = { id: ++this.#lastId, role: 'user', text: text.trim(), ...(attachments.length > 0 && { attachments }) }
    this.#change({ messages: [...this.store.snapshot.messages, question] })
    void this.#remember(question)
    await this.#answer()
  }

  /** Asks the last question again. */
  readonly retryLast = (): void => {
    if (this.store.snapshot.isWriting) return
    const last = this.store.snapshot.messages.findLastIndex(({ role }) => role === 'user')
    this.#change({ messages: this.store.snapshot.messages.slice(0, last + 1) })
    if (last >= 0) void this.#answer()
  }

  /** What stops the latest answer. */
  get stopped(): AbortSignal {
    return this.#stopping.signal
  }

  stop(): void {
    this.#stopping.abort()
    if (this.#requestId) void this.api.cancelAnswer(this.#requestId)
  }

  async clear(): Promise<void> {
    this.stop()
    this.#shownRecords = 0
    this.#sources.clear()
    this.#history = new History(this.api, this.#mark, this.#sources)
    this.#change({ messages: [], isIncomplete: false })
    await this.api.clearChat()
  }

  async #answer(): Promise<void> {
    const answer: ChatMessage = { id: ++this.#lastId, role: 'assistant', text: '', state: 'writing' }
    // A panel that is closed and opened meanwhile brings another one.
    const { document } = this.surroundings
    this.#stopping = new AbortController()
    this.#draft = answer
    this.#change({ messages: [...this.store.snapshot.messages, answer], isWriting: true })
    try {
      const asked = this.store.snapshot.messages.findLast(({ role }) => role === 'user')?.text ?? ''
      const named = webAddressesIn(asked)
      if (named.length > 0) await this.api.allowWebPages(named)
      await this.#writeAnswer(answer)
    } catch (error) {
      answer.failure = { text: failureText(error) }
    }
    if (answer.state === 'writing') delete answer.state
    delete answer.activity
    const outcome = document.endAnswer?.()
    if (isNotes(outcome)) answer.notes = outcome.length > 0 ? outcome : undefined
    else answer.outcome = outcome
    this.#change({ isWriting: false })
    this.#draft = undefined
    const isCleared = !this.store.snapshot.messages.some(({ id }) => id === answer.id)
    if ((answer.text || answer.tools) && !isCleared) await this.#remember({ ...answer, text: this.#asKept(answer) })
    // A key that the service refuses signs the user out.
    if (answer.failure) await this.checkReadiness()
  }

  async #writeAnswer(answer: ChatMessage): Promise<void> {
    const { document, lang, t } = this.surroundings
    const moment = { now: new Date(), place: shortTold((await document.tellPlace?.()) ?? '') }
    const readText = (): string | Promise<string> => document.readText(this.#runningOf(answer))
    const system = instructions(lang, await startOf(document.name, readText), moment, this.#mark)
    delete answer.activity
    this.#sources.set(document.name, sourceOf(readText))
    const messages = await this.#history.of(this.store.snapshot.messages)
    const canDraw = this.store.snapshot.readiness?.canDraw ?? false
    const tools = [
      readTextTool(t('readingText'), this.#sources),
      ...programTools({ api: this.api, document, canDraw, t }),
      ...serviceTools({ api: this.api, document, t }),
      ...(document.tools ?? []),
    ]

    let isTelling = false
    for (let round = 1; !this.stopped.aborted; round++) {
      const before = answer.text
      if (round === MOST_ROUNDS) messages.push({ role: 'user', text: TELL_REST })
      const offered = round < MOST_ROUNDS ? tools.map(({ name, description, inputSchema }) => ({ name, description, inputSchema })) : []
      const { text, reasoning, calls: wanted, end } = await this.#stream({ system, messages: withRoom(messages), tools: offered }, answer)
      // Some models go on calling them.
      const calls = offered.length > 0 ? wanted : []
      if (this.stopped.aborted) break
      if (end?.type === 'error') {
        answer.failure = { text: end.error, ...(end.errorCode && { code: end.errorCode }) }
        return
      }
      if (calls.length === 0 && !text && round > 1 && !isTelling) {
        isTelling = true
        messages.push({ role: 'user', text: TELL_USER })
        continue
      }
      if (calls.length === 0) {
        if (end?.stopReason === 'max_tokens') answer.state = 'cut-off'
        if (!answer.text) answer.failure = { text: '' }
        return
      }
      messages.push({ role: 'assistant', text, toolCalls: calls, ...(reasoning && { reasoning }) })
      const results = await this.#runTools(tools, calls, answer, document)
      messages.push({ role: 'tool', results })
      answer.tools = [...(answer.tools ?? []), ...usesOf(calls, results)]
      // Should the document be closed meanwhile, what was done must not look like a question without an answer.
      if (round === 1) void this.#remember({ ...answer, text: this.#asKept({ ...answer, state: 'stopped' }) })
      if (answer.text !== before) answer.text += '\n\n'
    }
    answer.state = 'stopped'
  }

  async #stream(request: Omit<AiStreamRequest, 'requestId'>, answer: ChatMessage): Promise<Round> {
    const { api } = this
    const requestId = crypto.randomUUID()
    const { text: textBefore, reasoning: reasoningBefore = '' } = answer
    const round: Round = { text: '', reasoning: '', calls: [] }
    this.#requestId = requestId
    try {
      await streamAnswer(api, { requestId, ...request }, pieces => {
        for (const piece of pieces) addPiece(round, piece)
        answer.text = textBefore + round.text
        answer.reasoning = reasoningBefore + round.reasoning
        this.#showSoon()
      })
      return round
    } finally {
      this.#requestId = undefined
    }
  }

  async #runTools(tools: readonly AssistantTool[], calls: readonly AiToolCall[], answer: ChatMessage, { name }: AssistantDocument) {
    const results = []
    const running = this.#runningOf(answer)
    for (const call of calls) {
      answer.activity = tools.find(({ name }) => name === call.name)?.label
      this.#showSoon()
      results.push({ id: call.id, name: call.name, ...(await runTool(tools, call, running)) })
      // Calls that come at once may read what the one before has changed.
      if (call.name !== READ_TEXT) this.#sources.get(name)?.forget?.()
      if (this.stopped.aborted) break
    }
    delete answer.activity
    return results
  }

  #runningOf(answer: ChatMessage): RunningAnswer {
    const say = (activity: string | undefined): void => {
      answer.activity = activity
      this.#showSoon()
    }
    const waitForUser = async (untilHeIsDone: Promise<void>): Promise<void> => {
      const { activity } = answer
      say(this.surroundings.t('waitsForUser'))
      await untilHeIsDone
      say(activity)
    }
    return { stopped: this.stopped, stop: () => this.stop(), say, waitForUser }
  }

  #fromRecord({ role, text, tools, attachments, notes }: ChatRecord): ChatMessage {
    const id = ++this.#lastId
    if (role !== 'user')
      return { id, role: 'assistant', text, ...(tools && { tools: tools.map(keptUse) }), ...(isNotes(notes) && { notes }) }
    return { id, role, text, ...(Array.isArray(attachments) && { attachments: attachments as Attachment[] }) }
  }

  /** Later a half answer must not look like a whole one. */
  #asKept({ text, state, failure }: ChatMessage): string {
    const end = failure ? 'brokenOff' : state === 'stopped' ? 'stopped' : state === 'cut-off' ? 'cutOff' : undefined
    return end ? `${text}\n\n*${this.surroundings.t(end)}*` : text
  }

  /** An answer on show is worth more than its place in the file. */
  async #remember({ role, text, tools, attachments, notes }: ChatMessage): Promise<void> {
    this.#shownRecords++
    try {
      await this.api.appendChat({
        role,
        text,
        ...(tools && { tools: tools.map(use => ({ ...use })) }),
        ...(attachments && { attachments }),
        ...(notes && { notes }),
      })
    } catch (error) {
      console.error('The conversation could not be kept.', error)
      this.#change({ notKept: toldText(error) })
    }
  }

  #change(change: Partial<ConversationState>): void {
    clearTimeout(this.#showing)
    this.#showing = undefined
    const draft = this.#draft
    const messages = (change.messages ?? this.store.snapshot.messages).map(message => (message.id === draft?.id ? { ...draft } : message))
    this.store.change({ ...change, messages })
  }

  #showSoon(): void {
    this.#showing ??= setTimeout(
      () => {
        const start = performance.now()
        this.#change({})
        requestAnimationFrame(() => setTimeout(() => (this.#drawingMs = performance.now() - start)))
      },
      Math.max(SHOW_EVERY_MS, REST * this.#drawingMs),
    )
  }
}

/** With or without their scheme, as people write them between other words. */
function webAddressesIn(text: string): string[] {
  const words = text.split(/\s+/).map(word => word.replace(/^[("'«“„<[]+|[)"'»”>\],.;:!?]+$/g, ''))
  return words.filter(word => /^(?:https?:\/\/)?[^\s/@:]+\.[^\s/@:.]{2,}(?:[:/?#]|$)/i.test(word))
}

function usesOf(calls: readonly AiToolCall[], results: readonly { output: string }[]): ToolUse[] {
  return results.map(({ output }, at) => ({ name: calls[at]!.name, input: JSON.stringify(calls[at]!.input ?? {}), output }))
}

function keptUse({ name, input = '', output = '' }: ToolRecord): ToolUse {
  return { name: String(name), input, output }
}

/** The user has stopped an answer and asked for another one. */
function isNotReplaced({ role }: ChatRecord, index: number, records: readonly ChatRecord[]): boolean {
  return role === 'user' || records[index + 1]?.role !== 'assistant'
}

function addPiece(round: Round, piece: AnswerPiece): void {
  switch (piece.type) {
    case 'delta':
      round.text += piece.text
      break
    case 'reasoning':
      round.reasoning += piece.text
      break
    case 'tool-call':
      round.calls.push(piece.toolCall)
      break
    case 'restart':
      Object.assign(round, { text: '', reasoning: '', calls: [] })
      break
    case 'done':
    case 'error':
      round.end = piece
      break
    case 'ping':
  }
}

function isNotes(outcome: unknown): outcome is readonly string[] {
  return Array.isArray(outcome) && outcome.every(note => typeof note === 'string')
}
