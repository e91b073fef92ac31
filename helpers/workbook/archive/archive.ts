// The entries of a package: listed, unpacked, searched, and written into a new package in which whatever is not named stays as it
// was stored.

import { readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { errorCode } from '../../../common'
import { ZipArchive } from '../../../main/files/zip'
import type { ArchiveEntry, SaveArchiveResult, SidecarRequests } from '../../../main/xlsx/contract'

export async function archiveManifest({ path }: SidecarRequests['archive_manifest']): Promise<{ entries: ArchiveEntry[] }> {
  return { entries: manifestOf(await openArchive(path)) }
}

/** Files are named by number: an entry may be called "../x". */
export async function readEntries(
  { path, entries, outputDir }: SidecarRequests['read_entries'],
  signal?: AbortSignal,
): Promise<{ entries: { name: string; path: string }[] }> {
  const archive = await openArchive(path)
  const written: { name: string; path: string }[] = []
  for (const name of entries) {
    signal?.throwIfAborted()
    const bytes = await archive.bytes(name)
    if (!bytes) continue
    const file = join(outputDir, String(written.length))
    await writeFile(file, bytes, { flag: 'wx' })
    written.push({ name, path: file })
  }
  return { entries: written }
}

export async function scanEntries(
  { path, entries, needle }: SidecarRequests['scan_entries'],
  signal?: AbortSignal,
): Promise<{ matches: string[] }> {
  const archive = await openArchive(path)
  const matches: string[] = []
  for (const name of entries) {
    signal?.throwIfAborted()
    const bytes = await archive.bytes(name)
    if (bytes && Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).includes(needle)) matches.push(name)
  }
  return { matches }
}

/** The target must be a new file, and is gone again when anything fails or nobody waits for it any more. */
export async function saveArchive(
  { sourcePath, targetPath, replacements, removals, additions }: SidecarRequests['save_archive'],
  signal?: AbortSignal,
): Promise<SaveArchiveResult> {
  const archive = await openArchive(sourcePath)
  const beforeEntries = manifestOf(archive)
  for (const name of removals) archive.remove(name)
  for (const { name, contentPath } of [...replacements, ...additions]) {
    signal?.throwIfAborted()
    archive.set(name, await readFile(contentPath))
  }
  const bytes = await archive.write()
  signal?.throwIfAborted()
  await writeFile(targetPath, bytes, { flag: 'wx', signal }).catch(async error => {
    if (errorCode(error) !== 'EEXIST') await rm(targetPath, { force: true })
    throw error
  })
  return { beforeEntries, afterEntries: manifestOf(ZipArchive.open(bytes)) }
}

async function openArchive(path: string): Promise<ZipArchive> {
  return ZipArchive.open(await readFile(path))
}

function manifestOf(archive: ZipArchive): ArchiveEntry[] {
  return archive
    .entries()
    .map(({ path, crc, packed, size }) => ({ name: path, crc32: crc, compressedSize: packed.length, uncompressedSize: size }))
}
