export { PageSetupError } from './errors'
export { applyPageSetupState } from './page-setup'
export { applyPrintAreas } from './print-areas'
