export { clusterUnitRows, isPrintable, makeUnit, splitIntoUnits } from './units'
