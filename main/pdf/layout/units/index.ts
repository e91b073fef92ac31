export { areAmounts, isAmount, clusterUnitRows, lineBoxOf, isPrintable, makeUnit, splitIntoUnits, wordCountOf } from './units'
