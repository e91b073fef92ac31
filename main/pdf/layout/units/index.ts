export {
  areAmounts,
  isAmount,
  clusterUnitRows,
  lineBoxOf,
  isPrintable,
  makeUnit,
  splitAtGaps,
  splitHeads,
  splitIntoUnits,
  splitTightCells,
  wordCountOf,
} from './units'
