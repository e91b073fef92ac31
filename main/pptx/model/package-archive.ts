// A presentation's package in memory, for as long as the presentation is open.

import type { ReadonlyBytes } from '../../../common'
import { ZipArchive } from '../../files/zip'
import {
  mendLists,
  mendedPart,
  parseRelationships,
  relationshipKind,
  relsPathFor,
  resolveRelTarget,
  settleLetterCase,
  type Relationship,
} from '../../office-graphics/package'
import { XmlError, attrsOf, findChild, findChildren, integerOf, xmlParser, type XNode } from '../../office-graphics/xml'
import { DeckError } from './errors'
import { withUsualPrefixes } from './usual-prefixes'

/** EMU. */
export interface SlideSize {
  cx: number
  cy: number
}

export interface PresentationInfo {
  size: SlideSize
  /** In the order of the presentation; the parts need not exist. */
  slidePaths: readonly string[]
  /** As the presentation lists them, also those whose part nobody knows. */
  slideCount: number
}

export interface SlideChain {
  layoutPath?: string
  masterPath?: string
  themePath?: string
}

export const PRESENTATION_PATH = 'ppt/presentation.xml'
export const MASTERS_FOLDER = 'ppt/slideMasters/'
export const LAYOUTS_FOLDER = 'ppt/slideLayouts/'

const NO_RELATIONSHIPS: ReadonlyMap<string, Relationship> = new Map()

const UTF_8 = new TextDecoder('utf-8', { ignoreBOM: true })

/** Texts. */
const PACKED = /\.(?:xml|rels|vml)$/i

/** Pictures, sounds and films. */
const MEDIA = /\/media\/[^/]+$/

const MAX_PARTS = 50_000
const MAX_PART_BYTES = 1 << 29
const MAX_PACKAGE_BYTES = 3 * MAX_PART_BYTES
const DEFAULT_SIZE: SlideSize = { cx: 9_144_000, cy: 6_858_000 }

export class PackageArchive {
  /** Tells whether something that was copied came from here. */
  readonly id = crypto.randomUUID()
  /**
   * Every part by its path, in the order of the file. To change a part, set new bytes: those that are here are never changed in
   * place, since undo and saves that are under way hold on to them.
   */
  readonly entries = new Map<string, ReadonlyBytes>()
  /** Slides have lost some of their tags, and maybe more. */
  lacksContent = false
  readonly #opened: ZipArchive
  readonly #unpacked = new Map<string, ReadonlyBytes>()
  readonly #derived = new WeakMap<ReadonlyBytes, Map<unknown, unknown>>()
  #presentation?: { presentation: unknown; rels: unknown; info: PresentationInfo }

  private constructor(zip: ZipArchive) {
    this.#opened = zip
  }

  /** Whoever looks for little names the parts that are wanted; all others are missing then. */
  static async open(bytes: ReadonlyBytes, isWanted = (_path: string) => true): Promise<PackageArchive> {
    const zip = ZipArchive.open(bytes)
    refuseHugePackages(zip)
    if (!zip.has(PRESENTATION_PATH)) await settleLetterCase(zip, PRESENTATION_PATH)
    await mendLists(zip)
    const archive = new PackageArchive(zip)
    const paths = zip.entries().flatMap(({ path, isFolder }) => (isFolder || !isWanted(path) ? [] : [path]))
    const read = async (path: string): Promise<ReadonlyBytes | undefined> => {
      try {
        return await zip.bytes(path)
      } catch (error) {
        if (!MEDIA.test(path)) throw error
        await zip.mend(path)
        return zip.bytes(path)
      }
    }
    const parts = await Promise.all(paths.map(read))
    paths.forEach((path, index) => {
      const part = /\.(?:xml|rels)$/.test(path) ? withUsualPrefixes(archive.#mended(path, parts[index]!)) : parts[index]!
      archive.entries.set(path, part)
      archive.#unpacked.set(path, part)
    })
    return archive
  }

  /** Faults of texts are mended in the opened file, so that other programs read whatever is saved of it. */
  #mended(path: string, part: ReadonlyBytes): ReadonlyBytes {
    const text = UTF_8.decode(part)
    // Some are written in other letters.
    if (text.startsWith('\uFFFD')) return part
    const { xml, lacksContent } = mendedPart(path, text)
    if (xml === text) return part
    this.lacksContent ||= lacksContent
    const bytes = new TextEncoder().encode(xml)
    this.#opened.set(path, bytes)
    return bytes
  }

  /** Pictures, sounds or films were damaged in the file. What was left of them is here. */
  get lacksMedia(): boolean {
    return this.#opened.mended.size > 0
  }

  has(path: string): boolean {
    return this.entries.has(path)
  }

  /** Parts of XML, in a folder such as `MASTERS_FOLDER`, in the order of the file. */
  partsIn(folder: string): string[] {
    return [...this.entries.keys()].filter(path => path.startsWith(folder) && path.endsWith('.xml'))
  }

  readBytes(path: string): ReadonlyBytes | null {
    return this.entries.get(path) ?? null
  }

  /** Other than it was opened, or new. */
  isChanged(path: string): boolean {
    return this.entries.get(path) !== this.#unpacked.get(path)
  }

  /** What the part said when the presentation was opened. */
  openedText(path: string): string | undefined {
    const bytes = this.#unpacked.get(path)
    return bytes && UTF_8.decode(bytes)
  }

