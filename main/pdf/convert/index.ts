export { convertPdf, type ConvertedPdf, type OfficeFormat } from './convert-pdf'
