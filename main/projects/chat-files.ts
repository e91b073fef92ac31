// The chats of the local projects: one file for each, with one record a line. A chat gets its file with the assistant's first
// answer, so that an exchange that came to nothing leaves no trace; until then its records wait in memory.

import {
  appendFileSync,
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readFileSync,
  readSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  truncateSync,
} from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { errorCode } from '../../common'
import { writeFileAtomicSync } from '../files'
import type { ChatRecord, ChatRef, LoadedChat, ToolRecord } from './channels'
import { ProjectError, isStoreId } from './errors'
import { isKeyLine, isSealed, keyLine, keysIn, openLine, sealLine, sealOf, type Seal } from './sealed-lines'

export interface ChatMessage {
  role: string
  text: string
  ts?: string
  fileRef?: unknown
  tools?: readonly ToolRecord[]
  attachments?: unknown
  notes?: readonly string[]
}

export interface ChatInfo {
  chatId: string
  updatedAt: string
}

const TEXT_MAX_CHARS = 32_000
const TEXT_TRUNCATED_MARK = '\n\n[truncated]'
const TOOL_FIELD_MAX_CHARS = 16_000
const EXTENSION = '.jsonl'
/** What is said last stands at the end of the file. Nobody reads more at once, and to take a longer one apart would hold the program up. */
const END_BYTES = 16 * 2 ** 20

export class ChatFiles {
  /** The last position given in a chat, by the path of its file. */
  readonly #lastSeq = new Map<string, number>()
  /** Records of chats that have no file yet, or whose file cannot be used now, by the path of the file. */
  readonly #waiting = new Map<string, ChatRecord[]>()
  /** The seals of chats about documents with a password, by the ids of the chats. */
  readonly #seals = new Map<string, Seal>()
  /** What was read last, for a page that asks again and again: a long chat takes a tenth of a second. */
  #lastRead?: { path: string; stamp: string; seal: Seal | undefined; records: ChatRecord[] }
  /** Chats that may get another password next. */
  readonly #admitting = new Set<string>()

  constructor(private readonly projectFolder: (projectId: string) => string) {}

  /** Never fails. What cannot be written now is kept, and written with the next record. */
  append(chat: ChatRef, message: ChatMessage): void {
    try {
      const path = this.pathOf(chat)
      this.#waiting.set(path, [...(this.#waiting.get(path) ?? []), recordOf(message)])
      if (message.role === 'assistant' || existsSync(path)) this.#writeWaiting(path)
    } catch (error) {
      console.error('[project-store] appendChatMessage failed:', error)
    }
  }

