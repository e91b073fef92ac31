// A document that is saved into another folder takes its pictures along: all local ones are copied, and its text names the copies.

import { constants } from 'node:fs'
import { copyFile, rm } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { CodedError } from '../../../../common'
import { createFirstFree } from '../../../files'
import type { ImageRewrite } from '../channels'
import { extractMarkdownImageSources, rewriteMarkdownImageSources } from '../sources'
import { resolveSafeRelativeImagePath } from './local-source'
import {
  addNames,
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
import { stateOf } from './settle'

export interface SaveAsAssetPlan {
  targetDocumentPath: string
  text: string
  imageSources: string[]
  rewrites: ImageRewrite[]
  created: OwnedAssetRecord[]
}

/** Each source must occur in the text. The copies are pending for the new document; a failure leaves none. */
export async function prepareAssetsForSaveAs(
  sourceDocumentPath: string,
  targetDocumentPath: string,
  text: string,
  imageSources: readonly string[],
): Promise<SaveAsAssetPlan> {
  if (dirname(resolve(sourceDocumentPath)) === dirname(resolve(targetDocumentPath))) {
    return { targetDocumentPath, text, imageSources: [...imageSources], rewrites: [], created: [] }
  }
  const folder = await ensureAssetsDir(targetDocumentPath)
  return withManifestLock(targetDocumentPath, async () => {
    const created: OwnedAssetRecord[] = []
    try {
      const manifest = await readManifestUnlocked(targetDocumentPath)
      const references = await copyImages({ sourceDocumentPath, folder, imageSources, owned: manifest.files, created })
      const rewritten = rewriteMarkdownImageSources(text, references)
      const written = new Set(extractMarkdownImageSources(rewritten))
      if ([...references.values()].some(reference => !written.has(reference))) {
        throw new Error('could not safely rewrite a Markdown image during Save As')
      }
      manifest.files.push(...created)
      const names = created.map(({ name }) => name)
      addNames(manifest.pending, documentKey(targetDocumentPath), names)
      await writeManifestUnlocked(targetDocumentPath, manifest)
      return {
        targetDocumentPath,
        text: rewritten,
        imageSources: imageSources.map(source => references.get(source) ?? source),
        rewrites: Array.from(references, ([from, to]) => ({ from, to })),
        created,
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
  sourceDocumentPath: string
  folder: string
  imageSources: readonly string[]
  owned: readonly OwnedAssetRecord[]
  /** Receives each copy as soon as it is there. */
  created: OwnedAssetRecord[]
}

/** Answers the new references by the sources that they replace. */
async function copyImages({ sourceDocumentPath, folder, imageSources, owned, created }: Copying): Promise<Map<string, string>> {
  const references = new Map<string, string>()
  const copies = new Map<string, string>()
  // A name whose file is gone still belongs to another picture.
  const reserved = new Set(owned.map(({ name }) => name))
  for (const source of new Set(imageSources)) {
    const file = await resolveSafeRelativeImagePath(sourceDocumentPath, source)
    if (file === undefined) continue
    const reference = copies.get(file) ?? `assets/${await copyInto(folder, file, reserved, created)}`
    copies.set(file, reference)
    references.set(source, reference)
  }
  return references
}

async function copyInto(folder: string, file: string, reserved: Set<string>, created: OwnedAssetRecord[]): Promise<string> {
  const base = sanitizeAssetName(basename(file))
  const name = await createFirstFree(async number => {
    const candidate = nameWithSuffix(base, number)
    if (reserved.has(candidate)) throw new CodedError('EEXIST', 'the name belongs to another picture')
    await copyFile(file, join(folder, candidate), constants.COPYFILE_EXCL)
    return candidate
  })
  if (name === undefined) throw new Error('markdown asset name space exhausted')
  reserved.add(name)
  const record = { name, sha256: '' }
  created.push(record)
  record.sha256 = await sha256File(join(folder, name))
  return name
}
