export {
  areAmounts,
  isAmount,
  clusterUnitRows,
  lineBoxOf,
  isPrintable,
  makeUnit,
  splitAtGaps,
  splitAmounts,
  splitHeads,
  splitIntoUnits,
  splitTightCells,
  wordCountOf,
} from './units'
