// The list, kept in the assets folder itself, of the pictures that the program has put there for the documents beside it. Only these
// may it ever delete; all other files belong to the user.

import { lstat, readFile, rm } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { errorCode } from '../../../../common'
import { Turns, makeUserFolder, writeFileAtomic } from '../../../files'
import { sha256Hex } from '../../shared'
import { ASSET_MANIFEST_FILENAME, LEGACY_ASSET_MANIFEST_FILENAME, isSafeAssetName } from './names'

export interface OwnedAssetRecord {
  name: string
  /** The hash of the bytes as the program wrote them: a file that has changed since belongs to the user. */
  sha256: string
}

/** Names of files by the name of the document, sorted. */
export type NameLists = Record<string, string[]>

export interface AssetManifest {
  version: 1
  files: OwnedAssetRecord[]
  /** What each document showed when it was saved last. */
  documents: NameLists
  /** What was made for each document since then. */
  pending: NameLists
}

const SHA256_RE = /^[\da-f]{64}$/

export function assetsDirFor(documentPath: string): string {
  return join(dirname(resolve(documentPath)), 'assets')
}

/** By which the manifest knows a document. */
export function documentKey(documentPath: string): string {
  return basename(resolve(documentPath))
}

/** Nothing when there is none; fails when something else stands in its place. */
export async function existingAssetsDir(documentPath: string): Promise<string | undefined> {
  const folder = assetsDirFor(documentPath)
  const status = await statusOf(folder)
  if (status && !status.isDirectory()) throw new Error('markdown assets path must be a real directory')
  return status && folder
}

export async function ensureAssetsDir(documentPath: string): Promise<string> {
  const existing = await existingAssetsDir(documentPath)
  if (existing) return existing
  await makeUserFolder(assetsDirFor(documentPath))
  return (await existingAssetsDir(documentPath))!
}

export async function sha256File(path: string): Promise<string> {
  return sha256Hex(await readFile(path))
}

const manifestTurns = new Turns()

/** Operations on one folder follow each other. Those that run inside must not ask for the lock again. */
export function withManifestLock<Result>(documentPath: string, operation: () => Promise<Result>): Promise<Result> {
  return manifestTurns.take(assetsDirFor(documentPath), operation)
}

/** For holders of the lock. */
export async function readManifestUnlocked(documentPath: string): Promise<AssetManifest> {
  const folder = await existingAssetsDir(documentPath)
  if (!folder) return emptyManifest()
  const current = await readManifestFile(join(folder, ASSET_MANIFEST_FILENAME))
  const legacy = await readManifestFile(join(folder, LEGACY_ASSET_MANIFEST_FILENAME)).catch(error => {
    if (!current) throw error
    return undefined
  })
  return current && legacy ? mergeLegacyManifest(current, legacy) : (current ?? legacy ?? emptyManifest())
}

/** For holders of the lock. */
export async function writeManifestUnlocked(documentPath: string, manifest: AssetManifest): Promise<void> {
  const folder = await ensureAssetsDir(documentPath)
  const path = join(folder, ASSET_MANIFEST_FILENAME)
  const text = `${JSON.stringify(normalizedManifest(manifest), null, 2)}\n`
  await checkManifestFile(path)
  await writeFileAtomic(path, text)
  await rm(join(folder, LEGACY_ASSET_MANIFEST_FILENAME), { force: true }).catch(() => undefined)
}

function emptyManifest(): AssetManifest {
  return { version: 1, files: [], documents: {}, pending: {} }
}

/** Without repeats and sorted; a document without names has no list. */
export function setNames(lists: NameLists, key: string, names: Iterable<string>): void {
  const sorted = sortedNames(names)
  if (sorted.length > 0) lists[key] = sorted
  else delete lists[key]
}

export function addNames(lists: NameLists, key: string, names: readonly string[]): void {
  setNames(lists, key, [...(lists[key] ?? []), ...names])
}

