export {
  computeListMarkerInfos,
  computeListMarkers,
  type ListMarkerInfo,
  type ListMarkerItem,
  type NumberingDef,
  type NumberingLevel,
} from './list-markers'
export { customEnumItems, formatNumber } from './number-format'
