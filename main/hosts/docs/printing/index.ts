export { chooseExport, exportPdf, printOnPaper, printToPdf, saveMergedPdf } from './printing'
export { pickForPdf } from './pick-for-pdf'
