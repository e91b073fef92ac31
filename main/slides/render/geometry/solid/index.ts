export { buildExtrusion } from './extrusion'
export { flatCameraMirror, inPlaneRotationDeg } from './flat-cameras'
export { ellipseRing, flattenPath, roundRectRing, type Ring } from './rings'
