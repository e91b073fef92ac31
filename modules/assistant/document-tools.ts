// What the model gets of the open document and of attached files, and how it reads on where a text is too long to give whole.

import type { ReactNode } from 'react'
import { errorText, ownEntry, plainSigns, searchedText } from '../../common'
import type { AgentToolDef, AiToolCall } from '../../main/ai/channels'
import { TEXT_SLICE_CHARS } from '../../main/hosts/shared/assistant-files/channels'

/** What an editor lets the assistant know and do. */
export interface AssistantDocument {
  /** For the user's eyes. */
  name: string
  /** Reads the document's text. It may tell the answer that waits for it what it does. */
  readText: (answer?: RunningAnswer) => string | Promise<string>
  /** As it reads once all changes are accepted, without what was said about it. Missing where the text holds nothing else. */
  readAgreed?: () => string | Promise<string>
  /** Where the user is and what he has selected, in words for the model: what he means by "this". */
  tellPlace?: () => string | Promise<string>
  /** At the cursor. Missing where the document takes no pictures; fails with words for the model. */
  insertPicture?: (picture: File) => Promise<void>
  /** What a review has found stands beside its clauses. Missing where the document cannot show or change it. */
  showFindings?: (review: ReviewedContract) => void
  /** What else the model may call. */
  tools?: readonly AssistantTool[]
  /** What can be chosen for the next answer, under the question. `ask` asks a question. */
  choices?: (ask: (question: string) => void) => ReactNode
  /**
   * An answer has ended, however it did. What this gives stands below it: what was changed, and the way back. Lines of text are kept with
   * the answer.
   */
  endAnswer?: () => ReactNode | readonly string[]
}

/** A contract, as it stands against the rules of a playbook. */
export interface ReviewedContract {
  playbook: string
  findings: readonly ReviewFinding[]
  /** The service remembers what has become of it. */
  settle: (finding: ReviewFinding, state: 'applied' | 'dismissed') => void
}

export interface ReviewFinding {
  id: string
  title: string
  /** How the clause must read. */
  position: string
  /** The words of the clause; missing where the contract has none. */
  quote?: string
}

/** The answer for which a tool works, or the document is read. */
export interface RunningAnswer {
  readonly stopped: AbortSignal
  stop(): void
  /** What the user sees meanwhile, in place of the tool's label. */
  readonly say: (activity: string) => void
  /** The user writes where the tool is to, and may not know that his answer waits for him. */
  readonly waitForUser: (untilHeIsDone: Promise<void>) => Promise<void>
}

export interface AssistantTool extends AgentToolDef {
  /** What the user sees while it works, as in "Searching the web…". */
  label: string
  /** The text is read by the model; a failure is too. */
  run(input: Record<string, unknown>, answer: RunningAnswer): string | Promise<string>
}

/** A long text is given in slices. */
export interface TextSource {
  read(offset: number, maxChars: number): Promise<{ text: string; totalChars: number }>
  /** The text may have changed. */
  forget?: () => void
}

/** Characters that a tool answers. A model takes little more with the document, and cells alone may hold a hundred megabytes. */
const MOST_TOLD_CHARS = 100_000
const CUT = '… (cut here: it is too long. Ask for less at once)'

export function shortTold(text: string): string {
  return text.length > MOST_TOLD_CHARS ? text.slice(0, MOST_TOLD_CHARS) + CUT : text
}

/** A long document takes seconds to be read, so its text is kept until something may have changed it. */
export function sourceOf(readText: () => string | Promise<string>): TextSource {
  let known: Promise<string> | undefined
  return {
    async read(offset, maxChars) {
      known ??= Promise.resolve(readText())
      const text = await known
      return { text: text.slice(offset, offset + maxChars), totalChars: text.length }
    },
    forget() {
      known = undefined
    },
  }
}

/** The one tool that changes nothing. */
export const READ_TEXT = 'read_text'

