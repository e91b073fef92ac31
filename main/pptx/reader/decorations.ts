// Shapes of the layout and master that are drawn under a slide.

import { firstTag, flagAttr, rawAttr, startTags } from '../../office-graphics/markup'
import {
  DeckError,
  LAYOUTS_FOLDER,
  MASTERS_FOLDER,
  type PackageArchive,
  type Slide,
  type SlideElement,
  type TextRun,
  type Theme,
} from '../model'
import type { ParseContext } from './parse-context'
import { hidesMasterShapes, parseShapeFragment } from './parse-slide'
import { scanSlide, type ShapeSpan } from './scan-slide'
import { slideRelations } from './slide-relations'

interface DecorationOptions {
  /** Placeholders of these types are drawn, of all others never. */
  hfTypes: ReadonlySet<string>
  /** Leaves out everything but those placeholders. */
  hideShapes: boolean
}

const HF_ALL = ['ftr', 'sldNum', 'dt']

/** By theme, which the slides of one layout share, and what they show of it. Most show the same. */
const remembered = new WeakMap<Theme, Map<string, readonly SlideElement[]>>()

/**
 * In the order of drawing. A footer, number or date comes from the first that has it: the slide itself, its layout, the master. A
 * layout that is shown by itself has only the plain shapes of its master under it.
 */
export function buildDecorations(
  archive: PackageArchive,
  { path, originalXml }: Pick<Slide, 'path' | 'originalXml'>,
  ctx: ParseContext,
): SlideElement[] {
  const { layoutBg: layoutXml, masterBg: masterXml, theme, masterPlaceholders, masterTextStyles } = ctx
  if (path.startsWith(MASTERS_FOLDER)) return []
  const isLayout = path.startsWith(LAYOUTS_FOLDER)
  const own = placeholderTypes(originalXml)
  const wanted = isLayout ? [] : HF_ALL.filter(type => !own.has(type) && isShown(type, layoutXml, masterXml))
  const hidesAll = hidesMasterShapes(firstTag(originalXml, isLayout ? 'p:sldLayout' : 'p:sld'))
  const read = (): SlideElement[] => {
    const inLayout = placeholderTypes(layoutXml ?? '')
    const inMaster = {
      hfTypes: new Set(wanted.filter(type => !inLayout.has(type))),
      hideShapes: hidesAll || hidesMasterShapes(layoutXml && firstTag(layoutXml, 'p:sldLayout')),
    }
    const { layoutPath = '', masterPath = '' } = archive.resolveSlideChain(path)
    const layoutContext = { theme, masterPlaceholders, masterTextStyles, ...relationsOf(archive, layoutPath) }
    return [
      ...parseDecorations(masterXml, { theme, ...relationsOf(archive, masterPath) }, inMaster),
      ...parseDecorations(layoutXml, layoutContext, { hfTypes: new Set(wanted), hideShapes: hidesAll }),
    ]
  }
  const decorations = theme ? remember(theme, JSON.stringify([wanted, hidesAll]), read) : read()
  const slideNum = slideNumberOf(archive, path)
  return slideNum === undefined ? [...decorations] : renumberDecorations(decorations, slideNum)
}

function remember(theme: Theme, key: string, read: () => readonly SlideElement[]): readonly SlideElement[] {
  let known = remembered.get(theme)
  if (!known) remembered.set(theme, (known = new Map()))
  if (!known.has(key)) known.set(key, read())
  return known.get(key)!
}

/** Without links to slides: these records stay as they are when slides move. */
function relationsOf(archive: PackageArchive, path: string): ReturnType<typeof slideRelations> {
  const relations = slideRelations(archive, path)
  for (const [id, target] of relations.hlinkRels) if (target.startsWith('slide:')) relations.hlinkRels.delete(id)
  return relations
}

/** The elements of a layout's or master's text; none when it cannot be cut into any. */
function parseDecorations(xml: string | undefined, ctx: ParseContext, { hfTypes, hideShapes }: DecorationOptions): SlideElement[] {
  if (!xml || (hideShapes && hfTypes.size === 0)) return []
  return spansOf(xml).flatMap(span => {
    const text = xml.slice(span.start, span.end)
    const placeholder = firstTag(text, 'p:ph')
    const isWanted = placeholder ? span.name === 'p:sp' && hfTypes.has(typeOf(placeholder)) : !hideShapes
    return (isWanted && shownOf(parseShapeFragment(span, text, { originalXml: '' }, ctx))) || []
  })
}

/** Logos are often objects of drawing programs, which bring a picture of themselves. */
function shownOf(element: SlideElement): SlideElement | undefined {
  if (element.type !== 'passthrough') return element
  const { previewPicture, previewShapes, transform } = element
  return previewPicture ? { ...previewPicture, transform } : previewShapes && element
}

/** The decorations of a slide that has another number. */
export function renumberDecorations(decorations: readonly SlideElement[], slideNum: number): SlideElement[] {
  return decorations.map(old => {
    if (slideNumbersIn(old).length === 0) return old
    // Other slides share the old one.
    const element = structuredClone(old)
    for (const run of slideNumbersIn(element)) run.text = String(slideNum)
    return element
  })
}

/** Footers, slide numbers and dates. A layout or master that says yes is enough, unless the other says no. */
function isShown(type: string, layoutXml: string | undefined, masterXml: string | undefined): boolean {
  const tags = [layoutXml, masterXml].map(xml => xml && firstTag(xml, 'p:hf'))
  return tags.some(tag => flagAttr(tag, type)) && tags.every(tag => flagAttr(tag, type, true))
}

function placeholderTypes(xml: string): Set<string> {
  return new Set(startTags(xml, 'p:ph').map(typeOf))
}

function typeOf(placeholder: string): string {
  return rawAttr(placeholder, 'type') ?? 'body'
}

function slideNumberOf(archive: PackageArchive, path: string): number | undefined {
  try {
    return archive.readPresentation().slidePaths.indexOf(path) + 1 || undefined
  } catch (error) {
    if (error instanceof DeckError) return undefined
    throw error
  }
}

function spansOf(xml: string): ShapeSpan[] {
  try {
    return scanSlide(xml).elements
  } catch (error) {
    if (error instanceof DeckError) return []
    throw error
  }
}

function slideNumbersIn(element: SlideElement): TextRun[] {
  if (element.type === 'group') return element.children.flatMap(slideNumbersIn)
  const paragraphs = 'text' in element ? (element.text?.paragraphs ?? []) : []
  return paragraphs.flatMap(({ runs }) => runs.filter(({ field }) => field === 'slidenum'))
}
