// The way into every package: size limits first, then the prefixes that the rest of the engine relies on.

import { ZipArchive } from '../../files/zip'
import { DocxPackageError } from './errors'
import { needsOoxmlNormalization, normalizeOoxmlXml } from './normalize'

const MAX_ZIP_PARTS = 10_000
const MAX_PART_UNCOMPRESSED_BYTES = 536_870_912
const MAX_TOTAL_UNCOMPRESSED_BYTES = 1_610_612_736

/** When none of these needs other prefixes, no other part is looked at. */
const NORMALIZE_GATE_PARTS = ['word/document.xml', 'word/_rels/document.xml.rels', '_rels/.rels']

/** Afterwards names such as `w:p`, `a:blip` and `r:embed` may be matched as they are, and measures are plain integers. */
export async function loadDocxZip(bytes: Uint8Array): Promise<ZipArchive> {
  const zip = ZipArchive.open(bytes)
  assertZipWithinLimits(zip)
  await normalizeOoxmlParts(zip)
  return zip
}

/** Judges by the sizes that the archive declares, before anything is unpacked; no entry ever unpacks to more than that. */
export function assertZipWithinLimits(zip: ZipArchive): void {
  const parts = zip.entries().filter(entry => !entry.isFolder)
  if (parts.length > MAX_ZIP_PARTS) {
    throw new DocxPackageError('too-many-parts', `docx rejected: ${parts.length} parts exceeds the ${MAX_ZIP_PARTS} limit`)
  }
  let total = 0
  for (const { path, size } of parts) {
    if (size > MAX_PART_UNCOMPRESSED_BYTES) {
      const message = `docx rejected: part ${path} declares ${size} uncompressed bytes (limit ${MAX_PART_UNCOMPRESSED_BYTES})`
      throw new DocxPackageError('part-too-large', message)
    }
    total += size
  }
  if (total > MAX_TOTAL_UNCOMPRESSED_BYTES) {
    const message = `docx rejected: total uncompressed size ${total} exceeds the ${MAX_TOTAL_UNCOMPRESSED_BYTES} limit`
    throw new DocxPackageError('package-too-large', message)
  }
}

async function normalizeOoxmlParts(zip: ZipArchive): Promise<void> {
  if (!(await hasUnusualGatePart(zip))) return
  for (const { path, isFolder } of zip.entries()) {
    if (isFolder || !/\.(?:xml|rels)$/i.test(path)) continue
    const xml = (await zip.text(path))!
    if (needsOoxmlNormalization(xml)) zip.set(path, normalizeOoxmlXml(xml))
  }
}

async function hasUnusualGatePart(zip: ZipArchive): Promise<boolean> {
  for (const path of NORMALIZE_GATE_PARTS) {
    const xml = await zip.text(path)
    if (xml !== undefined && needsOoxmlNormalization(xml)) return true
  }
  return false
}
