export { clusterUnitRows, isPrintable, makeUnit, splitIntoUnits, wordCountOf } from './units'
