// A picture that comes into a document becomes a file of its own in the assets folder beside it.

import { constants } from 'node:fs'
import { copyFile, rm, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { createFirstFree } from '../../../files'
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
import { nameWithSuffix, sanitizeAssetName } from './names'

/** Answers the source by which the document shows the picture. */
export function copyImageIntoOwnedAssets(documentPath: string, imagePath: string): Promise<string> {
  return createOwnedAsset(documentPath, basename(imagePath), path => copyFile(imagePath, path, constants.COPYFILE_EXCL))
}

export function writeImageIntoOwnedAssets(documentPath: string, preferredName: string, bytes: Uint8Array): Promise<string> {
  return createOwnedAsset(documentPath, preferredName, path => writeFile(path, bytes, { flag: 'wx' }))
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
  const base = sanitizeAssetName(preferredName)
  const name = await createFirstFree(async number => {
    const candidate = nameWithSuffix(base, number)
    await create(join(folder, candidate))
    return candidate
  })
  if (name === undefined) throw new Error('markdown asset name space exhausted')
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
