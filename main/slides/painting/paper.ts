// Slides on paper: whole, with their notes, or several a sheet with room to write.

import { escapeXmlText } from '../../office-graphics/xml'
import type { PrintOptions } from '../../hosts/slides/channels'
import { anchorOf } from './links'

/** Inches. */
const A4 = { width: 8.27, height: 11.69 }
const SLIDE_HEIGHT = 7.5
const SLIDES_A_PAGE = { full: 1, notes: 1, handout2: 2, handout3: 3, handout6: 6 } as const

/** For a document, or for what stands apart in one. */
export const PAPER_STYLE = `
* { box-sizing: border-box }
body, :host { margin: 0; font-family: system-ui, sans-serif }
section { overflow: hidden; break-after: page }
section:last-child { break-after: auto }
svg { display: block; width: 100%; height: 100% }
figure { margin: 0; border: 1px solid #bbb }
.full figure { height: 100% }
.full.plain figure { border: 0 }
.notes { overflow: visible; padding: 0.5in; box-decoration-break: clone }
.notes figure { margin: 0 auto 0.3in }
.notes.landscape figure { height: 4in }
.notes p { margin: 0; font-size: 11pt; line-height: 1.5; white-space: pre-wrap }
.handout { display: grid; gap: 0.24in; padding: 0.4in }
.handout div { display: flex; align-items: center; justify-content: center; gap: 0.2in; min-height: 0; container-type: size }
.handout figure { flex: none; width: min(100cqw, 100cqh * var(--ratio)) }
.handout3 figure { width: min(55cqw, 100cqh * var(--ratio)) }
.handout2 { grid-template: repeat(2, minmax(0, 1fr)) / 1fr }
.handout2.landscape { grid-template: minmax(0, 1fr) / 1fr 1fr }
.handout3 { grid-template: repeat(3, minmax(0, 1fr)) / 1fr }
.handout6 { grid-template: repeat(3, minmax(0, 1fr)) / 1fr 1fr }
.handout6.landscape { grid-template: repeat(2, minmax(0, 1fr)) / 1fr 1fr 1fr }
.lines { flex: 1; align-self: stretch; background: repeating-linear-gradient(#fff 0 0.28in, #ccc 0.28in calc(0.28in + 1px)) }
`

/** Inches. */
export interface Paper {
  width: number
  height: number
}

export interface PaperSlide {
  svg: string
  notes: string
  /** In the deck, where links may lead to it. */
  number?: number
}

/** `ratio` is that of the slides' width to their height. */
export function paperOf(ratio: number, { layout, isLandscape }: PrintOptions): Paper {
  // The orientation is ignored here, as the sheet takes the shape of the slide: a ratio of 16 to 9
  // gives 13.333 by 7.5 inches.
  if (layout === 'full') return { width: Number((ratio * SLIDE_HEIGHT).toFixed(3)), height: SLIDE_HEIGHT }
  return isLandscape ? { width: A4.height, height: A4.width } : A4
}

/** The slides of each sheet. */
export function inSheets<Slide>(slides: readonly Slide[], { layout }: PrintOptions): Slide[][] {
  const size = SLIDES_A_PAGE[layout]
  // The last sheet may be partly filled: 7 slides at 3 a sheet give 3, 3 and 1. No slides give no
  // sheets.
  return Array.from({ length: Math.ceil(slides.length / size) }, (_, index) => slides.slice(index * size, (index + 1) * size))
}

/**
 * Makes one sheet and does not check how many slides it gets, so they should come from `inSheets`
 * with the same options.
 */
export function sheetMarkup(slides: readonly PaperSlide[], ratio: number, options: PrintOptions): string {
  const { layout, isLandscape, hasFrame } = options
  const { width, height } = paperOf(ratio, options)
  const isHandout = layout !== 'full' && layout !== 'notes'
  // These must match the selectors in `PAPER_STYLE`. A `handout3` on its side without frames
  // becomes `handout handout3 landscape plain`. Full slides never get `landscape`, in line with
  // `paperOf`.
  const names = [isHandout ? `handout ${layout}` : layout, layout !== 'full' && isLandscape && 'landscape', !hasFrame && 'plain']
  const cells = slides.map(slide => cellOf(slide, ratio, layout)).join('')
  // Long notes go on on the next sheet.
  const size = `width: ${width}in; ${layout === 'notes' ? 'min-height' : 'height'}: ${height}in`
  return `<section class="${names.filter(Boolean).join(' ')}" style="${size}">${cells}</section>`
}

function cellOf({ svg, notes, number }: PaperSlide, ratio: number, layout: PrintOptions['layout']): string {
  // Compared with undefined, so that a number of 0 would still get its anchor.
  const anchor = number === undefined ? '' : ` id="${anchorOf(number)}"`
  // The ratio is given twice: `aspect-ratio` derives the height from the width, and `--ratio` lets
  // the style limit the width. In a handout cell of 6 by 3 inches a slide of 16 to 9 becomes
  // min(6, 3 × 1.78) = 5.33 wide, and so 3 high. `svg` goes in as markup, unescaped, unlike the
  // notes.
  const picture = `<figure${anchor} style="--ratio: ${ratio}; aspect-ratio: ${ratio}">${svg}</figure>`
  if (layout === 'full') return picture
  if (layout === 'notes') return `${picture}<p>${escapeXmlText(notes)}</p>`
  // The wrapper is the container that the `cqw` and `cqh` units of the handout styles measure.
  return `<div>${picture}${layout === 'handout3' ? '<span class="lines"></span>' : ''}</div>`
}
