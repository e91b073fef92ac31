// The entries of a package, read through the workbook helper. Contents travel as files, never inside of messages.

import { mkdir, mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { MAX_PATCH_ENTRY_BYTES, type ArchiveEntry } from '../contract'
import type { PackageEntrySource } from '../../office-graphics/package'
import type { XlsxSidecarClient } from './sidecar-client'

/** Extracted files lie in `workDir`, which whoever made it removes. */
export function createSidecarEntrySource(
  client: XlsxSidecarClient,
  sourcePath: string,
  manifest: readonly ArchiveEntry[],
  workDir: string,
): PackageEntrySource {
  // Lookups go by name, while `paths` keeps the order of the manifest.
  const entries = new Map(manifest.map(entry => [entry.name, entry]))
  const texts = new Map<string, string>()
  // Every extraction gets a directory of its own, `extract-0`, then `extract-1`, because `mkdir`
  // fails on one that exists. A text read again after `releaseText` takes a new number too.
  let extractions = 0
  return {
    paths: () => manifest.map(({ name }) => name),
    has: name => entries.has(name),
    // An unknown name counts as 0 bytes and so passes here; `has` is what tells whether the entry
    // exists.
    canPatch: name => (entries.get(name)?.uncompressedSize ?? 0) <= MAX_PATCH_ENTRY_BYTES,
    async containsText(name, needle) {
      // The helper does the search, so the text is neither loaded nor kept here, and the size
      // limit of `readText` does not apply.
      return (await client.request('scan_entries', { path: sourcePath, entries: [name], needle })).matches.includes(name)
    },
    releaseText: name => void texts.delete(name),
    async readText(name) {
      const known = texts.get(name)
      // Compared with undefined, since an empty entry is a text worth keeping too.
      if (known !== undefined) return known
      const entry = entries.get(name)
      if (!entry) throw new Error(`Workbook is missing ${name}.`)
      // The size comes from the manifest, so an entry that is too large is refused before anything
      // is extracted. One of exactly the limit is still read.
      if (entry.uncompressedSize > MAX_PATCH_ENTRY_BYTES) {
        throw new Error(
          `${name} is ${entry.uncompressedSize} bytes uncompressed — too large to edit. Entries above 500MB can be preserved but not patched.`,
        )
      }
      const text = await extractText(client, sourcePath, name, join(workDir, `extract-${extractions++}`))
      if (text === undefined) throw new Error(`Sidecar did not extract ${name}.`)
      texts.set(name, text)
      return text
    },
  }
}

/** Reads one entry of a package. */
export async function readArchiveEntryText(client: XlsxSidecarClient, sourcePath: string, entryName: string): Promise<string> {
  const workDir = await mkdtemp(join(tmpdir(), 'ai-kelvo-read-'))
  try {
    const text = await extractText(client, sourcePath, entryName, join(workDir, 'entry'))
    if (text === undefined) throw new Error(`Workbook is missing ${entryName}.`)
    return text
  } finally {
    // The text is in memory by now, so the directory can go, also after a failure.
    await rm(workDir, { recursive: true, force: true })
  }
}

async function extractText(client: XlsxSidecarClient, path: string, name: string, outputDir: string): Promise<string | undefined> {
  // The parent must exist and the directory itself must not.
  await mkdir(outputDir)
  const { entries } = await client.request('read_entries', { path, entries: [name], outputDir })
  const file = entries[0]?.path
  return file === undefined ? undefined : readFile(file, 'utf8')
}
