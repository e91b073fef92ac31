export { computeListMarkerInfos, computeListMarkers, type ListMarkerItem, type NumberingDef, type NumberingLevel } from './list-markers'
export { customEnumItems, formatNumber } from './number-format'
