export { MARKS, cellArea, type CellPlace, type Formula } from './formula'
export { Results } from './results'
export { Sheet } from './sheet'
export { KeptLists, filledCells } from './lists'
