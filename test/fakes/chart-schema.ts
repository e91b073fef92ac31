// What readers of charts insist on: the schema, and rules that no schema tells.

import { attrsOf, childrenOf, collectNodes, findChild, findChildren, nameOf, xmlParser, type XNode } from '../../main/office-graphics/xml'
import { schemaProblems, type ContentModels } from './schema'

const PLOT =
  '(barChart|bar3DChart|lineChart|line3DChart|areaChart|area3DChart|pieChart|pie3DChart|doughnutChart|ofPieChart|radarChart|scatterChart|bubbleChart|stockChart|surfaceChart|surface3DChart)'
const SERIES_START = 'idx order tx? spPr?'
const LABELS = 'numFmt? spPr? txPr? dLblPos? showLegendKey? showVal? showCatName? showSerName? showPercent? showBubbleSize? separator?'
const AXIS_START = 'axId scaling delete? axPos majorGridlines? minorGridlines? title? numFmt? majorTickMark? minorTickMark? tickLblPos?'
const AXIS = `${AXIS_START} spPr? txPr? crossAx (crosses|crossesAt)?`
const TEXTS = 'ptCount? pt* extLst?'
const NUMBERS = `formatCode? ${TEXTS}`

const MODELS: ContentModels = {
  chartSpace:
    'date1904? lang? roundedCorners? AlternateContent? style? clrMapOvr? pivotSource? protection? chart spPr? txPr? externalData? ' +
    'printSettings? userShapes? extLst?',
  chart:
    'title? autoTitleDeleted? pivotFmts? view3D? floor? sideWall? backWall? plotArea legend? plotVisOnly? dispBlanksAs? ' +
    'showDLblsOverMax? extLst? showDLblsOverMax?',
  title: 'tx? layout? overlay? spPr? txPr? extLst?',
  'title/tx': '(strRef|rich)',
  'ser/tx': '(strRef|v)',
  legend: 'legendPos? legendEntry* layout? overlay? spPr? txPr? extLst?',
  plotArea: `layout? ${PLOT}+ (valAx|catAx|dateAx|serAx)* dTable? spPr? extLst?`,
  barChart: 'barDir grouping? varyColors? ser* dLbls? gapWidth? overlap? serLines* axId axId extLst?',
  lineChart: 'grouping varyColors? ser* dLbls? dropLines? hiLowLines? upDownBars? marker? smooth? axId axId extLst?',
  areaChart: 'grouping? varyColors? ser* dLbls? dropLines? axId axId extLst?',
  pieChart: 'varyColors? ser* dLbls? firstSliceAng? extLst?',
  doughnutChart: 'varyColors? ser* dLbls? firstSliceAng? holeSize? extLst?',
  radarChart: 'radarStyle varyColors? ser* dLbls? axId axId extLst?',
  scatterChart: 'scatterStyle varyColors? ser* dLbls? axId axId extLst?',
  'barChart/ser': `${SERIES_START} invertIfNegative? pictureOptions? dPt* dLbls? trendline* errBars? cat? val? shape? extLst?`,
  'lineChart/ser': `${SERIES_START} marker? dPt* dLbls? trendline* errBars? cat? val? smooth? extLst?`,
  'areaChart/ser': `${SERIES_START} pictureOptions? dPt* dLbls? trendline* errBars? errBars? cat? val? extLst?`,
  'pieChart/ser': `${SERIES_START} explosion? dPt* dLbls? cat? val? extLst?`,
  'doughnutChart/ser': `${SERIES_START} explosion? dPt* dLbls? cat? val? extLst?`,
  'radarChart/ser': `${SERIES_START} marker? dPt* dLbls? cat? val? extLst?`,
  'scatterChart/ser': `${SERIES_START} marker? dPt* dLbls? trendline* errBars? errBars? xVal? yVal? smooth? extLst?`,
  dPt: 'idx invertIfNegative? marker? bubble3D? explosion? spPr? pictureOptions? extLst?',
  dLbls: `dLbl* (delete|${LABELS} showLeaderLines? leaderLines?) extLst?`,
  dLbl: `idx (delete|layout? tx? ${LABELS}) extLst?`,
  cat: '(multiLvlStrRef|numRef|numLit|strRef|strLit)',
  xVal: '(multiLvlStrRef|numRef|numLit|strRef|strLit)',
  val: '(numRef|numLit)',
  yVal: '(numRef|numLit)',
  numRef: 'f numCache? extLst?',
  strRef: 'f strCache? extLst?',
  numCache: NUMBERS,
  numLit: NUMBERS,
  strCache: TEXTS,
  strLit: TEXTS,
  pt: 'v',
  catAx: `${AXIS} auto? lblAlgn? lblOffset? tickLblSkip? tickMarkSkip? noMultiLvlLbl? extLst?`,
  valAx: `${AXIS} crossBetween? majorUnit? minorUnit? dispUnits? extLst?`,
  dateAx: `${AXIS} auto? lblOffset? baseTimeUnit? majorUnit? majorTimeUnit? minorUnit? minorTimeUnit? extLst?`,
  scaling: 'logBase? orientation? max? min? extLst?',
  spPr: 'xfrm? (custGeom|prstGeom)? (noFill|solidFill|gradFill|blipFill|pattFill|grpFill)? ln? (effectLst|effectDag)? scene3d? sp3d? extLst?',
}

