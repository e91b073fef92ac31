export { rowBoundaries } from './row-boundaries'
export { mergeSideBySidePanels } from './side-by-side'
