// The conversation as the model gets it: what was said, with the texts and pictures of the files that were attached.

import { errorText } from '../../common'
import type { AgentImage, AgentMessage, AiErrorCode } from '../../main/ai/channels'
import { SLICE_CHARS, type TextSource } from './document-tools'
import { givenText } from './instructions'

/** What the host of the editor does with attached files. */
export interface AttachmentApi {
  pickAttachments: () => Promise<{ accepted: Attachment[]; rejected: string[] } | null>
  readAttachment: (
    path: string,
    offset: number,
    maxChars: number,
  ) => Promise<{ ok: true; text: string; totalChars: number } | { ok: false; error: string }>
  readImage: (path: string) => Promise<({ ok: true } & AgentImage) | { ok: false; error: string }>
}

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
  /** What a tool is doing now. */
  activity?: string
  state?: 'writing' | 'stopped' | 'cut-off'
  failure?: { code?: AiErrorCode; text: string }
}

type Said = Extract<AgentMessage, { text: string }>

const IMAGE_EXTS = ['png', 'jpg', 'jpeg', 'gif', 'webp']

/** Beside the document, a model of today holds about twice as much. What is older is left out. */
const MOST_CHARS = 200_000

export class History {
  /** Files are read once. */
  readonly #questions = new Map<number, Said>()
  /** By which the model knows each attached text, by its path. */
  readonly #names = new Map<string, string>()

  /** Every attached text is added to the sources, where the model can read on. */
  constructor(
    private readonly api: AttachmentApi,
    private readonly mark: string,
    private readonly sources: Map<string, TextSource>,
  ) {}

  /** Fails when a file of the last question cannot be read. */
  async of(messages: readonly ChatMessage[]): Promise<AgentMessage[]> {
    const said: Said[] = []
    const lastQuestion = messages.findLast(({ role }) => role === 'user')
    for (const message of messages) {
      if (message.role === 'user') said.push(await this.#question(message, message === lastQuestion))
      else if (message.text) said.push({ role: 'assistant', text: message.text })
    }
    return newest(said)
  }

  /** The user must hear that a file cannot be read, but only of the question that brings it. */
  async #question(message: ChatMessage, isNew: boolean): Promise<Said> {
    const known = this.#questions.get(message.id)
    if (known) return known
    const texts = [message.text]
    const images: AgentImage[] = []
    const problems: string[] = []
    for (const attachment of message.attachments ?? []) {
      try {
        if (IMAGE_EXTS.includes(attachment.ext)) images.push(await this.#readImage(attachment))
        else texts.push(await this.#readText(attachment))
      } catch (error) {
        problems.push(errorText(error))
      }
    }
    if (problems.length > 0 && isNew) throw new Error(problems.join('\n'))
    texts.push(...problems.map(problem => `(An attached file cannot be read. ${problem})`))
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
    const start = await source.read(0, SLICE_CHARS)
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

/** A conversation has to begin with the user. */
function newest(said: readonly Said[]): Said[] {
  let chars = 0
  const tooOld = said.findLastIndex(({ text }) => (chars += text.length) > MOST_CHARS)
  const recent = said.slice(Math.min(tooOld + 1, said.length - 1))
  return recent.slice(recent.findIndex(({ role }) => role === 'user'))
}
