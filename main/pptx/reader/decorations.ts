// Shapes of the layout and master that are drawn under a slide.

import { firstTag, rawAttr, startTags } from '../../office-graphics/markup'
import { DeckError, LAYOUTS_FOLDER, MASTERS_FOLDER, type PackageArchive, type Slide, type SlideElement } from '../model'
import type { ParseContext } from './parse-context'
import { hidesMasterShapes, parseShapeFragment } from './parse-slide'
import { scanSlide, type ShapeSpan } from './scan-slide'

export interface DecorationOptions {
  /** Placeholders of these types are drawn, of all others never. */
  hfTypes: ReadonlySet<string>
  /** Leaves out everything but those placeholders. */
  hideShapes: boolean
  slideNum?: number
}

const HF_ALL = ['ftr', 'sldNum', 'dt']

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
  const slideNum = slideNumberOf(archive, path)
  const decorations: SlideElement[] = []
  if (masterXml) {
    const inLayout = placeholderTypes(layoutXml ?? '')
    const options = {
      hfTypes: new Set(wanted.filter(type => !inLayout.has(type))),
      hideShapes: hidesAll || hidesMasterShapes(layoutXml && firstTag(layoutXml, 'p:sldLayout')),
      slideNum,
    }
    decorations.push(...parseDecorations(masterXml, { theme, mediaRels: ctx.masterMediaRels ?? new Map() }, options))
  }
  if (layoutXml) {
    const context = { theme, masterPlaceholders, masterTextStyles, mediaRels: ctx.layoutMediaRels ?? new Map() }
    decorations.push(...parseDecorations(layoutXml, context, { hfTypes: new Set(wanted), hideShapes: hidesAll, slideNum }))
  }
  return decorations
}

/** Of a layout's or master's text; none when it cannot be cut into elements. */
export function parseDecorations(xml: string, ctx: ParseContext, { hfTypes, hideShapes, slideNum }: DecorationOptions): SlideElement[] {
  if (hideShapes && hfTypes.size === 0) return []
  return spansOf(xml).flatMap(span => {
    const text = xml.slice(span.start, span.end)
    const placeholder = firstTag(text, 'p:ph')
    const isWanted = placeholder ? span.name === 'p:sp' && hfTypes.has(typeOf(placeholder)) : !hideShapes
    const element = isWanted ? parseShapeFragment(span, text, { originalXml: '' }, ctx) : undefined
    if (!element || element.type === 'passthrough') return []
    if (slideNum !== undefined) substituteSlideNum(element, slideNum)
    return [element]
  })
}

/** What a layout or master says of its footers, slide numbers or dates. */
export function hfState(xml: string | undefined, type: string): 'on' | 'off' | 'unset' {
  const value = rawAttr(xml && firstTag(xml, 'p:hf'), type)
  if (value === '1' || value === 'true') return 'on'
  return value === '0' || value === 'false' ? 'off' : 'unset'
}

/** One that says yes is enough, unless the other says no. */
function isShown(type: string, layoutXml: string | undefined, masterXml: string | undefined): boolean {
  const states = [hfState(layoutXml, type), hfState(masterXml, type)]
  return states.includes('on') && !states.includes('off')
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

function substituteSlideNum(element: SlideElement, slideNum: number): void {
  if (element.type === 'group') for (const child of element.children) substituteSlideNum(child, slideNum)
  const paragraphs = 'text' in element ? (element.text?.paragraphs ?? []) : []
  for (const run of paragraphs.flatMap(({ runs }) => runs)) if (run.field === 'slidenum') run.text = String(slideNum)
}
