export { areAmounts, clusterUnitRows, lineBoxOf, isPrintable, makeUnit, splitIntoUnits, wordCountOf } from './units'
