// A picture that comes into a document becomes a file of its own in the assets folder beside it.

import { rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { copyToFreeName, withNewFile, writeFileAtomic } from '../../../files'
import {
  addNames,
  documentKey,
  ensureAssetsDir,
  readManifestUnlocked,
  sha256File,
  withManifestLock,
  writeManifestUnlocked,
  type OwnedAssetRecord,
} from './manifest'
import { sanitizeAssetName } from './names'

/** Answers the source by which the document shows the picture. */
export function copyImageIntoOwnedAssets(documentPath: string, imagePath: string): Promise<string> {
  return createOwnedAsset(documentPath, basename(imagePath), path => copyToFreeName(imagePath, path))
}

export function writeImageIntoOwnedAssets(documentPath: string, preferredName: string, bytes: Uint8Array): Promise<string> {
  return createOwnedAsset(documentPath, preferredName, path => writeFileAtomic(path, bytes))
}

/** The record joins the manifest as pending for the document. */
export function addOwnedRecord(documentPath: string, record: OwnedAssetRecord): Promise<void> {
  return withManifestLock(documentPath, async () => {
    const manifest = await readManifestUnlocked(documentPath)
    const known = manifest.files.find(({ name }) => name === record.name)
    if (known && known.sha256 !== record.sha256) throw new Error('asset manifest already owns a different file with this name')
    if (!known) manifest.files.push(record)
    addNames(manifest.pending, documentKey(documentPath), [record.name])
    await writeManifestUnlocked(documentPath, manifest)
  })
}

async function createOwnedAsset(documentPath: string, preferredName: string, create: (path: string) => Promise<void>): Promise<string> {
  const folder = await ensureAssetsDir(documentPath)
  const make = async (path: string): Promise<string> => {
    await create(path)
    return basename(path)
  }
  const name = await withNewFile(folder, sanitizeAssetName(preferredName), make, 1)
  const path = join(folder, name)
  try {
    await addOwnedRecord(documentPath, { name, sha256: await sha256File(path) })
  } catch (error) {
    // No file without a record stays behind.
    await rm(path, { force: true }).catch(() => undefined)
    throw error
  }
  return `assets/${name}`
}
