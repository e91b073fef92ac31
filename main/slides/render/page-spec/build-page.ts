// Makes a presentation of one slide from the description of a page.

import type { TextMetrics } from '../../../fonts/text-metrics'
import { EMU_PER_PT, EMU_PER_PX } from '../../../office-graphics/geometry'
import { openPptx, savePptx } from '../../../pptx'
import { setSlideSize } from '../../../pptx/edit'
import type { Offset, Slide, SlideSize, TextParagraph } from '../../../pptx/model'
import { addElement, addPicture, createBlankPptx, promoteSlideBackground, type BodyPrSpec } from '../../../pptx/writer'
import { layoutShapeText } from '../tree/shapes'
import { SPEC_CANVAS_W } from './channels'
import type { PageSpec, PageSpecElement, PageSpecParagraph, VerticalAlign } from './page-spec'

export interface FetchedImage {
  bytes: Uint8Array
  /** The extension of its file, without the point. */
  ext: string
}

export interface PageBuildDeps {
  /** Nothing for pictures that cannot be had. */
  fetchImage: (url: string) => Promise<FetchedImage | undefined>
  /** Text boxes grow to their text by these. */
  fontMetrics?: TextMetrics
  /** The size of the deck that the page is for; a page of the usual shape would be stretched there. */
  size?: SlideSize
}

export interface PageBuildResult {
  bytes: Uint8Array
  /** The addresses of the pictures that are missing. */
  imageFailures: string[]
}

const NO_INSETS = { l: 0, t: 0, r: 0, b: 0 }
const ANCHORS: Record<VerticalAlign, string> = { top: 't', middle: 'ctr', bottom: 'b' }
/** A quarter of an inch. */
const BULLET_INDENT = 228_600
/**
 * Smaller differences are ignored, so that rounding alone does not cause boxes to be rewritten and
 * the file to be saved a second time.
 */
const SMALLEST_GROWTH_PX = 0.5

/**
 * Lengths in the description count in units of which canvasWidth make up the width of the slide.
 * The page is built and saved first; text boxes are then fitted in a second pass over the saved
 * bytes.
 */
export async function buildPagePptx(
  { background, elements }: PageSpec,
  deps: PageBuildDeps,
  canvasWidth = SPEC_CANVAS_W,
): Promise<PageBuildResult> {
  // All pictures are at hand before the first element is added, so elements reach the slide in
  // their given order, however long a picture takes.
  const images = await fetchedImages(elements, deps)
  const opened = await openPptx(await createBlankPptx())
  // Has to come before the size is read below, because the scale and the background are derived
  // from it.
  if (deps.size) setSlideSize(opened, deps.size.cx, deps.size.cy)
  const [slide] = opened.deck.slides as [Slide]
  const { size } = opened.deck
  // One factor serves both directions, so shapes keep their proportions. On a slide 12,192,000 EMU
  // wide and a canvas of 1280, one pixel is 9525 EMU and x = 10 becomes 95,250.
  const toEmu = (length: number): number => Math.round((length * size.cx) / canvasWidth)

  // Starts as a rectangle over the whole slide, added ahead of the elements;
  // promoteSlideBackground turns it into the real background once they are all there.
  if (background) addElement(slide, { kind: 'rect', offset: { x: 0, y: 0, cx: size.cx, cy: size.cy }, fillColor: background })
  const imageFailures: string[] = []
  for (const element of elements) {
    // A width or height that rounds to 0, such as that of a level line, becomes 1 EMU.
    const offset = { x: toEmu(element.x), y: toEmu(element.y), cx: Math.max(toEmu(element.w), 1), cy: Math.max(toEmu(element.h), 1) }
    if (element.type !== 'image') addShape(slide, element, offset)
    else {
      const image = images.get(element.url)
      // A picture that was not fetched and one that cannot be added are reported alike, and the
      // page is built without it. An address used twice can be listed twice.
      if (!image || !addPicture(opened, slide, { ...image, offset, covers: true })) imageFailures.push(element.url)
    }
  }
  promoteSlideBackground(slide, size)
  const bytes = await savePptx(opened)
  const grown = deps.fontMetrics && (await growTextBoxesToContent(bytes, deps.fontMetrics))
  // Without metrics, or when no box had to grow, the bytes of the first save are returned.
  return { bytes: grown ?? bytes, imageFailures }
}

