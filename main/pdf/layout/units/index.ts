export {
  areAmounts,
  isAmount,
  clusterUnitRows,
  lineBoxOf,
  isPrintable,
  makeUnit,
  splitHeads,
  splitIntoUnits,
  splitTightCells,
  wordCountOf,
} from './units'