  /** A byte order mark stays in the text, so that it is written back. */
  readText(path: string): string | null {
    return this.derive(path, asIs) ?? null
  }

  writeText(path: string, text: string): void {
    this.entries.set(path, new TextEncoder().encode(text))
  }

  /** What `read` makes of a part's text. It is made once for the same bytes and function, so callers share it and leave it as it is. */
  derive<T>(path: string, read: (text: string) => T): T | undefined {
    const bytes = this.entries.get(path)
    if (!bytes) return undefined
    let known = this.#derived.get(bytes)
    if (!known) this.#derived.set(bytes, (known = new Map()))
    if (!known.has(read)) known.set(read, read(UTF_8.decode(bytes)))
    return known.get(read) as T
  }

  /** By id, in the order of the file. */
  readRels(partPath: string): ReadonlyMap<string, Relationship> {
    return this.derive(relsPathFor(partPath), relationshipsOf) ?? NO_RELATIONSHIPS
  }

  readPresentation(): PresentationInfo {
    const presentation = this.derive(PRESENTATION_PATH, presentationOf)
    if (!presentation) throw new DeckError('no-presentation', `pptx: missing ${PRESENTATION_PATH}`)
    const rels = this.readRels(PRESENTATION_PATH)
    // Every slide asks for its number, so the list is not made anew for each.
    if (this.#presentation?.presentation !== presentation || this.#presentation.rels !== rels) {
      const targets = presentation.slideRelIds.flatMap(id => rels.get(id)?.target ?? [])
      const slidePaths = targets.map(target => resolveRelTarget(PRESENTATION_PATH, target))
      this.#presentation = {
        presentation,
        rels,
        info: { size: presentation.size, slidePaths, slideCount: presentation.slideRelIds.length },
      }
    }
    return this.#presentation.info
  }

  /** What a slide is based on, or a layout, or a master, which counts as its own. */
  resolveSlideChain(path: string): SlideChain {
    const isMaster = path.startsWith(MASTERS_FOLDER)
    const isLayout = path.startsWith(LAYOUTS_FOLDER)
    const layoutPath = isMaster || isLayout ? undefined : this.#related(path, 'slideLayout')
    const based = isLayout ? path : layoutPath
    const masterPath = isMaster ? path : based && this.#related(based, 'slideMaster')
    const themePath = masterPath && this.#related(masterPath, 'theme')
    return { ...(layoutPath && { layoutPath }), ...(masterPath && { masterPath }), ...(themePath && { themePath }) }
  }

  /**
   * The package as it stands when this is called, with other texts for some of its parts. Parts that are as they were opened are
   * copied as they were stored. `finish` may still change what takes longer.
   */
  async write(changed: ReadonlyMap<string, string> = new Map(), finish?: (zip: ZipArchive) => Promise<void>): Promise<Uint8Array> {
    const zip = new ZipArchive()
    for (const [path, bytes] of this.entries) {
      const text = changed.get(path)
      if (text !== undefined) zip.set(path, text)
      else if (!this.isChanged(path)) zip.copy(path, this.#opened)
      else if (PACKED.test(path)) zip.set(path, bytes)
      else zip.setStored(path, bytes)
    }
    await finish?.(zip)
    return zip.write()
  }

  #related(partPath: string, kind: string): string | undefined {
    for (const { type, target } of this.readRels(partPath).values()) {
      if (relationshipKind(type) === kind) return resolveRelTarget(partPath, target)
    }
    return undefined
  }
}

/** Judges by the sizes that the archive declares, since no entry ever unpacks to more than that. */
function refuseHugePackages(zip: ZipArchive): void {
  const entries = zip.entries()
  if (entries.length > MAX_PARTS) throw new DeckError('too-many-parts', `pptx: ${entries.length} parts`)
  const huge = entries.find(({ size }) => size > MAX_PART_BYTES)
  if (huge) throw new DeckError('part-too-large', `pptx: ${huge.path} declares ${huge.size} bytes`)
  const total = entries.reduce((sum, { size }) => sum + size, 0)
  if (total > MAX_PACKAGE_BYTES) throw new DeckError('package-too-large', `pptx: ${total} bytes in all`)
}

function asIs(text: string): string {
  return text
}

function relationshipsOf(xml: string): Map<string, Relationship> {
  return new Map(parseRelationships(xml).map(relationship => [relationship.id ?? '', relationship]))
}

function presentationOf(xml: string): { size: SlideSize; slideRelIds: string[] } {
  const root = presentationRoot(xml)
  const child = (parent: XNode, name: string): XNode => findChild(parent, `p:${name}`) ?? findChild(parent, name) ?? {}
  const { cx, cy } = attrsOf(child(root, 'sldSz'))
  const list = child(root, 'sldIdLst')
  const slides = [...findChildren(list, 'p:sldId'), ...findChildren(list, 'sldId')]
  return {
    size: { cx: integerOf(cx) || DEFAULT_SIZE.cx, cy: integerOf(cy) || DEFAULT_SIZE.cy },
    slideRelIds: slides.flatMap(slide => attrsOf(slide)['r:id'] ?? attrsOf(slide)['id'] ?? []),
  }
}

function presentationRoot(xml: string): XNode {
  try {
    const root = xmlParser.parse(xml).find(node => 'p:presentation' in node || 'presentation' in node)
    if (root) return root
  } catch (error) {
    if (!(error instanceof XmlError)) throw error
  }
  throw new DeckError('malformed-presentation', 'pptx: malformed presentation.xml')
}
