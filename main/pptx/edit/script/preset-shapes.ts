/**
 * Keeps the names of shapes as one text and turns it into a set once, when the module loads, so
 * that a lookup needs no search through a list. Any run of spaces and line breaks parts two names,
 * which means that the wrapping, the indentation and the order carry no meaning, and a name given
 * twice counts once. The text starts and ends with a line break; without the `trim` the split
 * would add an empty string, and an empty name would pass as a shape. Case counts: `roundRect` is
 * in the set, `roundrect` is not.
 */
const NAMES = `
  accentBorderCallout1 accentBorderCallout2 accentBorderCallout3 accentCallout1 accentCallout2 accentCallout3
  actionButtonBackPrevious actionButtonBeginning actionButtonBlank actionButtonDocument actionButtonEnd
  actionButtonForwardNext actionButtonHelp actionButtonHome actionButtonInformation actionButtonMovie
  actionButtonReturn actionButtonSound arc bentArrow bentConnector2 bentConnector3 bentConnector4 bentConnector5
  bentUpArrow bevel blockArc borderCallout1 borderCallout2 borderCallout3 bracePair bracketPair callout1 callout2
  callout3 can chartPlus chartStar chartX chevron chord circularArrow cloud cloudCallout corner cornerTabs cube
  curvedConnector2 curvedConnector3 curvedConnector4 curvedConnector5 curvedDownArrow curvedLeftArrow curvedRightArrow
  curvedUpArrow decagon diagStripe diamond dodecagon donut doubleWave downArrow downArrowCallout ellipse ellipseRibbon
  ellipseRibbon2 flowChartAlternateProcess flowChartCollate flowChartConnector flowChartDecision flowChartDelay
  flowChartDisplay flowChartDocument flowChartExtract flowChartInputOutput flowChartInternalStorage
  flowChartMagneticDisk flowChartMagneticDrum flowChartMagneticTape flowChartManualInput flowChartManualOperation
  flowChartMerge flowChartMultidocument flowChartOfflineStorage flowChartOffpageConnector flowChartOnlineStorage
  flowChartOr flowChartPredefinedProcess flowChartPreparation flowChartProcess flowChartPunchedCard
  flowChartPunchedTape flowChartSort flowChartSummingJunction flowChartTerminator foldedCorner frame funnel gear6 gear9
  halfFrame heart heptagon hexagon homePlate horizontalScroll irregularSeal1 irregularSeal2 leftArrow leftArrowCallout
  leftBrace leftBracket leftCircularArrow leftRightArrow leftRightArrowCallout leftRightCircularArrow leftRightRibbon
  leftRightUpArrow leftUpArrow lightningBolt line lineInv mathDivide mathEqual mathMinus mathMultiply mathNotEqual
  mathPlus moon noSmoking nonIsoscelesTrapezoid notchedRightArrow octagon parallelogram pentagon pie pieWedge plaque
  plaqueTabs plus quadArrow quadArrowCallout rect ribbon ribbon2 rightArrow rightArrowCallout rightBrace rightBracket
  round1Rect round2DiagRect round2SameRect roundRect rtTriangle smileyFace snip1Rect snip2DiagRect snip2SameRect
  snipRoundRect squareTabs star10 star12 star16 star24 star32 star4 star5 star6 star7 star8 straightConnector1
  stripedRightArrow sun swooshArrow teardrop trapezoid triangle upArrow upArrowCallout upDownArrow upDownArrowCallout
  uturnArrow verticalScroll wave wedgeEllipseCallout wedgeRectCallout wedgeRoundRectCallout
`

/** Every shape that the format knows by a name. Other programs call a file damaged that names another one. */
export const PRESET_SHAPES: ReadonlySet<string> = new Set(NAMES.trim().split(/\s+/))
