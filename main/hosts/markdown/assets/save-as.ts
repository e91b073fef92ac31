// A document that is saved into another folder takes its pictures along: all local ones are copied, and its text names the copies.

import { rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { CodedError, errorCode } from '../../../../common'
import { copyToFreeName, createFirstFree } from '../../../files'
import type { ImageRewrite } from '../channels'
import { applyChanges, sourceChanges, type ShownImage } from '../sources'
import { resolveSafeRelativeImagePath } from './local-source'
import {
  addNames,
  assetsDirFor,
  documentKey,
  ensureAssetsDir,
  forgetNames,
  listedNames,
  readManifestUnlocked,
  removeNames,
  sha256File,
  withManifestLock,
  writeManifestUnlocked,
  type OwnedAssetRecord,
} from './manifest'
import { nameWithSuffix, sanitizeAssetName } from './names'
import { namesIn } from './references'
import { stateOf } from './settle'
import { findShownImages } from './shown-images'

export interface SaveAsAssetPlan {
  targetDocumentPath: string
  text: string
  rewrites: ImageRewrite[]
  created: OwnedAssetRecord[]
  /** The text speaks of them in a way that cannot be changed, and another picture has the name there. */
  left: string[]
  /** Names of which the text does not speak, but may have before. */
  unused: string[]
}

/** The copies are pending for the new document; a failure leaves none. */
export async function prepareAssetsForSaveAs(
  sourceDocumentPath: string,
  targetDocumentPath: string,
  text: string,
): Promise<SaveAsAssetPlan> {
  // Those of a text that cannot be read are found by their names alone.
  const images = await findShownImages(text)
  // Before the other lock is taken: two documents may change their folders with each other.
  const { files: owned } = await withManifestLock(sourceDocumentPath, () => readManifestUnlocked(sourceDocumentPath))
  const folder = await ensureAssetsDir(targetDocumentPath)
  return withManifestLock(targetDocumentPath, async () => {
    const created: OwnedAssetRecord[] = []
    try {
      const manifest = await readManifestUnlocked(targetDocumentPath)
      const copying = { folder, reserved: new Set(manifest.files.map(({ name }) => name)), created }
      const { references, files } = await copyShown(sourceDocumentPath, images, copying)
      const others = await namesBesides(files, owned, sourceDocumentPath)
      const named = namesIn(text, others)
      const left = await copyNamed(assetsDirFor(sourceDocumentPath), named, copying)
      manifest.files.push(...created)
      addNames(
        manifest.pending,
        documentKey(targetDocumentPath),
        created.map(({ name }) => name),
      )
      await writeManifestUnlocked(targetDocumentPath, manifest)
      return {
        targetDocumentPath,
        text: applyChanges(text, sourceChanges(images, references)),
        rewrites: Array.from(references, ([from, to]) => ({ from, to })).filter(({ from, to }) => from !== to),
        created,
        left,
        unused: [...others].filter(name => !named.has(name)),
      }
    } catch (error) {
      await Promise.all(created.map(({ name }) => rm(join(folder, name), { force: true }).catch(() => undefined)))
      throw error
    }
  })
}

/** The text could not be written, so nothing shows the copies. */
export async function rollbackPreparedSaveAsAssets({ targetDocumentPath, created }: SaveAsAssetPlan): Promise<void> {
  if (created.length === 0) return
  const folder = await ensureAssetsDir(targetDocumentPath)
  await withManifestLock(targetDocumentPath, async () => {
    const manifest = await readManifestUnlocked(targetDocumentPath)
    const names = new Set(created.map(({ name }) => name))
    removeNames(manifest.pending, documentKey(targetDocumentPath), name => names.has(name))
    const listed = listedNames(manifest)
    const gone = new Set<string>()
    for (const record of created) {
      const isOwned = manifest.files.some(({ name, sha256 }) => name === record.name && sha256 === record.sha256)
      if (listed.has(record.name) || !isOwned || (await stateOf(folder, record)) === 'foreign') continue
      const isGone = await rm(join(folder, record.name), { force: true }).then(
        () => true,
        () => false,
      )
      if (isGone) gone.add(record.name)
    }
    manifest.files = manifest.files.filter(({ name }) => !gone.has(name))
    forgetNames(manifest, name => gone.has(name))
    await writeManifestUnlocked(targetDocumentPath, manifest)
  })
}

interface Copying {
  folder: string
  /** A name whose file is gone still belongs to another picture. */
  reserved: Set<string>
  /** Receives each copy as soon as it is there. */
  created: OwnedAssetRecord[]
}

/** Answers the new references by the sources that they replace, and the files that were copied. */
async function copyShown(documentPath: string, images: readonly ShownImage[], copying: Copying) {
  const references = new Map<string, string>()
  const files = new Map<string, string>()
  for (const source of new Set(images.map(image => image.source))) {
    const file = await resolveSafeRelativeImagePath(documentPath, source)
    if (file === undefined) continue
    const reference = files.get(file) ?? `assets/${await copyInto(file, copying)}`
    files.set(file, reference)
    references.set(source, reference)
  }
  return { references, files }
}

/** The names of the program's own pictures that were not copied. */
async function namesBesides(
  copied: ReadonlyMap<string, string>,
  owned: readonly OwnedAssetRecord[],
  documentPath: string,
): Promise<Set<string>> {
  const names = new Set<string>()
  for (const { name } of owned) {
    const file = await resolveSafeRelativeImagePath(documentPath, `assets/${encodeURIComponent(name)}`)
    if (file !== undefined && !copied.has(file)) names.add(name)
  }
  return names
}

/** Pictures that the text only mentions, in whatever way, keep their names. Answers those for which that is impossible. */
async function copyNamed(from: string, names: ReadonlySet<string>, { folder, reserved, created }: Copying): Promise<string[]> {
  const left: string[] = []
  for (const name of names) {
    try {
      if (reserved.has(name)) throw new CodedError('EEXIST', 'the name belongs to another picture')
      await copyToFreeName(join(from, name), join(folder, name))
      created.push({ name, sha256: await sha256File(join(folder, name)) })
    } catch (error) {
      if (errorCode(error) !== 'EEXIST' && errorCode(error) !== 'ENOENT') throw error
      left.push(name)
    }
  }
  return left
}

async function copyInto(file: string, { folder, reserved, created }: Copying): Promise<string> {
  const base = sanitizeAssetName(basename(file))
  const name = await createFirstFree(async number => {
    const candidate = nameWithSuffix(base, number)
    if (reserved.has(candidate)) throw new CodedError('EEXIST', 'the name belongs to another picture')
    await copyToFreeName(file, join(folder, candidate))
    return candidate
  })
  if (name === undefined) throw new Error('markdown asset name space exhausted')
  reserved.add(name)
  const record = { name, sha256: '' }
  created.push(record)
  record.sha256 = await sha256File(join(folder, name))
  return name
}