  /** The last `limit` records, oldest first. While the file cannot be read, those that wait for it are all there is. */
  load(chat: ChatRef, limit: number): LoadedChat {
    const path = this.pathOf(chat)
    const last = (records: readonly ChatRecord[]): ChatRecord[] => (limit > 0 ? records.slice(-limit) : [])
    try {
      return { records: last(this.#readAgain(path)) }
    } catch (error) {
      console.error('[project-store] a chat cannot be read:', error)
      return { records: last(this.#numbered(path, this.#lastSeq.get(path) ?? -1)), isIncomplete: true }
    }
  }

  /**
   * Told before the document gets this password: should the program end before `protect` is told, or that fail, it opens what was said as
   * the old one does. Fails when that cannot be written.
   */
  admit(chat: ChatRef, password: string | null): void {
    const { chatId } = chat
    const path = this.pathOf(chat)
    const seal = this.#seals.get(chatId)
    if (!seal || !existsSync(path)) return
    this.#admitting.add(chatId)
    appendLines(path, `${keyLine(seal, password === null ? undefined : sealOf(password, chatId))}\n`)
  }

  /** From now on this password opens what was said; null: everybody can read it. What another password has sealed stays as it is. */
  protect(chat: ChatRef, password: string | null): void {
    const { chatId } = chat
    const path = this.pathOf(chat)
    const old = this.#seals.get(chatId)
    if ((old?.password ?? null) === password && !this.#admitting.has(chatId)) return
    const seal = password === null ? undefined : sealOf(password, chatId)
    // What is said from now on is sealed also when the disk is too full for the rest, which is then tried again at the next start.
    if (seal && !old) this.#seals.set(chatId, seal)
    if (existsSync(path)) {
      const text = readFileSync(path, 'utf8')
      const written = text.split('\n')
      const keys = [old, ...keysIn(written, seal)]
      const lines = written.map(line => ({ line, plain: isKeyLine(line) ? undefined : plainLine(line, keys) }))
      const isWhole = lines.every(({ line, plain }) => plain !== undefined || isKeyLine(line))
      const changed = lines
        .filter(({ line }) => !isWhole || !isKeyLine(line))
        .map(({ line, plain }) => (plain ? writtenLine(plain, seal) : line))
        .join('\n')
      if (changed !== text) writeFileAtomicSync(path, changed)
    }
    this.#admitting.delete(chatId)
    if (seal) this.#seals.set(chatId, seal)
    else this.#seals.delete(chatId)
  }

  clear(chat: ChatRef): void {
    const path = this.pathOf(chat)
    this.#waiting.delete(path)
    this.#lastSeq.delete(path)
    rmSync(path, { force: true })
  }

  /** Adds what was said in the one chat to the other. */
  copy(from: ChatRef, to: ChatRef): void {
    const [source, target] = [this.pathOf(from), this.pathOf(to)]
    const copied = source === target ? [] : this.#read(source)
    if (copied.length === 0) return
    this.#waiting.set(target, [...(this.#waiting.get(target) ?? []), ...copied])
    this.#writeWaiting(target)
  }

  /** Moves the chat; one that stands there already keeps its records, and the moved ones follow them. */
  moveOrMerge(from: ChatRef, to: ChatRef): void {
    const [source, target] = [this.pathOf(from), this.pathOf(to)]
    if (source === target) return
    // In one step, wherever that is possible: the program may end at any moment.
    if (existsSync(source) && !existsSync(target) && this.#seals.get(from.chatId) === this.#seals.get(to.chatId)) {
      mkdirSync(dirname(target), { recursive: true })
      renameSync(source, target)
    }
    this.copy(from, to)
    this.clear(from)
  }

  isWritten(chat: ChatRef): boolean {
    return existsSync(this.pathOf(chat))
  }

  list(projectId: string): ChatInfo[] {
    const folder = this.#folderOf(projectId)
    const names = existsSync(folder) ? readdirSync(folder).filter(name => name.endsWith(EXTENSION)) : []
    return names.map(name => ({
      chatId: name.slice(0, -EXTENSION.length),
      updatedAt: statSync(join(folder, name)).mtime.toISOString(),
    }))
  }

  #folderOf(projectId: string): string {
    return join(this.projectFolder(projectId), 'chats')
  }

  pathOf({ projectId, chatId }: ChatRef): string {
    if (!isStoreId(chatId)) throw new ProjectError('bad-id')
    return join(this.#folderOf(projectId), `${chatId}${EXTENSION}`)
  }

  /** All that waits for this chat, which waits on when that fails. */
  #writeWaiting(path: string): void {
    const seal = this.#sealOf(path)
    const highest = this.#lastSeq.get(path) ?? highestSeq(readRecords(path, seal, END_BYTES))
    const records = this.#numbered(path, highest)
    mkdirSync(dirname(path), { recursive: true })
    appendLines(path, records.map(record => `${writtenLine(JSON.stringify(record), seal)}\n`).join(''))
    this.#waiting.delete(path)
    this.#lastSeq.set(path, highestSeq(records))
  }

  #read(path: string, mostBytes?: number): ChatRecord[] {
    const written = readRecords(path, this.#sealOf(path), mostBytes)
    return [...written, ...this.#numbered(path, highestSeq(written))]
  }

  #readAgain(path: string): ChatRecord[] {
    const { mtimeMs = 0, size = 0 } = statSync(path, { throwIfNoEntry: false }) ?? {}
    const [stamp, seal] = [`${mtimeMs} ${size}`, this.#sealOf(path)]
    const known = this.#lastRead
    const isSame = known?.path === path && known.stamp === stamp && known.seal === seal && !this.#waiting.has(path)
    if (!isSame) this.#lastRead = { path, stamp, seal, records: this.#read(path, END_BYTES) }
    return this.#lastRead!.records
  }

  #sealOf(path: string): Seal | undefined {
    return this.#seals.get(basename(path, EXTENSION))
  }

  /** Records get their places when they are written, since only the file tells which are taken. */
  #numbered(path: string, highest: number): ChatRecord[] {
    return (this.#waiting.get(path) ?? []).map((record, index) => ({ ...record, seq: highest + 1 + index }))
  }
}

/** None when there is no file. */
function readRecords(path: string, seal: Seal | undefined, mostBytes = Infinity): ChatRecord[] {
  try {
    const lines = readEnd(path, mostBytes).split('\n')
    const keys = keysIn(lines, seal)
    const records = lines.flatMap(line => parseRecord(plainLine(line, keys) ?? ''))
    return records.sort((a, b) => a.seq - b.seq)
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return []
    throw error
  }
}

/** What is left of a line at the beginning is no record, and is passed over. */
function readEnd(path: string, mostBytes: number): string {
  const { size } = statSync(path)
  if (size <= mostBytes) return readFileSync(path, 'utf8')
  const file = openSync(path, 'r')
  try {
    const end = Buffer.alloc(mostBytes)
    return end.toString('utf8', 0, readSync(file, end, 0, mostBytes, size - mostBytes))
  } finally {
    closeSync(file)
  }
}

/** All or nothing: a disk that fills up, or a crash, must not leave half a line for the next record to be glued to. */
function appendLines(path: string, lines: string): void {
  const isNew = !existsSync(path)
  const size = isNew ? 0 : statSync(path).size
  try {
    appendFileSync(path, size > 0 && !endsInNewline(path, size) ? `\n${lines}` : lines)
  } catch (error) {
    if (isNew) rmSync(path, { force: true })
    else truncateSync(path, size)
    throw error
  }
}

function endsInNewline(path: string, size: number): boolean {
  const file = openSync(path, 'r')
  try {
    const last = Buffer.alloc(1)
    readSync(file, last, 0, 1, size - 1)
    return last[0] === 10
  } finally {
    closeSync(file)
  }
}

function recordOf(message: ChatMessage): ChatRecord {
  const { ts = new Date().toISOString(), role, text, fileRef, tools, attachments, notes } = message
  return {
    seq: 0,
    ts,
    role,
    text: text.length > TEXT_MAX_CHARS ? text.slice(0, TEXT_MAX_CHARS) + TEXT_TRUNCATED_MARK : text,
    ...(fileRef !== undefined && { fileRef }),
    ...(tools && tools.length > 0 && { tools: tools.map(cutTool) }),
    ...(attachments !== undefined && { attachments }),
    ...(notes && notes.length > 0 && { notes }),
  }
}

function cutTool(tool: ToolRecord): ToolRecord {
  const cut = { ...tool }
  for (const field of ['input', 'output'] as const) {
    if (typeof cut[field] === 'string') cut[field] = cut[field].slice(0, TOOL_FIELD_MAX_CHARS)
  }
  return cut
}

function writtenLine(line: string, seal: Seal | undefined): string {
  return seal ? sealLine(line, seal) : line
}

function plainLine(line: string, keys: readonly (Pick<Seal, 'key'> | undefined)[]): string | undefined {
  if (!isSealed(line)) return line
  for (const key of keys) {
    const plain = key && openLine(line, key)
    if (plain !== undefined) return plain
  }
  return undefined
}

/** Nothing for a line that is damaged; the others still count. */
function parseRecord(line: string): ChatRecord[] {
  try {
    const record = JSON.parse(line) as Partial<ChatRecord> | null
    const isRecord = typeof record?.seq === 'number' && typeof record.role === 'string' && typeof record.text === 'string'
    return isRecord ? [record as ChatRecord] : []
  } catch {
    return []
  }
}

function highestSeq(records: readonly ChatRecord[]): number {
  return records.at(-1)?.seq ?? -1
}
