// What the contract sets once. It stands apart from the schemas, so that programs without them start without their library.

/** The last row and column of a sheet, counted from 0. */
export const LAST_ROW = 1_048_575
export const LAST_COLUMN = 16_383

/** What the file format takes, in letters. */
export const LONGEST_FORMULA = 8192
export const LONGEST_COLUMN_NAME = 255
export const LONGEST_FILTER_VALUE = 255

/** That one column of a filter shows. */
export const MOST_FILTER_VALUES = 10_000

/** The most cells of one range read, and the longest list in its result. */
export const MAX_RANGE_CELLS = 100_000

/** A part of a package that is larger than this when unpacked is never loaded as text: it can be kept, not changed. */
export const MAX_PATCH_ENTRY_BYTES = 500 * 1024 * 1024

export const SPARKLINE_TYPES = ['line', 'column', 'stacked'] as const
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
