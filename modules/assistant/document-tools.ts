// What the model gets of the open document and of attached files, and how it reads on where a text is too long to give whole.

import type { ReactNode } from 'react'
import { errorText } from '../../common'
import type { AgentToolDef, AiToolCall } from '../../main/ai/channels'

/** What an editor lets the assistant know and do. */
export interface AssistantDocument {
  /** For the user's eyes. */
  name: string
  /** It may tell the answer that waits for it what it does. */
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
  /** An answer has ended, however it did. What this gives stands below it: what was changed, and the way back. */
  endAnswer?: () => ReactNode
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
  /** Of the clause; missing where the contract has none. */
  quote?: string
}

/** The answer for which a tool works, or the document is read. */
export interface RunningAnswer {
  readonly stopped: AbortSignal
  stop(): void
  /** What the user sees meanwhile, in place of the tool's label. */
  readonly say: (activity: string) => void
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
}

/** What is read of an attachment at once; hosts give no more. */
export const SLICE_CHARS = 48_000
/** Of what a tool answers. A model takes little more with the document, and cells alone may hold a hundred megabytes. */
const MOST_TOLD_CHARS = 100_000
const CUT = '… (cut here: it is too long. Ask for less at once)'

export function shortTold(text: string): string {
  return text.length > MOST_TOLD_CHARS ? text.slice(0, MOST_TOLD_CHARS) + CUT : text
}

export function sourceOf(readText: () => string | Promise<string>): TextSource {
  return {
    async read(offset, maxChars) {
      const text = await readText()
      return { text: text.slice(offset, offset + maxChars), totalChars: text.length }
    },
  }
}

export function readTextTool(label: string, sources: ReadonlyMap<string, TextSource>): AssistantTool {
  return {
    name: 'read_text',
    label,
    description: 'Reads the open document or an attached file from a position on. Use it where the text you were given ends early.',
    inputSchema: {
      type: 'object',
      properties: {
        name: { type: 'string', description: 'The name of the document or the attached file' },
        from: { type: 'integer', description: 'The position of the first character, counted from 0' },
      },
      required: ['name', 'from'],
    },
    async run({ name, from }) {
      const source = sources.get(String(name))
      if (!source) throw new Error(`There is no text "${String(name)}". There are: ${[...sources.keys()].join(', ')}`)
      const offset = Math.max(0, Math.floor(Number(from) || 0))
      const { text, totalChars } = await source.read(offset, SLICE_CHARS)
      return `Characters ${offset} to ${offset + text.length} of ${totalChars}:\n${text}`
    },
  }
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
  const input = readArguments(tool, Object(call.input) as Record<string, unknown>)
  const refusal = missingArguments(tool, input) ?? wrongArguments(tool, input)
  if (refusal) return { output: refusal, isError: true }
  try {
    return { output: shortTold(await tool.run(input, answer)) }
  } catch (error) {
    return { output: errorText(error), isError: true }
  }
}

interface Schema {
  required?: readonly string[]
  properties?: Readonly<Record<string, { type?: string; enum?: readonly unknown[] }>>
}

const KINDS: Readonly<Record<string, { words: string; fits: (value: unknown) => boolean }>> = {
  array: { words: 'a list', fits: Array.isArray },
  object: { words: 'an object', fits: value => typeof value === 'object' && !Array.isArray(value) },
  integer: { words: 'a number', fits: Number.isFinite },
  boolean: { words: 'true or false', fits: value => typeof value === 'boolean' },
  string: { words: 'a text', fits: value => typeof value !== 'object' },
}

/** Models write lists, objects and numbers as texts too. */
function readArguments({ inputSchema }: AssistantTool, input: Record<string, unknown>): Record<string, unknown> {
  const { properties = {} } = inputSchema as Schema
  const read = (argument: string, value: unknown): unknown => {
    const { type = 'string' } = properties[argument] ?? {}
    if (typeof value !== 'string' || type === 'string') return value
    try {
      return JSON.parse(value)
    } catch {
      return value
    }
  }
  return Object.fromEntries(Object.entries(input).map(([argument, value]) => [argument, read(argument, value)]))
}

function wrongArguments({ name, inputSchema }: AssistantTool, input: Record<string, unknown>): string | undefined {
  const { properties = {} } = inputSchema as Schema
  const wrong = Object.entries(input).flatMap(([argument, value]) => {
    const { type = '', enum: choices } = properties[argument] ?? {}
    const kind = KINDS[type]
    if (value === undefined || value === null) return []
    if (choices && !choices.includes(value)) return `${quoted(argument)} has to be one of ${choices.join(', ')}`
    return kind && !kind.fits(value) ? `${quoted(argument)} has to be ${kind.words}` : []
  })
  return wrong.length > 0 ? `Nothing was done by "${name}": ${wrong.join(', ')}.` : undefined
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
