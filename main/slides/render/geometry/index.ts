export { connectorBezier, connectorPoints, isConnectorPreset, isCurvedPreset } from './connectors'
export { isPillPreset, presetPolygon } from './preset-polygons'
export { presetPath } from './preset-paths'
export { buildExtrusion, ellipseRing, flatCameraMirror, flattenPath, inPlaneRotationDeg, roundRectRing, type Ring } from './solid'
