export {
  areAmounts,
  isAmount,
  clusterUnitRows,
  lineBoxOf,
  isPrintable,
  makeUnit,
  splitIntoUnits,
  splitTightCells,
  wordCountOf,
} from './units'
