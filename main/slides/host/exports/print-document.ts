// Slides on paper: whole, with their notes, or several a page with room to write.

import { escapeXmlText } from '../../../office-graphics/xml'
import type { PrintOptions } from '../channels'

/** Inches. */
const A4 = { width: 8.27, height: 11.69 }
/**
 * Fixed for the full layout, where the width follows the slides: a ratio of 16 to 9 gives paper of
 * 13.333 by 7.5 inches.
 */
const SLIDE_HEIGHT = 7.5
/**
 * The grid columns in the style below must suit these counts: six slides stand in two columns
 * upright and in three on landscape paper.
 */
const SLIDES_A_PAGE = { full: 1, notes: 1, handout2: 2, handout3: 3, handout6: 6 } as const

/**
 * Padding counts towards a section's fixed size, so a section never outgrows its sheet, and the
 * last one has no break, which would add an empty page. Handout figures take the smaller of the
 * cell's width and its height times the ratio, so they fit both ways. With three 16:9 slides on
 * upright A4 a cell is about 7.47 by 3.47 inches: 55% of the width is 4.11, less than 6.17, and
 * the rest is left for lines.
 */
const STYLE = `
* { box-sizing: border-box }
body { margin: 0; font-family: system-ui, sans-serif }
section { overflow: hidden; break-after: page }
section:last-child { break-after: auto }
svg { display: block; width: 100%; height: 100% }
figure { margin: 0; border: 1px solid #bbb }
.full figure { height: 100% }
.full.plain figure { border: 0 }
.notes { display: flex; flex-direction: column; gap: 0.3in; padding: 0.5in }
.notes.landscape figure { height: 55%; align-self: center }
.notes p { margin: 0; font-size: 11pt; line-height: 1.5; white-space: pre-wrap }
.handout { display: grid; gap: 0.24in; padding: 0.4in; grid-auto-rows: minmax(0, 1fr) }
.handout div { display: flex; align-items: center; justify-content: center; gap: 0.2in; min-height: 0; container-type: size }
.handout figure { flex: none; width: min(100cqw, 100cqh * var(--ratio)) }
.handout3 figure { width: min(55cqw, 100cqh * var(--ratio)) }
.handout2.landscape { grid-template-columns: 1fr 1fr }
.handout6 { grid-template-columns: 1fr 1fr }
.handout6.landscape { grid-template-columns: 1fr 1fr 1fr }
.lines { flex: 1; align-self: stretch; background: repeating-linear-gradient(#fff 0 0.28in, #ccc 0.28in calc(0.28in + 1px)) }
`

export interface SlidePages {
  html: string
  /** Inches. */
  paper: { width: number; height: number }
}

export interface PrintedSlide {
  svg: string
  notes: string
}

/** `ratio` is that of the slides' width to their height. */
export function printDocument(
  slides: readonly PrintedSlide[],
  ratio: number,
  { layout, isLandscape = false, hasFrame = false }: PrintOptions,
  fontFaces: string,
): SlidePages {
  const isFull = layout === 'full'
  // Landscape only turns A4; the full layout has paper of its own shape and ignores this.
  const sheet = isLandscape ? { width: A4.height, height: A4.width } : A4
  const paper = isFull ? { width: Number((ratio * SLIDE_HEIGHT).toFixed(3)), height: SLIDE_HEIGHT } : sheet
  // Handouts bear two classes, such as "handout handout3": one for what they share, one for their
  // grid. Without a frame they are "plain", which only the full layout heeds, so notes and
  // handouts keep their borders.
  const names = [isFull || layout === 'notes' ? layout : `handout ${layout}`, isLandscape && 'landscape', !hasFrame && 'plain']
  const size = `width: ${paper.width}in; height: ${paper.height}in`
  const groups = inGroups(slides, SLIDES_A_PAGE[layout])
  const pages = groups.map(
    group =>
      `<section class="${names.filter(Boolean).join(' ')}" style="${size}">${group.map(slide => cellOf(slide, ratio, layout)).join('')}</section>`,
  )
  // The page rule repeats the size of the sections and has no margin, so one section fills one
  // sheet. No slides give a document without sections.
  const html = `<!doctype html><meta charset="utf-8"><style>@page { size: ${paper.width}in ${paper.height}in; margin: 0 }${STYLE}${fontFaces}</style>${pages.join('')}`
  return { html, paper }
}

function cellOf({ svg, notes }: PrintedSlide, ratio: number, layout: PrintOptions['layout']): string {
  // The ratio is given twice: as a variable for the width that handouts work out, and as the
  // aspect ratio that yields the height.
  const picture = `<figure style="--ratio: ${ratio}; aspect-ratio: ${ratio}">${svg}</figure>`
  if (layout === 'full') return picture
  // Notes are plain text and must be escaped before they join the markup, while the drawing goes
  // in as it is. Line breaks survive through pre-wrap.
  if (layout === 'notes') return `${picture}<p>${escapeXmlText(notes)}</p>`
  return `<div>${picture}${layout === 'handout3' ? '<span class="lines"></span>' : ''}</div>`
}

function inGroups<Item>(items: readonly Item[], size: number): Item[][] {
  // The last group may be short: seven slides at six a page give groups of six and one. An empty
  // list gives no groups.
  return Array.from({ length: Math.ceil(items.length / size) }, (_, index) => items.slice(index * size, (index + 1) * size))
}
