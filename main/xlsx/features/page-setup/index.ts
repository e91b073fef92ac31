export { applyPageSetupState } from './page-setup'
export { applyPrintAreas } from './print-areas'
