export { emuToPx, makeViewport, placeTransform, ptToPx, rotToDeg, type ParentOffset } from './units'
