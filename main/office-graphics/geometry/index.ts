export { parseCustGeom, type CustGeomPaths } from './custom-geometry'
export { ellipseCurves } from './path-commands'
export { EMU_PER_CM, EMU_PER_INCH, EMU_PER_PT, EMU_PER_PX, EMU_PER_TWIP } from './units'
export { watermarkSize } from './watermark-size'
