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
  rmSync,
  statSync,
  truncateSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import type { ChatRecord, ChatRef, ToolRecord } from './channels'
import { ProjectError, isStoreId } from './errors'

export interface ChatMessage {
  role: string
  text: string
  ts?: string
  fileRef?: unknown
  tools?: readonly ToolRecord[]
  attachments?: unknown
}

export interface ChatInfo {
  chatId: string
  updatedAt: string
}

const TEXT_MAX_CHARS = 32_000
const TEXT_TRUNCATED_MARK = '\n\n[truncated]'
const TOOL_FIELD_MAX_CHARS = 16_000
const EXTENSION = '.jsonl'

export class ChatFiles {
  /** The last position handed out, by the path of the chat's file. */
  private readonly lastSeq = new Map<string, number>()
  /** Records of chats that have no file yet, or whose file could not be written, by the path of the file. */
  private readonly waiting = new Map<string, ChatRecord[]>()

  constructor(private readonly projectFolder: (projectId: string) => string) {}

  /** Never fails. What cannot be written now is kept, and written with the next record. */
  append(chat: ChatRef, message: ChatMessage): void {
    try {
      const path = this.pathOf(chat)
      const seq = (this.lastSeq.get(path) ?? highestSeq(this.read(path))) + 1
      this.lastSeq.set(path, seq)
      const records = [...(this.waiting.get(path) ?? []), recordOf(seq, message)]
      this.waiting.set(path, records)
      if (message.role === 'assistant' || existsSync(path)) this.write(path, records)
    } catch (error) {
      console.error('[project-store] appendChatMessage failed:', error)
    }
  }

  /** The last `limit` records, oldest first. */
  load(chat: ChatRef, limit: number): ChatRecord[] {
    return limit > 0 ? this.read(this.pathOf(chat)).slice(-limit) : []
  }

  clear(chat: ChatRef): void {
    const path = this.pathOf(chat)
    this.waiting.delete(path)
    this.lastSeq.delete(path)
    rmSync(path, { force: true })
  }

  /** Moves the chat; one that stands there already keeps its records, and the moved ones follow them. */
  moveOrMerge(from: ChatRef, to: ChatRef): void {
    const source = this.pathOf(from)
    const target = this.pathOf(to)
    const moved = source === target ? [] : this.read(source)
    if (moved.length === 0) return
    const first = highestSeq(this.read(target)) + 1
    this.write(target, [...(this.waiting.get(target) ?? []), ...moved.map((record, index) => ({ ...record, seq: first + index }))])
    this.lastSeq.set(target, first + moved.length - 1)
    this.clear(from)
  }

  list(projectId: string): ChatInfo[] {
    const folder = this.folderOf(projectId)
    const names = existsSync(folder) ? readdirSync(folder).filter(name => name.endsWith(EXTENSION)) : []
    return names.map(name => ({
      chatId: name.slice(0, -EXTENSION.length),
      updatedAt: statSync(join(folder, name)).mtime.toISOString(),
    }))
  }

  private folderOf(projectId: string): string {
    return join(this.projectFolder(projectId), 'chats')
  }

  pathOf({ projectId, chatId }: ChatRef): string {
    if (!isStoreId(chatId)) throw new ProjectError('bad-id')
    return join(this.folderOf(projectId), `${chatId}${EXTENSION}`)
  }

  /** Writes all that waits for this chat, which waits on when that fails. */
  private write(path: string, records: readonly ChatRecord[]): void {
    mkdirSync(dirname(path), { recursive: true })
    appendLines(path, records.map(record => `${JSON.stringify(record)}\n`).join(''))
    this.waiting.delete(path)
  }

  private read(path: string): ChatRecord[] {
    const lines = existsSync(path) ? readFileSync(path, 'utf8').split('\n') : []
    const records = [...lines.flatMap(parseRecord), ...(this.waiting.get(path) ?? [])]
    return records.sort((a, b) => a.seq - b.seq)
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

function recordOf(seq: number, message: ChatMessage): ChatRecord {
  const { ts = new Date().toISOString(), role, text, fileRef, tools, attachments } = message
  return {
    seq,
    ts,
    role,
    text: text.length > TEXT_MAX_CHARS ? text.slice(0, TEXT_MAX_CHARS) + TEXT_TRUNCATED_MARK : text,
    ...(fileRef !== undefined && { fileRef }),
    ...(tools && tools.length > 0 && { tools: tools.map(cutTool) }),
    ...(attachments !== undefined && { attachments }),
  }
}

function cutTool(tool: ToolRecord): ToolRecord {
  const cut = { ...tool }
  for (const field of ['input', 'output'] as const) {
    if (typeof cut[field] === 'string') cut[field] = cut[field].slice(0, TOOL_FIELD_MAX_CHARS)
  }
  return cut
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
