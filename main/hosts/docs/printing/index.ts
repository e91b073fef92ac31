export { exportPdf, printOnPaper, printToPdf, saveMergedPdf } from './printing'
