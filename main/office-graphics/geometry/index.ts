export { parseCustGeom, type CustGeomPaths } from './custom-geometry'
export { EMU_PER_PT, EMU_PER_PX, EMU_PER_TWIP } from './units'
