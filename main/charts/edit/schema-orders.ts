// The order that the schema wants for the children of a chart's elements. Kinds of plots, series and axes differ in what they may
// hold, never in the order, so each family has one list.

const words = (text: string): string[] =>
  text
    .trim()
    .split(/\s+/)
    .map(name => `c:${name}`)

export const CHART_ORDER = words(`
  title autoTitleDeleted pivotFmts view3D floor sideWall backWall plotArea legend plotVisOnly dispBlanksAs showDLblsOverMax extLst
`)

export const PLOT_ORDER = words(`
  barDir radarStyle scatterStyle grouping varyColors ser dLbls gapWidth gapDepth overlap serLines dropLines hiLowLines upDownBars
  marker smooth firstSliceAng holeSize shape axId extLst
`)

export const SERIES_ORDER = words(`
  idx order tx spPr invertIfNegative pictureOptions explosion marker dPt dLbls trendline errBars cat xVal val yVal bubbleSize
  bubble3D smooth shape extLst
`)

export const POINT_ORDER = words('idx invertIfNegative marker bubble3D explosion spPr pictureOptions extLst')

export const LABELS_ORDER = words(`
  dLbl delete numFmt spPr txPr dLblPos showLegendKey showVal showCatName showSerName showPercent showBubbleSize separator
  showLeaderLines leaderLines extLst
`)
export const POINT_LABEL_ORDER = ['c:idx', 'c:delete', 'c:layout', 'c:tx', ...LABELS_ORDER]

export const AXIS_ORDER = words(`
  axId scaling delete axPos majorGridlines minorGridlines title numFmt majorTickMark minorTickMark tickLblPos spPr txPr crossAx
  crosses crossesAt extLst
`)

export const SCALING_ORDER = words('logBase orientation max min extLst')

/** The order of shape properties, up to the line. */
export const SHAPE_ORDER = ['a:xfrm', 'a:custGeom', 'a:prstGeom', 'a:solidFill', 'a:ln']

/** The order of what belongs to a line, up to its dashes. */
export const LINE_ORDER = ['a:solidFill', 'a:prstDash', 'a:custDash']