export function readTextTool(label: string, sources: ReadonlyMap<string, TextSource>): AssistantTool {
  return {
    name: READ_TEXT,
    label,
    description:
      'Reads the open document or an attached file from a position on, or finds words in it. Use it where the text you were given ends early. ' +
      'What was read longest ago in an answer is shortened, so write down in "notes" what you need of the piece before.',
    inputSchema: {
      type: 'object',
      properties: {
        name: { type: 'string', description: 'The name of the document or the attached file' },
        from: { type: 'integer', description: 'The position of the first character, counted from 0' },
        find: { type: 'string', description: 'Words to look for, instead of reading on: tells where they stand' },
        notes: { type: 'string', description: 'For yourself: what matters of the pieces so far, with pages or clauses' },
      },
      required: ['name'],
    },
    async run({ name, from, find }) {
      const source = sourceCalled(String(name), sources)
      if (!source) throw new Error(`There is no text "${String(name)}". There are: ${[...sources.keys()].join(', ')}`)
      if (typeof find === 'string' && find.trim()) return toldMatches(source, find.trim())
      const offset = Math.max(0, Math.floor(Number(from) || 0))
      const { text, totalChars } = await source.read(offset, TEXT_SLICE_CHARS)
      return `Characters ${offset} to ${offset + text.length} of ${totalChars}:\n${text}`
    },
  }
}

const MOST_MATCHES = 40
const AROUND = 120
/** How the pages of PDF files are told. */
const PAGE = '[Page '

/** Models leave out the ending, and accents. Another file is never read in place of the one that is named. */
function sourceCalled(name: string, sources: ReadonlyMap<string, TextSource>): TextSource | undefined {
  const stemOf = (one: string): string => searchedText(one.trim()).replace(/\.[a-z]\w{1,3}$/, '')
  const alike = [...sources].filter(([known]) => stemOf(known) === stemOf(name))
  return sources.get(name) ?? (alike.length === 1 ? alike[0]![1] : undefined)
}

/** Each with its position, its page and the words around it. */
async function toldMatches(source: TextSource, words: string): Promise<string> {
  let text = ''
  for (let total = Infinity; text.length < total;) {
    const piece = await source.read(text.length, TEXT_SLICE_CHARS)
    if (!piece.text) break
    text += piece.text
    total = piece.totalChars
  }
  const searched = plainSigns(text)
  const places = placesIn(searched, words)
  if (places.length === 0) return `"${words}" does not stand in it${wordsAlone(searched, words)}`
  const lines = places.slice(0, MOST_MATCHES).map(at => {
    const start = text.lastIndexOf(PAGE, at)
    const page = start < 0 ? 0 : Number.parseInt(text.slice(start + PAGE.length))
    const around = text.slice(Math.max(0, at - AROUND), at + words.length + AROUND).replaceAll(/\s+/g, ' ')
    return `- ${at}${page ? `, page ${page}` : ''}: …${around}…`
  })
  const rest = places.length > MOST_MATCHES ? `, of which these are the first ${MOST_MATCHES}` : ''
  return `It stands there ${places.length} times${rest}. Positions:\n${lines.join('\n')}`
}

/** Accents and capitals are not asked for: recognised pages lack them. Words may go on in the next line, and be divided by it. */
function placesIn(searched: string, words: string): number[] {
  const letters = Array.from(plainSigns(words.normalize()).replaceAll(/\s+/g, ' '), sign =>
    sign.replace(/[\\^$.*+?()[\]{}|/]/, String.raw`\$&`),
  )
  const pattern = letters.join(String.raw`\p{M}*(?:[-\u00ad]\s+)?`).replaceAll(' ', String.raw`\s+`)
  return Array.from(searched.matchAll(new RegExp(pattern, 'giu')), ({ index }) => index)
}

/** Who looks for "Leitão crack wall" means a place that says so in other words. */
function wordsAlone(searched: string, words: string): string {
  const alone = [...new Set(words.split(/[\s,;]+/))].filter(word => word.length > 2)
  if (alone.length < 2) return ''
  const counts = alone.map(word => `"${word}" ${placesIn(searched, word).length}`)
  return `, but its words alone do so many times: ${counts.join(', ')}. Look for the rarest of them`
}

/** The result goes to the model; the failure of a tool is a result as well. */
export async function runTool(
  tools: readonly AssistantTool[],
  call: AiToolCall,
  answer: RunningAnswer,
): Promise<{ output: string; isError?: true }> {
  if (call.truncated) {
    return { output: 'An answer has a greatest length, and the call was cut there. Give a long text in several calls.', isError: true }
  }
  if (call.inputError) return { output: `The arguments cannot be read: ${call.inputError}`, isError: true }
  const tool = tools.find(({ name }) => name === call.name)
  if (!tool) return { output: `There is no tool "${call.name}"`, isError: true }
  const input = readArgument(tool.inputSchema as Schema, Object(call.input)) as Record<string, unknown>
  const refusal = missingArguments(tool, input) ?? wrongArguments(tool, input)
  if (refusal) return { output: refusal, isError: true }
  try {
    return { output: shortTold(await tool.run(input, answer)) }
  } catch (error) {
    return { output: errorText(error), isError: true }
  }
}

