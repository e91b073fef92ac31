// Keeps an assets folder and its manifest in step with the documents beside it, when one is saved or given up. A file is deleted only
// when the program owns it, nobody has changed it, and no document shows it.

import { lstat } from 'node:fs/promises'
import { join } from 'node:path'
import { errorCode, errorText } from '../../../../common'
import {
  documentKey,
  existingAssetsDir,
  forgetNames,
  listedNames,
  readManifestUnlocked,
  removeNames,
  setNames,
  sha256File,
  withManifestLock,
  writeManifestUnlocked,
  type AssetManifest,
  type OwnedAssetRecord,
} from './manifest'
import { namesIn, namesInFiles } from './references'

export interface AssetSettleResult {
  deleted: string[]
  /** Considered but left on disk. */
  preserved: string[]
  errors: string[]
}

export interface Surroundings {
  /** Takes files away. */
  readonly discarded: { discard(path: string): Promise<void> }
  /** What no file holds yet may show a picture too. */
  readonly unsaved: { texts(): Promise<string[]> }
}

export interface SavedText {
  text: string
  /** Made for the document before the save began; all that are pending when not given. */
  pendingNames?: readonly string[]
}

/** After a save. Every owned file of the folder is looked at, whichever document it came with. Never fails. */
export function reconcileOwnedAssets(documentPath: string, saved: SavedText, around: Surroundings): Promise<AssetSettleResult> {
  return settling(documentPath, async (manifest, folder, result) => {
    const valid = await keepValidRecords(manifest, folder, result)
    forgetNames(manifest, name => !valid.has(name))
    const key = documentKey(documentPath)
    setNames(manifest.documents, key, namesIn(saved.text, valid))
    removeNames(manifest.pending, key, name => saved.pendingNames?.includes(name) ?? true)

    const unlisted = without(valid, listedNames(manifest))
    const unshown = without(unlisted, await namesElsewhere(documentPath, unlisted, around))
    const gone = new Set<string>()
    for (const record of manifest.files.filter(({ name }) => unshown.has(name))) {
      const outcome = await tryToDiscard(folder, record, around, result)
      if (outcome === 'gone') gone.add(record.name)
    }
    relinquish(manifest, gone)
    return true
  })
}

/** What was made for the document and not saved with it: of all that is pending, or of these names. Never fails. */
export function resolvePendingOwnedAssets(
  documentPath: string,
  around: Surroundings,
  names?: readonly string[],
): Promise<AssetSettleResult> {
  return settling(documentPath, async (manifest, folder, result) => {
    const key = documentKey(documentPath)
    const settled = (manifest.pending[key] ?? []).filter(name => names?.includes(name) ?? true)
    if (settled.length === 0) return false
    removeNames(manifest.pending, key, name => settled.includes(name))
    const shown = await namesElsewhere(documentPath, new Set(settled), around, true)
    const listed = listedNames(manifest)
    const gone = new Set<string>()
    for (const name of settled) {
      const record = manifest.files.find(file => file.name === name)
      if (!record) continue
      const isShown = listed.has(name) || shown.has(name)
      if ((await tryToDiscard(folder, record, around, result, isShown)) !== 'stays') gone.add(name)
    }
    relinquish(manifest, gone)
    return true
  })
}

async function namesElsewhere(
  documentPath: string,
  names: ReadonlySet<string>,
  { unsaved }: Surroundings,
  withOwnFile = false,
): Promise<Set<string>> {
  if (names.size === 0) return new Set()
  const found = await namesInFiles(documentPath, names, withOwnFile)
  for (const text of await unsaved.texts()) for (const name of namesIn(text, names)) found.add(name)
  return found
}

/** Nothing is pending when the manifest cannot be read. */
export function pendingOwnedAssetsForDocument(documentPath: string): Promise<string[]> {
  return withManifestLock(documentPath, async () => {
    const { pending } = await readManifestUnlocked(documentPath)
    return pending[documentKey(documentPath)] ?? []
  }).catch(() => [])
}

type Settling = (manifest: AssetManifest, folder: string, result: AssetSettleResult) => Promise<boolean>

/** The work answers whether the manifest has changed. */
async function settling(documentPath: string, work: Settling): Promise<AssetSettleResult> {
  const result: AssetSettleResult = { deleted: [], preserved: [], errors: [] }
  try {
    await withManifestLock(documentPath, async () => {
      const manifest = await readManifestUnlocked(documentPath)
      const folder = await existingAssetsDir(documentPath)
      if (folder && (await work(manifest, folder, result))) await writeManifestUnlocked(documentPath, manifest)
    })
  } catch (error) {
    result.errors.push(errorText(error))
  }
  return result
}

/** Files that others have changed are theirs from now on, and those that are missing are forgotten. */
async function keepValidRecords(manifest: AssetManifest, folder: string, result: AssetSettleResult): Promise<Set<string>> {
  const valid: OwnedAssetRecord[] = []
  for (const record of manifest.files) {
    try {
      const state = await stateOf(folder, record)
      if (state === 'own') valid.push(record)
      else if (state === 'foreign') result.preserved.push(record.name)
    } catch (error) {
      keepFailed(record, error, result)
    }
  }
  manifest.files = valid
  return new Set(valid.map(({ name }) => name))
}

/** "foreign": somebody has changed the file, which stays. */
async function tryToDiscard(
  folder: string,
  record: OwnedAssetRecord,
  { discarded }: Surroundings,
  result: AssetSettleResult,
  isShown = false,
): Promise<'gone' | 'foreign' | 'stays'> {
  try {
    const state = await stateOf(folder, record)
    if (state === 'missing') return 'gone'
    if (state === 'foreign' || isShown) {
      result.preserved.push(record.name)
      return state === 'foreign' ? state : 'stays'
    }
    await discarded.discard(join(folder, record.name))
    result.deleted.push(record.name)
    return 'gone'
  } catch (error) {
    keepFailed(record, error, result)
    return 'stays'
  }
}

export async function stateOf(folder: string, { name, sha256 }: OwnedAssetRecord): Promise<'own' | 'foreign' | 'missing'> {
  const path = join(folder, name)
  try {
    return (await lstat(path)).isFile() && (await sha256File(path)) === sha256 ? 'own' : 'foreign'
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return 'missing'
    throw error
  }
}

function keepFailed({ name }: OwnedAssetRecord, error: unknown, result: AssetSettleResult): void {
  result.preserved.push(name)
  result.errors.push(`${name}: ${errorText(error)}`)
}

function relinquish(manifest: AssetManifest, names: ReadonlySet<string>): void {
  manifest.files = manifest.files.filter(({ name }) => !names.has(name))
  forgetNames(manifest, name => names.has(name))
}

function without(names: ReadonlySet<string>, others: ReadonlySet<string>): Set<string> {
  return new Set([...names].filter(name => !others.has(name)))
}
