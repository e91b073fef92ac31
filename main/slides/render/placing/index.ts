export { emuToPx, ptToPx, rotToDeg } from '../../../office-graphics/geometry'
export { makeViewport, placeTransform, type ParentOffset } from './units'
