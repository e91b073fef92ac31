export { parseCustGeom, type CustGeomPaths } from './custom-geometry'
