// Word documents made from Markdown, with which new documents of the docs editor begin. Those of one run lie in one folder, a session,
// which a later run deletes a week afterwards: by then the user has saved them elsewhere or given them up.

import { randomUUID } from 'node:crypto'
import { mkdir, readFile, readdir, rm, writeFile } from 'node:fs/promises'
import { basename, extname, join, resolve } from 'node:path'
import { createFirstFree } from '../../files'
import { isPathInside } from './inside'
import { safeStem } from './safe-stem'

interface ConversionSessionMarker {
  version: 1
  /** In milliseconds since 1970; also in the folder's name. */
  createdAt: number
}

export const SESSION_MARKER = '.dovetrail-markdown-conversion.json'
export const MARKDOWN_CONVERSION_TTL_MS = 7 * 24 * 60 * 60 * 1000

const SESSION_PREFIX = 'session-'
const ID_MAX = 80
const BASE_MAX = 100

export class MarkdownConversions {
  #session?: Promise<string>

  constructor(private readonly root: string) {}

  /** Writes the document into the session of this run, which the first call creates. */
  async write(suggestedName: string, bytes: Uint8Array): Promise<string> {
    this.#session ??= createMarkdownConversionSession(this.root)
    return writeMarkdownConversion(await this.#session, suggestedName, bytes)
  }
}

export interface SessionOptions {
  now?: number
  timeToLiveMs?: number
  id?: string
}

export async function createMarkdownConversionSession(root: string, options: SessionOptions = {}): Promise<string> {
  const { now = Date.now(), id = '' } = options
  const resolvedRoot = resolve(root)
  await cleanupStaleMarkdownConversions(resolvedRoot, { ...options, now })
  const session = join(resolvedRoot, `${SESSION_PREFIX}${now}-${cleanId(id)}`)
  if (!isPathInside(resolvedRoot, session)) throw new Error('invalid Markdown conversion session path')
  await mkdir(session)
  const marker: ConversionSessionMarker = { version: 1, createdAt: now }
  await writeFile(join(session, SESSION_MARKER), `${JSON.stringify(marker)}\n`, { flag: 'wx' })
  return session
}

/** Answers the folders that it removed. */
async function cleanupStaleMarkdownConversions(
  root: string,
  { now = Date.now(), timeToLiveMs = MARKDOWN_CONVERSION_TTL_MS }: SessionOptions = {},
): Promise<string[]> {
  await mkdir(root, { recursive: true })
  const removed: string[] = []
  for (const entry of await readdir(root, { withFileTypes: true })) {
    const session = join(root, entry.name)
    if (!entry.isDirectory() || !entry.name.startsWith(SESSION_PREFIX) || !isPathInside(root, session)) continue
    const marker = await readSessionMarker(session)
    if (!marker || now - marker.createdAt < timeToLiveMs) continue
    await rm(session, { recursive: true, force: true })
    removed.push(session)
  }
  return removed
}

export async function writeMarkdownConversion(
  session: string,
  suggestedName: string,
  bytes: Uint8Array,
  id: string = randomUUID(),
): Promise<string> {
  if (!(await readSessionMarker(session))) throw new Error('invalid Markdown conversion session')
  const base = `${safeBaseName(suggestedName)}-${cleanId(id)}`
  const path = await createFirstFree(async number => {
    const candidate = join(session, `${base}${number === 0 ? '' : `-${number}`}.docx`)
    if (!isPathInside(resolve(session), resolve(candidate))) throw new Error('invalid Markdown conversion output path')
    await writeFile(candidate, bytes, { flag: 'wx' })
    return candidate
  })
  if (path === undefined) throw new Error('Markdown conversion name space exhausted')
  return path
}

/** A name that every file system accepts, without its extension. */
export function safeBaseName(name: string): string {
  const file = basename(name)
  return safeStem(file.slice(0, file.length - extname(file).length), BASE_MAX) || 'Untitled'
}

/** Nothing when the folder has no valid one: it is no session, and nobody deletes it. */
async function readSessionMarker(session: string): Promise<ConversionSessionMarker | undefined> {
  try {
    const { version, createdAt } = JSON.parse(await readFile(join(session, SESSION_MARKER), 'utf8')) as Record<string, unknown>
    return version === 1 && typeof createdAt === 'number' && createdAt >= 0 ? { version, createdAt } : undefined
  } catch {
    return undefined
  }
}

function cleanId(id: string): string {
  return id.replace(/[^\w-]/g, '').slice(0, ID_MAX) || randomUUID()
}