/** Text boxes only, and never smaller. Nothing when all are large enough. */
async function growTextBoxesToContent(bytes: Uint8Array, metrics: TextMetrics): Promise<Uint8Array | undefined> {
  const opened = await openPptx(bytes)
  let hasGrown = false
  for (const element of opened.deck.slides[0]?.elements ?? []) {
    if (element.type !== 'text') continue
    const { offset } = element.transform
    // Laid out in pixels at scale 1, so that the result can be compared with the height of the box
    // directly.
    const layout = layoutShapeText(element, { w: offset.cx / EMU_PER_PX, h: offset.cy / EMU_PER_PX }, { vp: { scale: 1 }, metrics })
    if (!layout) continue
    const { contentHeight, inkBottom = 0, insets, anchor } = layout
    // Glyphs can reach below the last line's own height, so the lower of the two ends counts.
    const needed = Math.max(contentHeight, inkBottom) + insets.t + insets.b
    const growth = needed - offset.cy / EMU_PER_PX
    if (growth < SMALLEST_GROWTH_PX) continue
    // The text keeps its place while the box grows around it. A box 10 high at y = 100 that needs
    // 48 grows by 38: anchored in the middle it moves up 19 to y = 81, at the bottom 38, at the
    // top not at all.
    const above = anchor === 'middle' ? growth / 2 : anchor === 'bottom' ? growth : 0
    const grown = { ...offset, y: offset.y - Math.round(above * EMU_PER_PX), cy: Math.round(needed * EMU_PER_PX) }
    element.transform = { ...element.transform, offset: grown }
    element.dirtyTransform = true
    hasGrown = true
  }
  return hasGrown ? savePptx(opened) : undefined
}

/** All at once; a picture that fails counts as missing. */
async function fetchedImages(
  elements: readonly PageSpecElement[],
  { fetchImage }: PageBuildDeps,
): Promise<Map<string, FetchedImage | undefined>> {
  // A picture that several elements use is fetched once. The set keeps its order, which lets
  // results be matched to addresses by index below.
  const urls = new Set(elements.flatMap(element => (element.type === 'image' ? [element.url] : [])))
  const fetched = await Promise.allSettled(Array.from(urls, fetchImage))
  return new Map(
    Array.from(urls, (url, index) => {
      const result = fetched[index]!
      return [url, result.status === 'fulfilled' ? result.value : undefined]
    }),
  )
}

function addShape(slide: Slide, element: Exclude<PageSpecElement, { type: 'image' }>, offset: Offset): void {
  const paragraphs = element.paragraphs && toEngineParagraphs(element.paragraphs)
  // An alignment given in the description wins; otherwise text boxes start at the top and shapes
  // centre their text.
  const bodyPr = (usual: VerticalAlign): BodyPrSpec => ({ wrap: 'square', insetsEmu: NO_INSETS, anchor: ANCHORS[element.valign ?? usual] })
  if (element.type === 'text') {
    addElement(slide, { kind: 'textbox', offset, paragraphs, bodyPr: bodyPr('top') })
    return
  }
  const { shape: kind, fill: fillColor, stroke } = element
  const strokeSpec = stroke && { color: stroke.color, widthEmu: Math.round(stroke.widthPt * EMU_PER_PT) }
  addElement(slide, { kind, offset, fillColor, stroke: strokeSpec, ...(paragraphs && { paragraphs, bodyPr: bodyPr('middle') }) })
}

/**
 * Fields that are not given are left out rather than set to undefined. Numbers are compared with
 * undefined so that a spacing of 0 survives. For bullets the negative indent cancels the left
 * margin on the first line, so the bullet hangs at the edge and the text lines up behind it.
 */
function toEngineParagraphs(paragraphs: readonly PageSpecParagraph[]): TextParagraph[] {
  return paragraphs.map(({ runs, align, lineSpacingPct, spaceBeforePt, spaceAfterPt, bullet }) => ({
    runs: runs.map(({ text, sizePt, bold, italic, color, font }) => ({
      text,
      ...(sizePt !== undefined && { fontSize: sizePt }),
      ...(bold && { bold }),
      ...(italic && { italic }),
      ...(color && { color }),
      ...(font && { fontFamily: font, latinFont: font, eaFont: font }),
    })),
    ...(align && { align }),
    ...(lineSpacingPct !== undefined && { lineHeight: lineSpacingPct }),
    ...(spaceBeforePt !== undefined && { spaceBefore: spaceBeforePt }),
    ...(spaceAfterPt !== undefined && { spaceAfter: spaceAfterPt }),
    ...(bullet && { bullet: { type: 'char', char: '•' }, marL: BULLET_INDENT, indent: -BULLET_INDENT }),
  }))
}