export function removeNames(lists: NameLists, key: string, isGone: (name: string) => boolean): void {
  const names = lists[key] ?? []
  setNames(
    lists,
    key,
    names.filter(name => !isGone(name)),
  )
}

export function forgetNames({ documents, pending }: AssetManifest, isGone: (name: string) => boolean): void {
  for (const lists of [documents, pending]) {
    for (const key of Object.keys(lists)) removeNames(lists, key, isGone)
  }
}

export function listedNames({ documents, pending }: AssetManifest): Set<string> {
  return new Set([documents, pending].flatMap(lists => Object.values(lists).flat()))
}

async function readManifestFile(path: string): Promise<AssetManifest | undefined> {
  if (!(await checkManifestFile(path))) return undefined
  const text = await readFile(path, 'utf8')
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch (cause) {
    throw new Error('asset manifest is invalid JSON', { cause })
  }
  return normalizedManifest(value)
}

async function checkManifestFile(path: string): Promise<boolean> {
  const status = await statusOf(path)
  if (status && !status.isFile()) throw new Error('asset manifest path must be a real file')
  return status !== undefined
}

/** The status of a link itself, not of what it leads to. */
async function statusOf(path: string) {
  return lstat(path).catch((error: unknown) => {
    if (errorCode(error) === 'ENOENT') return undefined
    throw error
  })
}

/** What comes from a file has not been checked. */
function normalizedManifest(value: unknown): AssetManifest {
  if (!isObject(value)) throw new Error('asset manifest is not an object')
  const { version, files, documents, pending } = value
  if (version !== 1 || !Array.isArray(files)) throw new Error('asset manifest has an unsupported format')
  return {
    version,
    files: normalizedFiles(files),
    documents: normalizedLists(documents, 'document'),
    pending: normalizedLists(pending, 'pending'),
  }
}

function normalizedFiles(entries: readonly unknown[]): OwnedAssetRecord[] {
  const records = new Map<string, OwnedAssetRecord>()
  for (const entry of entries) {
    if (!isObject(entry)) throw new Error('asset manifest has a bad file entry')
    const { name, sha256 } = entry
    if (!isSafeAssetName(name) || typeof sha256 !== 'string' || !SHA256_RE.test(sha256) || records.has(name)) {
      throw new Error('asset manifest has an unsafe file entry')
    }
    records.set(name, { name, sha256 })
  }
  return sortedRecords(records.values())
}

function normalizedLists(value: unknown, kind: 'document' | 'pending'): NameLists {
  if (value === undefined) return {}
  if (!isObject(value) || Array.isArray(value)) throw new Error(`asset manifest has bad ${kind} references`)
  return Object.fromEntries(
    Object.entries(value).map(([key, names]) => {
      if (!isSafeAssetName(key) || !Array.isArray(names) || !names.every(isSafeAssetName)) {
        throw new Error(`asset manifest has unsafe ${kind} references`)
      }
      return [key, sortedNames(names)]
    }),
  )
}

/** A file that both manifests own with different bytes is owned by neither. */
function mergeLegacyManifest(current: AssetManifest, legacy: AssetManifest): AssetManifest {
  const records = new Map(legacy.files.map(record => [record.name, record]))
  for (const record of current.files) {
    if ((records.get(record.name)?.sha256 ?? record.sha256) === record.sha256) records.set(record.name, record)
    else records.delete(record.name)
  }
  return {
    version: 1,
    files: sortedRecords(records.values()),
    documents: unionLists(current.documents, legacy.documents),
    pending: unionLists(current.pending, legacy.pending),
  }
}

function unionLists(one: NameLists, other: NameLists): NameLists {
  const union = { ...one }
  for (const [key, names] of Object.entries(other)) union[key] = sortedNames([...(one[key] ?? []), ...names])
  return union
}

function sortedRecords(records: Iterable<OwnedAssetRecord>): OwnedAssetRecord[] {
  return [...records].sort((a, b) => a.name.localeCompare(b.name))
}

function sortedNames(names: Iterable<string>): string[] {
  return [...new Set(names)].sort()
}

function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null
}
