// What a slide's elements are read with: the styles of its layout, master and theme, and the parts that it refers to.

import { present } from '../../../common'
import { XmlError } from '../../office-graphics/xml'
import { PRESENTATION_PATH, type PackageArchive, type SlideChain, type Theme } from '../model'
import type { MediaRels, ParseContext } from './parse-context'
import { partMediaRels, slideRelations } from './slide-relations'
import { parsePlaceholderMap } from './text/placeholders'
import { parseDefaultTextStyle, parseMasterTextStyles } from './text/text-style'
import { parseClrMap } from './theme/color-map'
import { parseTheme } from './theme/theme'

/** What slides of one layout share. */
type Inheritance = Pick<
  ParseContext,
  | 'theme'
  | 'themeMediaRels'
  | 'layoutPlaceholders'
  | 'layoutBg'
  | 'layoutMediaRels'
  | 'masterPlaceholders'
  | 'masterTextStyles'
  | 'masterBg'
  | 'masterMediaRels'
  | 'defaultTextStyle'
  | 'tableStyles'
>

const TABLE_STYLES_PATH = 'ppt/tableStyles.xml'

export function slideContext(archive: PackageArchive, path: string, slideXml: string): ParseContext {
  // The relation maps are built anew for each call, but the inherited values can be the same
  // objects for several slides, so a change to one of them would reach the others. The two halves
  // have no key in common, so neither spread overwrites the other.
  return { ...inheritanceOf(archive, archive.resolveSlideChain(path), slideXml), ...slideRelations(archive, path) }
}

interface Remembered {
  /** What was read: parts are replaced, never changed, so the same bytes mean the same styles. */
  sources: readonly unknown[]
  inheritance: Inheritance
}

/**
 * Held weakly by archive, so that what was read goes away together with the archive it came from.
 */
const remembered = new WeakMap<PackageArchive, Map<string, Remembered>>()

function inheritanceOf(archive: PackageArchive, chain: SlideChain, slideXml: string): Inheritance {
  // Absent parts get an empty path instead of being left out. The list below so has ten entries,
  // two for each of five paths, and can be compared index by index.
  const { layoutPath = '', masterPath = '', themePath = '' } = chain
  const sources = [layoutPath, masterPath, themePath, PRESENTATION_PATH, TABLE_STYLES_PATH].flatMap(path => [
    archive.readBytes(path),
    archive.readRels(path),
  ])
  // A slide may have colours of its own.
  const key = JSON.stringify([layoutPath, masterPath, parseClrMap(null, null, slideXml)])
  let known = remembered.get(archive)
  if (!known) remembered.set(archive, (known = new Map()))
  const last = known.get(key)
  // Compared by identity, not by content: one replaced part or relation map is enough to read
  // anew, and the new entry then takes the old one's place under the same key.
  if (last?.sources.every((source, index) => source === sources[index])) return last.inheritance
  const inheritance = readInheritance(archive, chain, slideXml)
  known.set(key, { sources, inheritance })
  return inheritance
}

function readInheritance(archive: PackageArchive, chain: SlideChain, slideXml: string): Inheritance {
  const { layoutPath, masterPath, themePath } = chain
  // A missing path, a missing part and an empty text all come out as undefined, so the checks
  // below need to know one case.
  const textOf = (path: string | undefined): string | undefined => (path && archive.readText(path)) || undefined
  const relsOf = (path: string | undefined): MediaRels | undefined => (path ? partMediaRels(archive, path) : undefined)
  const layoutXml = textOf(layoutPath)
  const masterXml = textOf(masterPath)
  const presentationXml = textOf(PRESENTATION_PATH)
  const clrMap = parseClrMap(masterXml, layoutXml, slideXml)
  const theme = readTheme(archive, themePath)
  // The colour map goes into a copy, since it may differ from slide to slide while the parsed
  // theme belongs to the path alone.
  const colored = theme && present<Theme>({ ...theme, clrMap })
  return present<Inheritance>({
    theme: colored,
    themeMediaRels: colored && relsOf(themePath),
    layoutPlaceholders: layoutXml ? parsePlaceholderMap(layoutXml, colored, relsOf(layoutPath)) : undefined,
    layoutBg: layoutXml,
    layoutMediaRels: relsOf(layoutPath),
    masterPlaceholders: masterXml ? parsePlaceholderMap(masterXml, colored, relsOf(masterPath)) : undefined,
    masterTextStyles: masterXml ? parseMasterTextStyles(masterXml, colored, relsOf(masterPath)) : undefined,
    masterBg: masterXml,
    masterMediaRels: relsOf(masterPath),
    defaultTextStyle: presentationXml ? parseDefaultTextStyle(presentationXml, colored) : undefined,
    tableStyles: textOf(TABLE_STYLES_PATH),
  })
}

/** A slide can do without a theme that is no XML. */
function readTheme(archive: PackageArchive, path: string | undefined): Theme | undefined {
  try {
    return path === undefined ? undefined : archive.derive(path, parseTheme)
  } catch (error) {
    // Other errors go on to the caller, so a failure that has nothing to do with malformed XML is
    // not mistaken for a missing theme.
    if (error instanceof XmlError) return undefined
    throw error
  }
}
