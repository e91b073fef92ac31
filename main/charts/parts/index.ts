export { PositionRoom, numberOf } from './cached-points'
export {
  CHART_CONTENT_TYPE,
  CHART_NAMESPACES,
  CHART_WORKBOOK_REL_TYPE,
  axisIdsXml,
  axisXml,
  chartSettings,
  chartTitleXml,
  columnLetters,
  numberDataXml,
  textDataXml,
  titleTextXml,
} from './chart-markup'
export { colorInFormat, dateSerial, dateText, isDateFormat, shownInFormat } from './dates'
export { aboveXml, labelFormatXml, labelPositionXml, labelsXml, type LabelDetail, type LabelMode, type LabelPosition } from './labels'
export { legendPlace, legendXml, type LegendPlace } from './legend'
export {
  LINE_WIDTH_EMU,
  areWords,
  byPosition,
  fillXml,
  pointXml,
  seriesColorXml,
  seriesDataXml,
  seriesNameXml,
  seriesStartXml,
  type SeriesData,
} from './new-series'
export { SECOND_AXES, admitsLabelPosition, isStacked, plotXml, secondLineXml } from './plots'
export { readCellRun, writeCellRun } from './references'
export { shadeOf } from './shades'
export { isShareFormat, shareFormat } from './shares'
export {
  PARTS_ORDER,
  PICTURE_TYPES,
  USER_SHAPES_REL_TYPE,
  takeUserShapes,
  userShapesOf,
  withPictures,
  withStoredUserShapes,
  withUserShapes,
  withoutBoundShapes,
} from './user-shapes'
export { withUsualPrefix } from './usual-prefix'
