// Sizes of slides, and programs that make them.

const MM_TO_PT = 72 / 25.4
const SLIDE_ASPECTS = [16 / 9, 4 / 3]
/**
 * The tolerance is relative to the aspect, so around 4:3 it lets through ratios from about 1.307
 * to 1.36. Landscape A4 at 1.414 and landscape Letter at 1.294 both stay outside.
 */
const SLIDE_ASPECT_TOL = 0.02
const SLIDE_MIN_WIDTH_PT = 576
const BEAMER_SIZE_TOL_PT = 1
const BEAMER_PAGE_SIZES_MM = [
  [128, 96],
  [160, 90],
  [160, 100],
  [140, 90],
  [125, 100],
  [135, 90],
] as const

const SLIDE_PRODUCER = /powerpoint|keynote|google slides|impress|wps\s*演示|wps\s+presentation|beamer/i
const TEX_PRODUCER = /pdftex|xetex|luatex|luahbtex|dvips|dvipdfm|latex|miktex|tex\s?live/i

interface PageSize {
  widthPt: number
  heightPt: number
}

export interface DocMetadata {
  producer?: string
  creator?: string
}

export function isSlideAspect({ widthPt, heightPt }: PageSize): boolean {
  return widthPt > heightPt && SLIDE_ASPECTS.some(aspect => Math.abs(widthPt / heightPt - aspect) / aspect <= SLIDE_ASPECT_TOL)
}

/** Landscape paper is no slide. */
export function isSlideSized(size: PageSize): boolean {
  return size.widthPt >= SLIDE_MIN_WIDTH_PT && isSlideAspect(size)
}

/**
 * These pages are too small for the width test of isSlideSized: 128 mm is about 362.8 pt, far
 * below 576. Width and height must both fit the same entry, each to within a point.
 */
export function isBeamerSized({ widthPt, heightPt }: PageSize): boolean {
  const isNear = (points: number, millimetres: number) => Math.abs(points - millimetres * MM_TO_PT) <= BEAMER_SIZE_TOL_PT
  return BEAMER_PAGE_SIZES_MM.some(([width, height]) => isNear(widthPt, width) && isNear(heightPt, height))
}

export function isSlideProducer(metadata: DocMetadata): boolean {
  return SLIDE_PRODUCER.test(programsOf(metadata))
}

export function isTexProducer(metadata: DocMetadata): boolean {
  return TEX_PRODUCER.test(programsOf(metadata))
}

/**
 * A missing field counts as empty, and a match in either field is enough for both tests above.
 */
function programsOf({ producer = '', creator = '' }: DocMetadata): string {
  return `${producer} ${creator}`
}
