export { emuToPx, makeViewport, placeTransform, ptToPx, rectToPx, rotToDeg, type ParentOffset } from './units'
