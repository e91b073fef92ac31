// The way into every package: size limits first, then the prefixes and paths that the rest of the engine relies on.

import type { ReadonlyBytes } from '../../../common'
import { ZipArchive, isTextBomb } from '../../files/zip'
import { TagCursor, openTag } from '../../office-graphics/markup'
import { mendLists, mendedPart, settleLetterCase } from '../../office-graphics/package'
import { DocxPackageError } from './errors'
import { needsOoxmlNormalization, normalizeOoxmlXml } from './normalize'
import { MAIN_DOCUMENT, resolveMainDocumentPath } from './relationships'
import { moveToUsualPaths } from './usual-paths'

const MAX_ZIP_PARTS = 10_000
const MAX_PART_UNCOMPRESSED_BYTES = 536_870_912
const MAX_TOTAL_UNCOMPRESSED_BYTES = 1_610_612_736

const PARAGRAPH_END = '</w:p>'

const READ_IN_ANY_CASE = ['word/document.xml', 'word/_rels/document.xml.rels', '_rels/.rels']

/** Afterwards names such as `w:p`, `a:blip` and `r:embed` may be matched as they are, and measures are plain integers. */
export async function loadDocxZip(bytes: ReadonlyBytes): Promise<ZipArchive> {
  return (await openPackage(bytes)).zip
}

export interface OpenedPackage {
  zip: ZipArchive
  mainPath: string
  documentXml: string
  /** The main part breaks off, and ends here with its last whole paragraph. */
  isCutOff: boolean
}

/** The package with its main document part, which is large and was read on the way in. */
export async function openDocument(bytes: ReadonlyBytes): Promise<OpenedPackage> {
  const { zip, texts } = await openPackage(bytes)
  const mainPath = await resolveMainDocumentPath(zip)
  if (mainPath === undefined) throw await noMainPartError(zip)
  const text = texts.get(mainPath) ?? (await zip.text(mainPath))!
  const end = text.lastIndexOf('</w:document')
  const isCutOff = end < 0 || !text.includes('>', end)
  const documentXml = isCutOff ? endedEarly(text) : text
  // Some writers make documents without a paragraph. The first one needs a body that opens.
  return { zip, mainPath, documentXml: documentXml.replace(/<w:body[^<>]*\/>/, tag => `${openTag(tag)}</w:body>`), isCutOff }
}

/** Other programs would refuse what is saved of it if its elements were left open. */
function endedEarly(documentXml: string): string {
  const end = documentXml.lastIndexOf(PARAGRAPH_END)
  // Nothing can be read of a part that breaks off before: it has no body then.
  const whole = end < 0 ? '' : documentXml.slice(0, end + PARAGRAPH_END.length)
  const open: string[] = []
  const tags = new TagCursor(whole)
  while (tags.next()) {
    if (tags.kind === 'open') open.push(tags.name)
    else if (tags.kind === 'close') open.pop()
  }
  return (
    whole +
    open
      .toReversed()
      .map(name => `</${name}>`)
      .join('')
  )
}

/** Judges by the sizes that the archive declares, before anything is unpacked; no entry ever unpacks to more than that. */
export function assertZipWithinLimits(zip: ZipArchive): void {
  const parts = zip.entries().filter(entry => !entry.isFolder)
  if (parts.length > MAX_ZIP_PARTS) {
    throw new DocxPackageError('too-many-parts', `docx rejected: ${parts.length} parts exceeds the ${MAX_ZIP_PARTS} limit`)
  }
  let total = 0
  for (const part of parts) {
    const { path, size } = part
    if (path.endsWith('.xml') && isTextBomb(part)) {
      throw new DocxPackageError('part-too-large', `docx rejected: part ${path} packs ${size} bytes into ${part.packed.length}`)
    }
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

async function openPackage(bytes: ReadonlyBytes): Promise<{ zip: ZipArchive; texts: Map<string, string> }> {
  const zip = ZipArchive.open(bytes)
  assertZipWithinLimits(zip)
  const texts = await normalizeOoxmlParts(zip)
  await settleLetterCase(zip, MAIN_DOCUMENT)
  await mendLists(zip)
  await moveToUsualPaths(zip)
  return { zip, texts }
}

/** Answers the texts of the parts that are read in any case, as far as they stay as they are. Each part has prefixes of its own. */
async function normalizeOoxmlParts(zip: ZipArchive): Promise<Map<string, string>> {
  const texts = new Map<string, string>()
  for (const { path, isFolder } of zip.entries()) {
    if (isFolder || !/\.(?:xml|rels)$/i.test(path)) continue
    // Whoever needs a damaged part tells of it.
    const stored = await zip.text(path).catch(() => undefined)
    if (stored === undefined) continue
    const { xml } = mendedPart(path, stored)
    if (needsOoxmlNormalization(xml)) zip.set(path, normalizeOoxmlXml(xml))
    else {
      if (xml !== stored) zip.set(path, xml)
      if (READ_IN_ANY_CASE.includes(path)) texts.set(path, xml)
    }
  }
  return texts
}

async function noMainPartError(zip: ZipArchive): Promise<DocxPackageError> {
  const mime = (await zip.text('mimetype'))?.trim() ?? ''
  return mime.startsWith('application/vnd.oasis.opendocument')
    ? new DocxPackageError('open-document', `OpenDocument file (${mime}), not OOXML \u2014 save as .docx to open`)
    : new DocxPackageError('no-main-part', 'not a docx: missing word/document.xml')
}