/** More than the first ones say nothing new. */
const MOST_FAULTS = 5

interface Schema {
  type?: string
  enum?: readonly unknown[]
  required?: readonly string[]
  properties?: Readonly<Record<string, Schema>>
  items?: Schema
}

const KINDS: Readonly<Record<string, { words: string; fits: (value: unknown) => boolean }>> = {
  array: { words: 'a list', fits: Array.isArray },
  object: { words: 'an object', fits: value => typeof value === 'object' && !Array.isArray(value) },
  integer: { words: 'a number', fits: Number.isFinite },
  number: { words: 'a plain number, such as 1250.5', fits: Number.isFinite },
  boolean: { words: 'true or false', fits: value => typeof value === 'boolean' },
  string: { words: 'a text', fits: value => typeof value !== 'object' },
}

/** "1.000" is a thousand for some, and one for others. */
const UNCLEAR_NUMBER = /^\s*[-+]?\d{1,3}(?:[.,]\d{3})+\s*$/

/**
 * Models write lists, objects and numbers as texts too, also within each other, one record where a list of them is wanted, and a bare text
 * for one that needs no more.
 */
function readArgument(schema: Schema, value: unknown): unknown {
  const { type, properties = {}, items } = schema
  const [needed, ...others] = schema.required ?? []
  if (type === 'object' && typeof value === 'string' && needed && others.length === 0 && !/^\s*\{/.test(value)) return { [needed]: value }
  const isOne = typeof value === 'string' ? !/^\s*\[/.test(value) : typeof value === 'object' && value !== null && !Array.isArray(value)
  if (type === 'array' && items?.type === 'object' && isOne) return [readArgument(items, value)]
  if (typeof value === 'string' && type !== undefined && type !== 'string' && !UNCLEAR_NUMBER.test(value)) {
    try {
      return readArgument({ properties, ...(items && { items }) }, JSON.parse(value))
    } catch {
      return value
    }
  }
  if (Array.isArray(value)) return items ? value.map(one => readArgument(items, one)) : value
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value).flatMap(([name, one]) => {
      const known = ownEntry(properties, name)
      // Some models name every argument, and give null for those that they leave out.
      return known && one === null ? [] : [[name, readArgument(known ?? {}, one)]]
    }),
  )
}

function wrongArguments({ name, inputSchema }: AssistantTool, input: Record<string, unknown>): string | undefined {
  const wrong = faultsIn(inputSchema as Schema, input, '')
  return wrong.length > 0 ? `Nothing was done by "${name}": ${wrong.slice(0, MOST_FAULTS).join(', ')}.` : undefined
}

/** `name` is that of the argument, or of the place in it: "payments[0].amount". */
function faultsIn({ type = '', enum: choices, properties, items }: Schema, value: unknown, name: string): string[] {
  const kind = KINDS[type]
  if (value === undefined || value === null) return []
  if (choices && !choices.includes(value)) return [`${quoted(name)} has to be one of ${choices.join(', ')}`]
  if (kind && !kind.fits(value)) return [`${quoted(name)} has to be ${kind.words}`]
  if (Array.isArray(value)) return items ? value.flatMap((one, at) => faultsIn(items, one, `${name}[${at}]`)) : []
  if (typeof value !== 'object' || !properties) return []
  return Object.entries(value).flatMap(([inner, one]) => {
    const schema = ownEntry(properties, inner)
    if (schema) return faultsIn(schema, one, name ? `${name}.${inner}` : inner)
    // A sheet that is named by itself, say: passed over, the call would change another one. Of lists the tools tell themselves.
    return name === '' ? [`${quoted(inner)} is unknown to it`] : []
  })
}

/** Models forget arguments, or give them other names. */
function missingArguments({ name, inputSchema }: AssistantTool, input: Record<string, unknown>): string | undefined {
  const { required = [], properties = {} } = inputSchema as Schema
  const missing = required.filter(argument => input[argument] === undefined || input[argument] === null)
  if (missing.length === 0) return undefined
  const unknown = Object.keys(input).filter(argument => !Object.hasOwn(properties, argument))
  const others = unknown.length > 0 ? ` It does not know ${unknown.map(quoted).join(', ')}.` : ''
  return `Nothing was done: "${name}" needs ${missing.map(quoted).join(' and ')}.${others}`
}

function quoted(name: string): string {
  return `"${name}"`
}