/** Places of labels. Plots that are missing here have none. */
const LABEL_POSITIONS: Record<string, string> = {
  'c:barChart': 'ctr inBase inEnd outEnd',
  'c:pieChart': 'ctr inEnd outEnd bestFit',
  'c:ofPieChart': 'ctr inEnd outEnd bestFit',
  'c:lineChart': 'ctr l r t b',
  'c:scatterChart': 'ctr l r t b',
  'c:bubbleChart': 'ctr l r t b',
}

export function chartProblems(xml: string): string[] {
  const top = xmlParser.parse(xml)
  const [area = {}] = collectNodes(top, 'c:plotArea')
  const axes = childrenOf(area).filter(child => nameOf(child)?.endsWith('Ax'))
  const plots = childrenOf(area).filter(child => nameOf(child)?.endsWith('Chart'))
  return [
    ...schemaProblems(xml, MODELS),
    ...plots.flatMap(plotProblems),
    ...repeated(plots.flatMap(plot => findChildren(plot, 'c:ser')).map(series => `series ${valOf(series, 'c:idx')}`)),
    ...repeated(axes.map(axis => `axis ${valOf(axis, 'c:axId')}`)),
    ...differences(
      plots.flatMap(plot => findChildren(plot, 'c:axId')).map(id => attrsOf(id)['val']),
      axes.map(axis => valOf(axis, 'c:axId')),
    ),
  ]
}

function plotProblems(plot: XNode): string[] {
  const name = nameOf(plot)!
  const isStacked = ['stacked', 'percentStacked'].includes(valOf(plot, 'c:grouping') ?? '')
  const isStackedBar = name === 'c:barChart' && isStacked
  const places = (LABEL_POSITIONS[name] ?? '').split(' ').filter(place => place !== 'outEnd' || !isStackedBar)
  const wrong = collectNodes([plot], 'c:dLblPos').filter(label => !places.includes(attrsOf(label)['val']!))
  return [
    ...wrong.map(label => `${name} has labels at ${attrsOf(label)['val']}`),
    ...(isStackedBar && valOf(plot, 'c:overlap') !== '100' ? ['stacked bars stand side by side'] : []),
  ]
}

function repeated(names: readonly string[]): string[] {
  return names.filter((name, at) => names.indexOf(name) !== at).map(name => `${name} comes twice`)
}

function differences(used: readonly (string | undefined)[], present: readonly (string | undefined)[]): string[] {
  return [
    // Flat charts in space name an axis 0 that nobody has.
    ...used.filter(id => id !== '0' && !present.includes(id)).map(id => `axis ${id} is missing`),
    ...present.filter(id => !used.includes(id)).map(id => `axis ${id} belongs to no plot`),
  ]
}

function valOf(parent: XNode, name: string): string | undefined {
  return attrsOf(findChild(parent, name) ?? {})['val']
}
