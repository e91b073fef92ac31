// What the contract sets once. It stands apart from the schemas, so that programs without them start without their library.

import type { PaperName } from '../../../common'

/** The last row and column of a sheet, counted from 0. */
export const LAST_ROW = 1_048_575
export const LAST_COLUMN = 16_383

/** What the file format takes, in letters. Other programs take a file with longer texts in its cells for a damaged one. */
export const LONGEST_TEXT = 32_767
export const LONGEST_FORMULA = 8192
export const LONGEST_COLUMN_NAME = 255
export const LONGEST_FILTER_VALUE = 255

/** That one column of a filter shows. */
export const MOST_FILTER_VALUES = 10_000

/** The most cells of one range read, and the longest list in its result. */
export const MAX_RANGE_CELLS = 100_000

/** A part of a package that is larger than this when unpacked is never loaded as text: it can be kept, not changed. */
export const MAX_PATCH_ENTRY_BYTES = 500 * 1024 * 1024

/** What files call the paper of a sheet. */
export const PAPER_NUMBERS = {
  A4: 9,
  A3: 8,
  A5: 11,
  A6: 70,
  B4: 12,
  B5: 13,
  Letter: 1,
  Legal: 5,
  Tabloid: 3,
  Executive: 7,
} as const satisfies Record<PaperName, number>

/** Of sheets that say nothing of it. To other programs, a `pageSetup` without paper means Letter. */
export const USUAL_PAPER = PAPER_NUMBERS.A4

/** In inches. */
export const PAGE_MARGINS = {
  normal: { left: 0.7, right: 0.7, top: 0.75, bottom: 0.75, header: 0.3, footer: 0.3 },
  wide: { left: 1, right: 1, top: 1, bottom: 1, header: 0.5, footer: 0.5 },
  narrow: { left: 0.25, right: 0.25, top: 0.75, bottom: 0.75, header: 0.3, footer: 0.3 },
} as const

/** Results of formulas that this program could not calculate. Others may, so no file gets them; earlier versions stored them. */
export const OWN_ERRORS: readonly string[] = ['#ERROR!', '#N/IMPL!', '#CIRC!']

export const SPARKLINE_TYPES = ['line', 'column', 'stacked'] as const
/** What may stand out in a sparkline. A point that is several of these has the colour of the last one. */
export const SPARKLINE_POINTS = ['markers', 'negative', 'first', 'last', 'low', 'high'] as const
export const LEGEND_PLACES = ['none', 'right', 'bottom', 'top', 'left'] as const
export const DATA_LABELS = ['none', 'value', 'percent', 'category-percent'] as const
export const DATA_LABEL_POSITIONS = ['center', 'inside-end', 'outside-end'] as const

const words = (text: string): string[] => text.trim().split(/\s+/)

/** Preset geometries that a user can add: rectangles, basic shapes, arrows, stars and banners, flowchart symbols, callouts. */
export const ADDABLE_SHAPE_TYPES: readonly string[] = words(`
  rect roundRect snip1Rect snip2SameRect snip2DiagRect snipRoundRect round1Rect round2SameRect round2DiagRect
  ellipse triangle rtTriangle parallelogram trapezoid diamond pentagon hexagon octagon plus mathPlus pie chord teardrop frame
  halfFrame corner diagStripe donut noSmoking blockArc foldedCorner bevel cube can lightningBolt heart sun moon cloud arc plaque
  smileyFace leftBracket rightBracket leftBrace rightBrace
  rightArrow leftArrow upArrow downArrow leftRightArrow upDownArrow quadArrow bentArrow uturnArrow curvedRightArrow
  stripedRightArrow notchedRightArrow chevron homePlate
  star4 star5 star6 star7 star8 star10 star12 star16 star24 star32 irregularSeal1 irregularSeal2 ribbon ribbon2 wave doubleWave
  flowChartProcess flowChartAlternateProcess flowChartDecision flowChartPredefinedProcess flowChartInternalStorage
  flowChartDocument flowChartMultidocument flowChartTerminator flowChartPreparation flowChartManualInput
  flowChartManualOperation flowChartConnector flowChartOffpageConnector flowChartMagneticDisk flowChartMagneticDrum
  flowChartDisplay flowChartDelay flowChartOr flowChartCollate flowChartSort flowChartExtract flowChartMerge
  flowChartSummingJunction flowChartPunchedTape
  wedgeRectCallout wedgeRoundRectCallout wedgeEllipseCallout cloudCallout
`)
