export { convertPdf, type ConversionOptions, type ConvertedPdf, type OfficeFormat } from './convert-pdf'
