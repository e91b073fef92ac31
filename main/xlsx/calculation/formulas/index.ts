export { parseFormula } from './parse'
export { SharedTrees } from './shared-trees'
export { THIS_ROW, columnKey } from './table-text'
export { NOTHING, RELATIVE, UnreadableFormula, type Node, type Reference, type TableReference } from './tree'
